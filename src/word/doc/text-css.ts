// The looks of text and paragraphs as CSS.

import { escapeHtml } from '../../codecs/text/escape'
import { onDarkPage } from '../ink'
import { boxCss, fillCss, roomBeside, shadingCss } from './line-css'
import { alignmentName, type CharacterState, type ParagraphState } from './properties'

export type CssRules = Record<string, string | number | false | undefined>

/** A style attribute with all rules that have a value; nothing when none has. */
export const styleAttribute = (rules: CssRules) => {
  const css = Object.entries(rules)
    .filter(([, value]) => value || value === 0)
    .map(([property, value]) => `${property}:${value}`)
  return css.length ? ` style="${escapeHtml(css.join(';'))}"` : ''
}

/** Twips as CSS pixels. */
export const px = (twips: number) => `${twips / 15}px`

const pxUnlessZero = (twips: number) => twips !== 0 && px(twips)

const underlineStyles: Record<number, string> = {
  ...Object.fromEntries([3, 43].map(code => [code, 'double'])),
  ...Object.fromEntries([4, 9, 10, 20, 25, 26].map(code => [code, 'dotted'])),
  ...Object.fromEntries([7, 23, 39, 55].map(code => [code, 'dashed'])),
  ...Object.fromEntries([11, 27].map(code => [code, 'wavy'])),
}

const decorationCss = ({ underline, strike, doubleStrike }: CharacterState): CssRules =>
  underline
    ? { 'text-decoration-line': 'underline', 'text-decoration-style': underlineStyles[underline] ?? 'solid' }
    : { 'text-decoration-line': (strike || doubleStrike) && 'line-through' }

const shadowCss = ({ outline, shadow, emboss, imprint }: CharacterState) =>
  [outline && '0 0 0.02em currentColor', (shadow || emboss || imprint) && '0.06em 0.06em 0.08em rgba(0,0,0,.25)']
    .filter(Boolean)
    .join(',')

/** Right-to-left text has a weight, a slant, a size and a colour of its own. */
const directedLooks = (state: CharacterState) =>
  state.rtl
    ? {
        bold: state.boldBi,
        italic: state.italicBi,
        size: state.fontSizeHalfPointsBi ?? state.fontSizeHalfPoints,
        color: state.colorBi ?? state.color,
      }
    : { bold: state.bold, italic: state.italic, size: state.fontSizeHalfPoints, color: state.color }

type FontWriter = (name: string) => string

/** What decides how high a line of the text is. */
export const fontCss = (state: CharacterState, fontFamilyCss: FontWriter): CssRules => {
  const { size } = directedLooks(state)
  const { fontFamily } = state
  return { 'font-size': size && `${size / 2}pt`, 'font-family': fontFamily && fontFamilyCss(fontFamily) }
}

export const hasSameFont = (one: CharacterState, other: CharacterState) =>
  !one.script && one.fontFamily === other.fontFamily && directedLooks(one).size === directedLooks(other).size

/** In half points, of text for which nothing names a size. */
const defaultSize = 20

export const textSize = (state: CharacterState) => directedLooks(state).size ?? defaultSize

/** Exponents and indices are smaller, and lines stay as high as they are without them. */
const scripts = ['', 'super', 'sub']

const BLACK = '#000000'

/** Dark inks tell what shows in their place in a dark theme. For black, the style sheet does. */
export const inkCss = (ink: string | undefined): CssRules => {
  const shown = ink && ink !== BLACK ? `#${onDarkPage(ink.slice(1))}` : ink
  return { color: ink, ...(shown !== ink && { '--zelvo-ink': ink, '--zelvo-ink-in-dark': shown }) }
}

export const characterCss = (state: CharacterState, fontFamilyCss: FontWriter): CssRules => {
  const { bold, italic, color, size = defaultSize } = directedLooks(state)
  const { highlight, scale, spacing, positionHalfPoints } = state
  const script = scripts[state.script ?? 0]
  const fill = highlight?.color ? fillCss(highlight.color) : shadingCss(state.shading)
  const ink = inkCss(color)
  return {
    'font-weight': bold && 700,
    'font-style': italic && 'italic',
    ...decorationCss(state),
    ...fontCss(state, fontFamilyCss),
    'font-size': `${size / (script ? 3 : 2)}pt`,
    'line-height': script && 0,
    ...fill,
    ...(ink.color && ink),
    'letter-spacing': pxUnlessZero(spacing),
    'font-variant-caps': state.smallCaps && 'small-caps',
    'text-transform': state.caps && 'uppercase',
    ...(scale !== 100 && {
      display: 'inline-block',
      transform: `scaleX(${scale / 100})`,
      'transform-origin': 'left center',
    }),
    'vertical-align': script || (positionHalfPoints !== 0 && (positionHalfPoints > 0 ? 'super' : 'sub')),
    'text-shadow': shadowCss(state),
    direction: state.rtl && 'rtl',
  }
}

const lineHeight = ({ lineSpacing, lineSpacingRule }: ParagraphState) => {
  if (!lineSpacing) return undefined
  if (lineSpacingRule !== 'auto') return px(Math.abs(lineSpacing))
  const lines = Math.abs(lineSpacing) / 240
  return lines === 1 ? 'normal' : lines
}

/** How far beside its text a sheet still has paper, without what stays free at its edge. */
const outermost = -400

/** An indent with which text doesn't leave the sheet. */
export const onSheet = (indent: number) => Math.max(indent, outermost)

const hangingIndent = ({ firstLineIndent }: ParagraphState) => Math.min(0, firstLineIndent)

/** Distributed text fills its last line too. */
const alignmentCss = ({ alignment }: ParagraphState): CssRules => {
  const name = alignmentName(alignment)
  return name === 'distributed' ? { 'text-align': 'justify', 'text-align-last': 'justify' } : { 'text-align': name }
}

/** The distance between paragraphs of web pages. At the edge of a cell the style sheet takes it away. */
const webSpacing = px(280)

const spacingCss = (state: ParagraphState): CssRules => {
  const { borders, shading, addsSpacing, joinsAbove, joinsBelow } = state
  const before = state.spacingBeforeAuto && !addsSpacing && `var(--zelvo-before,${webSpacing})`
  const after = state.spacingAfterAuto && !addsSpacing && `var(--zelvo-after,${webSpacing})`
  // Of two margins only the larger one shows.
  const isWithin = joinsBelow || (addsSpacing && !shading && !Object.values(borders).some(line => line?.borderType))
  return {
    'padding-top': pxUnlessZero(roomBeside(borders.top)),
    'padding-bottom': pxUnlessZero(roomBeside(borders.bottom)),
    [joinsAbove ? 'padding-top' : 'margin-top']: before || pxUnlessZero(state.spacingBefore),
    [isWithin ? 'padding-bottom' : 'margin-bottom']: after || pxUnlessZero(state.spacingAfter),
  }
}

/** Lines beside text stand outside of its indents, so that it begins where other text does. */
const placeCss = (state: ParagraphState): CssRules => {
  const { borders, leftIndent, rightIndent, rtlPara } = state
  const [start, end] = [roomBeside(borders.left), roomBeside(borders.right)]
  const [left, right] = rtlPara ? [end, start] : [start, end]
  return {
    'margin-left': pxUnlessZero(onSheet(leftIndent + hangingIndent(state)) - hangingIndent(state) - left),
    'margin-right': pxUnlessZero(onSheet(rightIndent) - right),
    'padding-left': pxUnlessZero(left),
    'padding-right': pxUnlessZero(right),
    'text-indent': pxUnlessZero(state.firstLineIndent),
  }
}

export const paragraphCss = (state: ParagraphState): CssRules => ({
  ...alignmentCss(state),
  ...spacingCss(state),
  ...placeCss(state),
  'line-height': lineHeight(state),
  'break-inside': state.keepLines && 'avoid',
  'break-after': state.keepNext && 'avoid',
  'break-before': state.pageBreakBefore && 'page',
  direction: state.rtlPara && 'rtl',
  ...boxCss(state.borders, state.shading),
  ...(state.joinsAbove && { 'border-top': undefined }),
  ...(state.joinsBelow && { 'border-bottom': undefined }),
})
