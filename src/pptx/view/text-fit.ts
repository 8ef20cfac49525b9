// Shrinks text that its author's program has shrunk too: with this web view's fonts it may need more room.

const smallest = 0.7
const mostSteps = 8
const tolerance = 1

/** What is scaled of an element: the lengths that its text gives it. */
const textProperties = ['font-size', 'line-height', 'padding-left', 'padding-right'] as const
const rowProperties = ['line-height', 'margin-top', 'margin-bottom', 'padding-left', 'padding-right'] as const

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
    ...lengthsOf('.pptx-marker', ['min-width']),
  ].filter(({ base }) => base > 0)
}

/** How much more room the text wants than its box has; 1 when it fits. */
const measureOverflow = (box: HTMLElement, countsWidth: boolean) => {
  const rows = box.getElementsByClassName('slide-prgrph')
  const first = rows[0] as HTMLElement
  const last = rows[rows.length - 1] as HTMLElement
  const { paddingTop, paddingBottom } = getComputedStyle(box)
  // Text that is anchored to the middle or the end overflows upwards, which scroll sizes don't tell.
  const height =
    last.offsetTop +
    last.offsetHeight -
    first.offsetTop +
    Number.parseFloat(paddingTop) +
    Number.parseFloat(paddingBottom)
  const wantedHeight = Math.max(height, box.scrollHeight)
  const tooHigh = wantedHeight > box.clientHeight + tolerance ? wantedHeight / box.clientHeight : 1
  const tooWide = countsWidth && box.scrollWidth > box.clientWidth + tolerance ? box.scrollWidth / box.clientWidth : 1
  return Math.max(tooHigh, tooWide)
}

/** Shrinks the text of a box, to 70 % at least, until it fits. */
export const shrinkTextToFit = (box: HTMLElement, countsWidth = true) => {
  if (!/^(?:normal)?$/.test(box.dataset.pptxAutofit ?? '') || box.dataset.pptxTextFitScale) return
  if (!box.querySelector('.text-block') || box.clientWidth <= 0 || box.clientHeight <= 0) return
  const checksWidth = countsWidth && box.dataset.pptxWrap !== 'none'
  let overflow = measureOverflow(box, checksWidth)
  if (overflow === 1) return
  const lengths = collectLengths(box)
  let scale = 1
  for (let step = 0; step < mostSteps && overflow > 1 && scale > smallest; step++) {
    scale = Math.max(smallest, scale * Math.max(0.95, Math.min(0.98, 1 / overflow)))
    for (const { style, property, base } of lengths) style.setProperty(property, `${base * scale}px`)
    overflow = measureOverflow(box, checksWidth)
  }
  box.dataset.pptxTextFitScale = String(scale)
}
