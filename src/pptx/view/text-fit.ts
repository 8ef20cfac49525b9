// Keeps text in its box, as far as its author's program did: with this web view's fonts it may need more room.

const smallest = 0.7
const mostSteps = 8
/** Text that takes this many times its box is too long at the smallest size as well. */
const hopeless = 4
const tolerance = 1

/** What is scaled of an element: the lengths that its text gives it. */
const textProperties = ['font-size', 'line-height', 'padding-left', 'padding-right'] as const
const rowProperties = [
  'line-height',
  'margin-block-start',
  'margin-block-end',
  'padding-inline-start',
  'padding-inline-end',
] as const

interface ScaledLength {
  style: CSSStyleDeclaration
  property: string
  /** Pixels before anything was shrunk. */
  base: number
}

const collectLengths = (box: HTMLElement): ScaledLength[] => {
  const view = box.ownerDocument.defaultView
  if (!view) return []
  const lengthsOf = (selector: string, properties: readonly string[]) =>
    [...box.querySelectorAll<HTMLElement>(selector)].flatMap(element => {
      const computed = view.getComputedStyle(element)
      return properties.map(property => ({
        style: element.style,
        property,
        base: Number.parseFloat(computed.getPropertyValue(property)),
      }))
    })
  return [
    ...lengthsOf('.text-block, .pptx-bullet', textProperties),
    ...lengthsOf('.slide-prgrph', rowProperties),
    ...lengthsOf('.pptx-marker', ['min-inline-size']),
  ].filter(({ base }) => base > 0)
}

/** How many times its box the text takes; 1 when it fits. Empty lines at the end need no room. */
const measureOverflow = (box: HTMLElement, countsWidth: boolean) => {
  const rows = [...box.querySelectorAll<HTMLElement>('.slide-prgrph')]
  const last = rows.reverse().find(({ textContent }) => textContent?.trim()) ?? rows[0]
  // Text that is anchored to the middle or the end overflows upwards, which scroll sizes don't tell.
  const height = last.offsetTop + last.offsetHeight - rows[rows.length - 1].offsetTop
  const tooHigh = height > box.clientHeight + tolerance ? height / box.clientHeight : 1
  const tooWide = countsWidth && box.scrollWidth > box.clientWidth + tolerance ? box.scrollWidth / box.clientWidth : 1
  return Math.max(tooHigh, tooWide)
}

interface CrowdedBox {
  box: HTMLElement
  countsWidth: boolean
  overflow: number
  scale: number
  lengths: ScaledLength[]
}

const isShrinkable = (box: HTMLElement) =>
  !box.dataset.pptxTextFitScale &&
  box.clientWidth > 0 &&
  box.clientHeight > 0 &&
  box.querySelector('.text-block') !== null

/**
 * Shrinks the texts of boxes, to 70 % at least, until they fit. All boxes take each step together, so that the page is
 * laid out once for it.
 */
export const shrinkTextToFit = (boxes: Iterable<HTMLElement>) => {
  let crowded: CrowdedBox[] = [...boxes].filter(isShrinkable).map(box => {
    const countsWidth = box.dataset.pptxWrap !== 'none'
    return { box, countsWidth, overflow: measureOverflow(box, countsWidth), scale: 1, lengths: [] }
  })
  crowded = crowded.filter(({ overflow }) => overflow > 1)
  for (const crowd of crowded) crowd.lengths = collectLengths(crowd.box)
  for (let step = 0; step < mostSteps && crowded.length; step++) {
    for (const crowd of crowded) {
      const factor = crowd.overflow > hopeless ? 0 : Math.max(0.95, Math.min(0.98, 1 / crowd.overflow))
      crowd.scale = Math.max(smallest, crowd.scale * factor)
      for (const { style, property, base } of crowd.lengths) style.setProperty(property, `${base * crowd.scale}px`)
      crowd.box.dataset.pptxTextFitScale = String(crowd.scale)
    }
    crowded = crowded.filter(({ scale }) => scale > smallest)
    for (const crowd of crowded) crowd.overflow = measureOverflow(crowd.box, crowd.countsWidth)
    crowded = crowded.filter(({ overflow }) => overflow > 1)
  }
}

/** Columns that are too short for their text grow downwards, where web views would add more of them at the side. */
export const growColumns = (boxes: Iterable<HTMLElement>) => {
  for (const box of boxes) if (box.scrollWidth > box.clientWidth + tolerance) box.style.height = 'auto'
}
