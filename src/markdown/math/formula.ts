import { content, restyle } from './content'
import { stopReports } from './height-reports'
import { report } from './host'
import { paintedBox } from './painted-box'
import { isSource, typeset } from './typesetter'

/** How far a formula's call got. */
type Stage = 'input' | 'katex' | 'bounds'

type FormulaAnswer =
  | { requestID: unknown; width: number; height: number; baseline: number }
  | { requestID: unknown; error: true; stage: Stage }

const largestFont = 256
const mostElements = 10_000
const largestSide = 4096
/** Room around the paint, for edges that are blurred. */
const margin = 1

/** The size of the formula that was measured last. */
let formulaSize: { width: number; height: number } | undefined

/** Puts an empty formula on the page, with a marker that stands on its baseline. */
const placeFormula = (size: number, color: string) => {
  const target = document.createElement('span')
  target.id = 'native-formula'
  restyle(target, { display: 'inline-block', width: 'max-content' })
  const marker = document.createElement('span')
  marker.id = 'native-baseline'
  marker.className = 'math-baseline'
  restyle(document.body, { margin: '0', overflow: 'hidden', fontSize: `${size}px`, color })
  restyle(content, {
    position: 'absolute',
    left: '0',
    top: '0',
    width: 'max-content',
    whiteSpace: 'nowrap',
    lineHeight: 'normal',
  })
  content.textContent = ''
  content.append(target, marker)
  return { target, marker }
}

/** Measures a typeset formula, the baseline from the top of its box, and moves it so that the box begins at 0, 0. */
const fitToPaint = (target: HTMLElement, marker: HTMLElement) => {
  const painted = paintedBox(target)
  const left = painted.left - margin
  const top = painted.top - margin
  const width = Math.ceil(painted.right + margin - left)
  const height = Math.ceil(painted.bottom + margin - top)
  const baseline = marker.getBoundingClientRect().top - top
  const isSide = (length: number) => length > 0 && length <= largestSide
  if (!isSide(width) || !isSide(height) || !Number.isFinite(baseline)) {
    throw new RangeError(`A formula of ${width} by ${height} pixels can't be shown`)
  }
  const place = target.getBoundingClientRect()
  marker.remove()
  Object.assign(target.style, { position: 'absolute', left: `${place.left - left}px`, top: `${place.top - top}px` })
  return { width, height, baseline }
}

/** Typesets one formula on one line and answers the size of what it paints; a failure names the stage it came in. */
export const vantorRenderFormula = async (
  source: unknown,
  display: unknown,
  size: unknown,
  color: string,
  requestID: unknown,
): Promise<FormulaAnswer> => {
  let stage: Stage = 'input'
  try {
    if (!isSource(source)) throw new RangeError('The source is no text, or too long')
    if (typeof size !== 'number' || !(size > 0 && size <= largestFont)) throw new RangeError('No such font size')
    stopReports()
    const { target, marker } = placeFormula(size, color)
    stage = 'katex'
    typeset(source, display === true, target)
    stage = 'bounds'
    if (target.getElementsByTagName('*').length > mostElements) {
      // Before it is laid out, which would take long.
      target.remove()
      throw new RangeError('The formula has too many elements')
    }
    await document.fonts.ready
    const { width, height, baseline } = fitToPaint(target, marker)
    formulaSize = { width, height }
    return { requestID, width, height, baseline }
  } catch {
    return { requestID, error: true, stage }
  }
}

/** Scales the formula into a box, and confirms it once that has been painted. */
export const vantorFitFormula = (width: number, height: number, requestID: unknown) => {
  if (formulaSize) {
    const scale = Math.min(width / formulaSize.width, height / formulaSize.height)
    Object.assign(content.style, { transformOrigin: '0 0', transform: `scale(${scale})` })
  }
  requestAnimationFrame(() => requestAnimationFrame(() => report({ requestID, ready: true })))
}
