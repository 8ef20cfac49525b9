// Text of a metafile. One unit inside the text element is one logical unit along the baseline, so that size, rotation
// and every stretching of the mapping reach the letters.

import { escapeXmlReplacing } from '../../text/escape'
import { drawnBracket, drawnSymbol } from '../../text/symbols'
import {
  type Font,
  type MetafileContext,
  mapPoint,
  mapVector,
  markUnsupported,
  type Point,
  type Rectangle,
} from './vector-context'
import { addNode, CLIP_INTERSECT, clipPath, numberCss, preciseNumber, rectanglePath, requireOutput } from './vector-svg'

const OPAQUE = 0x0002
const CLIPPED = 0x0004
const RIGHT_TO_LEFT = 0x0080

export interface TextRun {
  point: Point
  text: string
  /** Glyphs of the font in place of text. */
  glyphIndices?: readonly number[]
  /** How far each UTF-16 unit of the text moves the next one, in logical units. */
  advances?: readonly Point[]
  /** Flags of the record: 0x0002 paints the rectangle, 0x0004 clips to it, 0x0080 reads right to left. */
  options?: number
  rectangle?: Rectangle
}

/**
 * Text for the SVG. Converted pictures are searched for signs of script and styles before they are shown, so the
 * characters that such signs need are written as references.
 */
const writeText = (text: string) =>
  /^[\w .,:;%/+-]*$/.test(text)
    ? text
    : escapeXmlReplacing(text).replace(/[\\*=(@]/g, sign => `&#${sign.charCodeAt(0)};`)

/** Some systems add the name of the code page to the font's own. */
const withoutCodePage = (family: string) =>
  family.replace(/\s+(Baltic|CE|Cyr|Greek|Tur|Vietnamese|Hebrew|Arabic|Thai|Symbol)$/i, '') || 'sans-serif'

/** Families that every web view has, or has another one for. */
const COMMON_FAMILIES = /^(arial|helvetica|times|courier|sans-serif|serif)\b/i

const familyOf = ({ family, generic }: Font, tolerant: boolean) => {
  const name = tolerant ? withoutCodePage(family) : family
  return generic && !COMMON_FAMILIES.test(name) ? `${name}, ${generic}` : name
}

const textAnchor = (align: number) => ({ 2: 'end', 6: 'middle' })[align & 6] ?? 'start'
const dominantBaseline = (align: number) =>
  ({ 8: 'text-after-edge', 24: 'alphabetic' })[align & 24] ?? 'text-before-edge'

const styleAttributes = ({ weight = 0, italic, underline, strike }: Font) => {
  const decoration = [underline && 'underline', strike && 'line-through'].filter(Boolean).join(' ')
  return (
    (weight >= 600 ? ' font-weight="700"' : '') +
    (italic ? ' font-style="italic"' : '') +
    (decoration ? ` text-decoration="${decoration}"` : '')
  )
}

/** Each character in a place of its own, the first one so that the whole run keeps its alignment. */
const placeCharacters = (text: string, advances: readonly Point[], extent: Point, align: number) => {
  const shift = { 2: 1, 6: 0.5 }[align & 6] ?? 0
  let x = -extent.x * shift
  let y = -extent.y * shift
  let unit = 0
  let spans = ''
  for (const character of text) {
    spans += `<tspan x="${numberCss(x)}" y="${numberCss(y)}">${writeText(character)}</tspan>`
    for (const end = unit + character.length; unit < end; unit++) {
      x += advances[unit]?.x ?? 0
      y += advances[unit]?.y ?? 0
    }
  }
  return spans
}

/** The run and its font with the characters of a symbol font as ones that any font may have. */
const withoutSymbolFont = (run: TextRun, font: Font): { run: TextRun; font: Font } => {
  const symbols = [...run.text].map(character => drawnSymbol(font.family, character))
  if (!symbols.some(Boolean)) return { run, font }
  let text = ''
  const advances: Point[] = []
  for (const [index, character] of [...run.text].entries()) {
    const shown = symbols[index] ?? character
    text += shown
    advances.push(run.advances?.[index] ?? { x: 0, y: 0 })
    for (let unit = 1; unit < shown.length; unit++) advances.push({ x: 0, y: 0 })
  }
  const size = font.size * (drawnBracket(font.family, run.text[0])?.scale ?? 1)
  return { run: { ...run, text, advances: run.advances && advances }, font: { ...font, family: 'serif', size } }
}

const drawText = (context: MetafileContext, given: TextRun, origin: Point) => {
  const { textAlign, textColor } = context.state
  const { run, font } = withoutSymbolFont(given, context.state.font)
  const { text, glyphIndices = [], advances, options = 0 } = run
  const size = Math.max(1, Math.abs(font.size) || 12)
  const angle = (-(font.escapement ?? 0) * Math.PI) / 1800
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)].map(value => Number(value.toFixed(12)))
  const along = mapVector(context, { x: cos, y: sin })
  const down = mapVector(context, { x: -sin, y: cos })
  const place = mapPoint(context, origin)
  const linear = [along.x, along.y, down.x, down.y].map(preciseNumber).join(' ')

  const extent = { x: 0, y: 0 }
  if (advances) {
    for (const advance of advances) {
      extent.x += advance.x
      extent.y += advance.y
    }
  } else if (textAlign & 1) {
    extent.x = [...text].length * size * 0.55
    markUnsupported(context)
  }

  let attributes =
    `x="0" y="0" transform="matrix(${linear} ${numberCss(place.x)} ${numberCss(place.y)})" fill="${textColor}"` +
    ` font-size="${numberCss(size)}" font-family="${writeText(familyOf(font, context.tolerant))}"` +
    ` text-anchor="${advances ? 'start' : textAnchor(textAlign)}" dominant-baseline="${dominantBaseline(textAlign)}"`
  if (options & RIGHT_TO_LEFT) attributes += ' direction="rtl" unicode-bidi="bidi-override"'
  attributes += styleAttributes(font)
  let content = ''
  if (glyphIndices.length) {
    attributes += ` data-zelvo-glyph-indices="${glyphIndices.join(' ')}"`
    context.unresolvedGlyphRuns++
  } else {
    content = advances ? placeCharacters(text, advances, extent, textAlign) : writeText(text)
  }
  addNode(context, `<text ${attributes}>${content}</text>`)

  if (textAlign & 1) {
    context.state.currentPosition = {
      x: origin.x + extent.x * cos - extent.y * sin,
      y: origin.y + extent.x * sin + extent.y * cos,
    }
  }
}

const SYMBOL = 2
const JOHAB = 130
const OEM = 255

/** Draws one run of text with the current font, colour and alignment, over its background rectangle if it has one. */
export const addText = (context: MetafileContext, run: TextRun) => {
  const { text, glyphIndices = [], advances, options = 0, rectangle } = run
  const isOpaque = rectangle && options & OPAQUE
  if (!text && !glyphIndices.length && !isOpaque) return
  const estimate = text.length * (advances ? 96 : 6) + glyphIndices.length * 8
  requireOutput(context, estimate, 'Metafile text exceeds the remaining SVG output budget')

  const { state } = context
  const { clips, font } = state
  if (isOpaque) {
    addNode(context, `<path d="${rectanglePath(context, rectangle)}" fill="${state.bkColor}" stroke="none"/>`)
  }
  if ([SYMBOL, JOHAB, OEM].includes(font.charset ?? 0)) markUnsupported(context)
  try {
    if (rectangle && options & CLIPPED) clipPath(context, rectanglePath(context, rectangle), CLIP_INTERSECT)
    drawText(context, run, state.textAlign & 1 ? state.currentPosition : run.point)
  } finally {
    state.clips = clips
  }
}
