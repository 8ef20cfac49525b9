/** Texts measured so far, by font; together no more than this many. */
const maxKnown = 50_000
const known = new Map<string, Map<string, number>>()
let count = 0
let context: CanvasRenderingContext2D | null | undefined

/** The width of a text in pixels. The fonts and the canvas are shared by all sheets of the page. */
export const measureText = (page: Document, text: string, font: string) => {
  let widths = known.get(font)
  const found = widths?.get(text)
  if (found !== undefined) return found
  if (count >= maxKnown) {
    known.clear()
    widths = undefined
    count = 0
  }
  context ??= page.createElement('canvas').getContext('2d')
  if (!context) return text.length * 11
  context.font = font
  const { width } = context.measureText(text)
  known.set(font, (widths ?? new Map()).set(text, width))
  count++
  return width
}

/** Measures anew from now on, as after a font has come. */
export const forgetWidths = () => {
  known.clear()
  count = 0
}

/** How many characters of a text fit into a width together with "…". */
export const countFitting = (page: Document, text: string, font: string, width: number) => {
  const room = width - measureText(page, '…', font)
  let low = 0
  let high = text.length
  while (low < high) {
    const middle = (low + high + 1) >> 1
    if (measureText(page, text.slice(0, middle), font) <= room) low = middle
    else high = middle - 1
  }
  return low
}
