// A text frame as markup for its slide: text elements at measured places, or HTML inside the SVG where that is wanted or
// nothing can measure.

import type {
  Diagnostic,
  PptCharacterStyle,
  PptParagraph,
  PptParagraphStyle,
  PptTextFrame,
  PptTextRun,
} from '../model/types'
import { createCanvasTextMeasurer, defaultFontSize, fontSizeOf, type TextMeasurer } from './measure'
import { color, cssFont, escapeXml, finite, linkUrl, n, schemeColor } from './safe'
import {
  eastAsian,
  hasBullet,
  type LayoutFragment,
  layoutText,
  paragraphDefaultTabSize,
  paragraphWrapFlags,
  type TextLayout,
  wrapFlag,
} from './text-layout'

export interface TextRenderOptions {
  /** "measured" places each word itself; otherwise the web view breaks the lines. */
  textLayout?: string | undefined
  /** "svg" writes no HTML, and measures therefore. */
  textOutput?: string | undefined
  textMeasurer?: TextMeasurer | undefined
  warnings?: Diagnostic[] | undefined
  slideId?: number | undefined
  shapeId?: number | undefined
  /** Hears of the layout of horizontal text before it is drawn. */
  onLayout?: ((layout: TextLayout) => void) | undefined
}

type Colors = readonly number[]

const messages = {
  TEXT_SHADOW_APPROXIMATED:
    'Character shadow uses a proportional offset and fixed opacity; exact Office shadow geometry is not reproduced',
  TEXT_EMBOSS_APPROXIMATED:
    'Character emboss uses opposing highlight/shadow offsets; exact Office lighting is not reproduced',
  TEXT_TAB_DEFAULT_APPROXIMATED:
    'A nonpositive saved default tab step uses a 48px compatibility grid; PowerPoint tab behavior for this value is not fully specified',
  TEXT_VERTICAL_SVG_APPROXIMATED:
    'Native SVG vertical glyphs use measured column advances; Office-specific vertical fitting remains approximate',
  TEXT_BIDI_SVG_APPROXIMATED:
    'Native SVG direction and shaping retain bidirectional text; mixed-script line layout remains approximate',
  TEXT_LINE_METRICS_APPROXIMATED:
    'Normal baseline advance is unavailable from the text measurer; relative line spacing uses nominal font size rather than font bounding-box height',
  TEXT_LAYOUT_OVERFLOW: 'Measured text exceeds its frame after the requested fit policy',
  TEXT_SVG_MEASUREMENT_UNAVAILABLE:
    'Canvas or a supplied text measurer is unavailable; browser foreign-object text layout is used',
  TEXT_MEASUREMENT_UNAVAILABLE:
    'Canvas or a supplied text measurer is unavailable; browser foreign-object text layout is used',
  TEXT_DIRECTION_NATIVE_LAYOUT: 'Vertical or bidirectional text uses the native browser foreign-object layout path',
  TEXT_TABS_NATIVE: 'Explicit tab alignment requires measured layout; native layout uses uniform default tab stops',
  TEXT_DISTRIBUTED_NATIVE:
    'Distributed alignment uses browser inter-character justification; measured layout supplies explicit character positions',
  TEXT_AUTOFIT_NATIVE:
    'Dynamic text autofit requires measured horizontal layout; the native path retains the source frame bounds',
}

/** Tells what is only nearly right; each code once. */
const report = (
  { warnings, slideId, shapeId }: TextRenderOptions,
  found: Partial<Record<keyof typeof messages, boolean>>,
) => {
  for (const [code, isFound] of Object.entries(found)) {
    if (!isFound) continue
    warnings?.push({
      code,
      severity: 'warning',
      message: messages[code as keyof typeof messages],
      ...(slideId !== undefined && { slideId }),
      ...(shapeId !== undefined && { shapeId }),
    })
  }
}

const textColor = ({ color: value, colorIndex }: { color?: string; colorIndex?: number }, colors: Colors) =>
  schemeColor(colors, colorIndex) ?? value

/** A copy of the letters beneath them. */
interface TextEffect {
  dx: number
  dy: number
  color: string
  opacity: number
}

const textEffects = (style: PptCharacterStyle): TextEffect[] => {
  const size = fontSizeOf(style)
  const effect = (offset: number, color: string, opacity: number) => ({ dx: offset, dy: offset, color, opacity })
  const relief = Math.max(0.5, size / 32)
  return [
    ...(style.shadow ? [effect(Math.max(0.5, size / 16), '#000000', 0.45)] : []),
    ...(style.emboss ? [effect(-relief, '#ffffff', 0.8), effect(relief, '#000000', 0.5)] : []),
  ]
}

const decorationOf = ({ underline, strike }: PptCharacterStyle) =>
  [underline && 'underline', strike && 'line-through'].filter(Boolean).join(' ')

const linkAttributes = (link: string) => (link.startsWith('#') ? '' : ' target="_blank" rel="noopener noreferrer"')

const svgNamespaces = 'xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"'
const htmlNamespace = 'xmlns="http://www.w3.org/1999/xhtml"'

// --- Text elements at measured places ---

const rightToLeftLetter = /[\p{Script=Arabic}\p{Script=Hebrew}]/u
const startsRightToLeft = /^[\s\d\p{P}]*[\p{Script=Arabic}\p{Script=Hebrew}]/u
const directionControl = /[\u202a-\u202e\u2066-\u2069]/

const isRightToLeft = ({ style, runs }: PptParagraph) =>
  style.direction ? style.direction === 'rtl' : startsRightToLeft.test(runs.map(({ text }) => text).join(''))

/** Where a piece of text is drawn: raised or lowered from the line that it stands on. */
const drawnBaseline = ({ baseline, style }: LayoutFragment) =>
  baseline - (finite(style.fontSize, defaultFontSize) * finite(style.baseline)) / 100

interface Placing {
  isVertical: boolean
  isRightToLeft: boolean
  layout: TextLayout
}

/** The area that a piece of text covers, which is wider than its advance where letters lean or throw shadows. */
const coveredArea = (fragment: LayoutFragment, { isVertical, isRightToLeft, layout }: Placing) => {
  const { width, ascent, descent, style } = fragment
  const reach = fontSizeOf(style) / 4
  const baseline = drawnBaseline(fragment)
  const x = isRightToLeft ? layout.width - fragment.x - width : fragment.x
  const [left, right] = [x - reach, x + width + reach]
  const [top, bottom] = [baseline - ascent - reach, baseline + descent + reach]
  return isVertical
    ? { left: layout.height - bottom, right: layout.height - top, top: left, bottom: right }
    : { left, right, top, bottom }
}

const svgFragment = (fragment: LayoutFragment, placing: Placing, colors: Colors) => {
  const { style, bullet } = fragment
  const { isVertical, isRightToLeft, layout } = placing
  const baseline = drawnBaseline(fragment)
  const x = isVertical ? layout.height - baseline : isRightToLeft ? layout.width - fragment.x : fragment.x
  const y = isVertical ? fragment.x : baseline
  const decoration = decorationOf(style)
  const attributes = [
    `font-family="${escapeXml(cssFont(style.fontFamily))}"`,
    `font-size="${n(fontSizeOf(style))}"`,
    `font-weight="${style.bold ? 700 : 400}"`,
    `font-style="${style.italic ? 'italic' : 'normal'}"`,
    ...(isVertical ? ['writing-mode="vertical-rl" text-orientation="mixed"'] : []),
    ...(isRightToLeft ? ['direction="rtl" unicode-bidi="plaintext" text-anchor="start"'] : []),
    ...(decoration ? [`text-decoration="${decoration}"`] : []),
    ...(style.letterSpacing === undefined ? [] : [`letter-spacing="${n(style.letterSpacing)}"`]),
    'xml:space="preserve"',
  ].join(' ')
  const label = escapeXml(fragment.text)
  const text = (dx: number, dy: number, fill: string, isHidden: boolean | undefined) =>
    `<text x="${n(x + dx)}" y="${n(y + dy)}" ${fill} ${attributes}${isHidden ? ' aria-hidden="true"' : ''}>${label}</text>`
  const markup = [
    ...textEffects(style).map(({ dx, dy, color: fill, opacity }) =>
      text(dx, dy, `fill="${fill}" fill-opacity="${n(opacity)}"`, true),
    ),
    text(0, 0, `fill="${color(textColor(style, colors))}"`, bullet),
  ].join('')
  const link = linkUrl(style.hyperlink)
  if (!link) return markup
  const href = escapeXml(link)
  return `<a href="${href}" xlink:href="${href}"${linkAttributes(link)}>${markup}</a>`
}

/** Counts the clip paths of the page's life, so that no two slides share one. */
let clipCount = 0

const svgText = (layout: TextLayout, colors: Colors, frame: PptTextFrame) => {
  const isVertical = frame.direction !== undefined
  const [width, height] = isVertical ? [layout.height, layout.width] : [layout.width, layout.height]
  const area = { left: 0, top: 0, right: width, bottom: isVertical ? height : Math.max(height, layout.requiredHeight) }
  const sides = frame.paragraphs.map(paragraph => !isVertical && isRightToLeft(paragraph))
  const lines = layout.lines.map(({ fragments, paragraphIndex }) => {
    const placing = { isVertical, isRightToLeft: sides[paragraphIndex], layout }
    for (const fragment of fragments) {
      const covered = coveredArea(fragment, placing)
      area.left = Math.min(area.left, covered.left)
      area.top = Math.min(area.top, covered.top)
      area.right = Math.max(area.right, covered.right)
      area.bottom = Math.max(area.bottom, covered.bottom)
    }
    return `<g data-ppt-line="${paragraphIndex}">${fragments.map(fragment => svgFragment(fragment, placing, colors)).join('')}</g>`
  })
  const isTurned = frame.direction === 'vertical270'
  const [x, y] = isTurned ? [width - area.right, height - area.bottom] : [area.left, area.top]
  const box = [x, y, area.right - area.left, area.bottom - area.top].map(n)
  const place = `x="${box[0]}" y="${box[1]}" width="${box[2]}" height="${box[3]}"`
  const clip = `ppt-text-clip-${++clipCount}`
  const turn = isTurned ? ` transform="translate(${n(width)} ${n(height)}) rotate(180)"` : ''
  return `<svg ${svgNamespaces} ${place} viewBox="${box.join(' ')}" overflow="hidden" data-ppt-layout="measured" data-ppt-text-output="svg" data-ppt-font-scale="${n(layout.scale)}"><defs><clipPath id="${clip}" clipPathUnits="userSpaceOnUse"><rect ${place}/></clipPath></defs><g clip-path="url(#${clip})"><g${turn}>${lines.join('')}</g></g></svg>`
}

// --- HTML inside the SVG ---

const styleAttribute = (declarations: (string | false | undefined)[]) =>
  `style="${escapeXml(declarations.filter(Boolean).join(';'))}"`

const eastAsianText = new RegExp(`(?:${eastAsian.source})+`, 'gu')

const runHtml = ({ text, style }: Pick<PptTextRun, 'text' | 'style'>, colors: Colors, fontAlignment?: number) => {
  const fill = textColor(style, colors)
  const shadows = textEffects(style).map(
    ({ dx, dy, color: value, opacity }) =>
      `${n(dx)}px ${n(dy)}px 0 ${value}${Math.round(opacity * 255)
        .toString(16)
        .padStart(2, '0')}`,
  )
  const verticalAlign = style.baseline
    ? `${n(style.baseline)}%`
    : { 1: 'top', 2: 'middle', 3: 'bottom' }[fontAlignment ?? 0]
  const css = styleAttribute([
    style.fontFamily !== undefined && `font-family:${cssFont(style.fontFamily)}`,
    style.fontSize !== undefined && `font-size:${n(fontSizeOf(style))}px`,
    fill !== undefined && `color:${color(fill)}`,
    style.bold !== undefined && `font-weight:${style.bold ? 700 : 400}`,
    style.italic !== undefined && `font-style:${style.italic ? 'italic' : 'normal'}`,
    (style.underline || style.strike) && `text-decoration:${decorationOf(style)}`,
    verticalAlign && `vertical-align:${verticalAlign}`,
    style.letterSpacing !== undefined && `letter-spacing:${n(style.letterSpacing)}px`,
    shadows.length > 0 && `text-shadow:${shadows.join(',')}`,
  ])
  const family = style.eastAsianFontFamily
  const content = escapeXml(text.replace(/\r\n|[\r\v]/g, '\n')).replace(/\n/g, '<br/>')
  const markup = family
    ? content.replace(
        eastAsianText,
        part => `<span ${styleAttribute([`font-family:${cssFont(family)}`])}>${part}</span>`,
      )
    : content
  const span = `<span ${css}>${markup}</span>`
  const link = linkUrl(style.hyperlink)
  if (!link) return span
  return `<a href="${escapeXml(link)}"${linkAttributes(link)} style="color:inherit;text-decoration:inherit">${span}</a>`
}

const textAlign = (alignment: PptParagraphStyle['alignment']) => {
  if (!alignment) return undefined
  if (alignment === 'distributed') return 'text-align:justify;text-align-last:justify;text-justify:inter-character'
  return `text-align:${['left', 'right', 'center', 'justify'].includes(alignment) ? alignment : 'left'}`
}

const bulletHtml = ({ runs, style }: PptParagraph, fontSize: number, colors: Colors) => {
  const { bullet } = style
  if (!bullet || !hasBullet(style)) return ''
  const fill = textColor(bullet, colors) ?? textColor(runs[0]?.style ?? {}, colors)
  const size = bullet.size ?? (bullet.sizePercent === undefined ? undefined : bullet.sizePercent * fontSize)
  const css = styleAttribute([
    'display:inline-block',
    'text-indent:0',
    `min-width:${n(Math.max(fontSize * 0.5, -finite(style.indent)))}px`,
    bullet.fontFamily !== undefined && `font-family:${cssFont(bullet.fontFamily)}`,
    fill !== undefined && `color:${color(fill)}`,
    size !== undefined && `font-size:${n(size)}px`,
  ])
  return `<span aria-hidden="true" ${css}>${escapeXml(bullet.text)}</span>`
}

const paragraphHtml = (paragraph: PptParagraph, colors: Colors) => {
  const { runs, style } = paragraph
  const flags = paragraphWrapFlags(style)
  const fontSize = Math.max(0.1, finite(runs.find(run => run.style.fontSize)?.style.fontSize, defaultFontSize))
  const family = runs.find(run => run.style.fontFamily)?.style.fontFamily
  const pitch = style.lineHeightPoints ?? fontSize * (style.lineHeight ?? 1.15)
  const padding = (side: string, length: number | undefined, share: number | undefined) =>
    (length ?? share) !== undefined && `padding-${side}:${n(Math.max(0, length ?? finite(share) * pitch))}px`
  const css = styleAttribute([
    'margin:0;padding:0;min-height:1em;position:relative;box-sizing:border-box',
    textAlign(style.alignment),
    !(flags & wrapFlag.wholeWords) && 'word-break:break-all',
    !(flags & wrapFlag.eastAsianRules) && 'line-break:loose',
    (flags & wrapFlag.hangingPunctuation) !== 0 && 'hanging-punctuation:allow-end',
    style.direction && `direction:${style.direction === 'rtl' ? 'rtl' : 'ltr'}`,
    style.marginLeft !== undefined && `margin-left:${n(style.marginLeft)}px`,
    style.indent !== undefined && `text-indent:${n(style.indent)}px`,
    `font-size:${n(fontSize)}px`,
    family !== undefined && `font-family:${cssFont(family)}`,
    padding('top', style.spaceBefore, style.spaceBeforePercent),
    padding('bottom', style.spaceAfter, style.spaceAfterPercent),
    style.defaultTabSize !== undefined && `tab-size:${n(paragraphDefaultTabSize(style))}px`,
    style.lineHeightPoints !== undefined
      ? `line-height:${n(Math.max(0.1, style.lineHeightPoints))}px`
      : style.lineHeight !== undefined && `line-height:${n(Math.max(0.1, style.lineHeight))}`,
  ])
  const content = runs.map(run => runHtml(run, colors, style.fontAlignment)).join('') || '<br/>'
  return `<div ${css}>${bulletHtml(paragraph, fontSize, colors)}${content}</div>`
}

const justifications = { top: 'flex-start', middle: 'center', bottom: 'flex-end' }

/** Text whose lines the web view breaks. */
const nativeHtml = (frame: PptTextFrame, width: number, height: number, colors: Colors, options: TextRenderOptions) => {
  report(options, {
    TEXT_TABS_NATIVE: frame.paragraphs.some(({ style }) => style.tabStops?.length),
    TEXT_DISTRIBUTED_NATIVE: frame.paragraphs.some(({ style }) => style.alignment === 'distributed'),
    TEXT_AUTOFIT_NATIVE: (frame.autofit ?? 'none') !== 'none',
  })
  const scale = Math.min(1, Math.max(0.05, finite(frame.fontScale, 1)))
  const scaleRun = (run: PptTextRun) => ({
    ...run,
    style: { ...run.style, fontSize: finite(run.style.fontSize, defaultFontSize) * scale },
  })
  const paragraphs = frame.paragraphs.map(paragraph =>
    paragraphHtml(scale === 1 ? paragraph : { ...paragraph, runs: paragraph.runs.map(scaleRun) }, colors),
  )
  const { top, right, bottom, left } = frame.margins
  const css = styleAttribute([
    'box-sizing:border-box',
    `width:${n(width)}px;height:${n(height)}px`,
    `padding:${[top, right, bottom, left].map(margin => `${n(margin)}px`).join(' ')}`,
    `display:flex;flex-direction:column;justify-content:${justifications[frame.verticalAlignment] ?? 'flex-start'}`,
    'font-family:Arial,sans-serif;font-size:24px;font-weight:400;font-style:normal;line-height:1.15;color:#000',
    `overflow:hidden;white-space:${frame.wrap ? 'pre-wrap;overflow-wrap:normal' : 'pre'}`,
    'word-break:normal;text-rendering:geometricPrecision',
    frame.direction && 'writing-mode:vertical-rl',
    frame.direction === 'vertical270' && 'transform:rotate(180deg)',
  ])
  return `<foreignObject x="0" y="0" width="${n(width)}" height="${n(height)}"><div ${htmlNamespace} ${css}><div style="flex:none;min-width:0;width:100%">${paragraphs.join('')}</div></div></foreignObject>`
}

/** Spans at measured places. */
const measuredHtml = (layout: TextLayout, colors: Colors) => {
  const lines = layout.lines.map(({ fragments, paragraphIndex }) => {
    const spans = fragments.map(fragment => {
      const { text, style, x, ascent, descent, bullet } = fragment
      const css = styleAttribute([
        'position:absolute;display:block',
        `left:${n(x)}px;top:${n(drawnBaseline(fragment) - ascent)}px`,
        `font-size:${n(finite(style.fontSize, defaultFontSize))}px;font-family:${cssFont(style.fontFamily)}`,
        `line-height:${n(ascent + descent)}px;height:${n(ascent + descent)}px;white-space:pre;pointer-events:auto`,
      ])
      const content = runHtml({ text, style: { ...style, baseline: 0 } }, colors)
      return `<span${bullet ? ' aria-hidden="true"' : ''} ${css}>${content}</span>`
    })
    return `<div data-ppt-line="${paragraphIndex}" style="position:absolute;inset:0;pointer-events:none">${spans.join('')}</div>`
  })
  const ends = layout.lines.flatMap(({ fragments }) => fragments.map(({ x, width }) => x + width))
  const width = n(ends.reduce((most, end) => Math.max(most, end), layout.width))
  const height = n(Math.max(layout.height, layout.requiredHeight))
  const css = `position:relative;width:${width}px;height:${height}px;overflow:hidden;font-family:Arial,sans-serif;color:#000;white-space:pre`
  return `<foreignObject x="0" y="0" width="${width}" height="${height}" data-ppt-layout="measured" data-ppt-font-scale="${n(layout.scale)}"><div ${htmlNamespace} style="${css}">${lines.join('')}</div></foreignObject>`
}

// --- The choice between them ---

const isPlainText = ({ direction, paragraphs }: PptTextFrame) =>
  direction === undefined &&
  paragraphs.every(
    ({ runs, style }) =>
      style.direction !== 'rtl' &&
      runs.every(({ text }) => !rightToLeftLetter.test(text) && !directionControl.test(text)),
  )

/** The layout of the frame; a vertical one is laid out as if it were turned upright. */
const layoutFrame = (frame: PptTextFrame, width: number, height: number, measurer: TextMeasurer) => {
  const scales = { scale: frame.fontScale, lineSpacingScale: frame.lineSpacingScale }
  if (!frame.direction) return layoutText(frame, { width, height, measurer, autofit: frame.autofit, ...scales })
  const { left, top, right, bottom } = frame.margins
  const upright = { ...frame, margins: { left: top, right: bottom, top: right, bottom: left } }
  return layoutText(upright, { width: height, height: width, measurer, autofit: 'none', ...scales })
}

/**
 * Draws a frame of this size from its top left corner. The colours are those of the slide that is drawn, also for text
 * that comes from its master.
 */
export const renderText = (
  frame: PptTextFrame,
  width: number,
  height: number,
  colors: Colors = [],
  options: TextRenderOptions = {},
) => {
  const runs = frame.paragraphs.flatMap(paragraph => paragraph.runs)
  report(options, {
    TEXT_SHADOW_APPROXIMATED: runs.some(({ style }) => style.shadow),
    TEXT_EMBOSS_APPROXIMATED: runs.some(({ style }) => style.emboss),
    TEXT_TAB_DEFAULT_APPROXIMATED: frame.paragraphs.some(
      paragraph =>
        finite(paragraph.style.defaultTabSize, 1) <= 0 && paragraph.runs.some(({ text }) => text.includes('\t')),
    ),
  })
  const wantsSvg = options.textOutput === 'svg'
  if (!wantsSvg && options.textLayout !== 'measured') return nativeHtml(frame, width, height, colors, options)
  const isPlain = isPlainText(frame)
  const measurer = wantsSvg || isPlain ? (options.textMeasurer ?? createCanvasTextMeasurer()) : undefined
  if (!measurer) {
    report(options, {
      TEXT_SVG_MEASUREMENT_UNAVAILABLE: isPlain && wantsSvg,
      TEXT_MEASUREMENT_UNAVAILABLE: isPlain && !wantsSvg,
      TEXT_DIRECTION_NATIVE_LAYOUT: !isPlain,
    })
    return nativeHtml(frame, width, height, colors, options)
  }
  const layout = layoutFrame(frame, width, height, measurer)
  if (!frame.direction) options.onLayout?.(layout)
  report(options, {
    TEXT_VERTICAL_SVG_APPROXIMATED: frame.direction !== undefined,
    TEXT_BIDI_SVG_APPROXIMATED: !isPlain && !frame.direction,
    TEXT_LINE_METRICS_APPROXIMATED: layout.lineMetricsApproximate,
    TEXT_LAYOUT_OVERFLOW: layout.overflowX || layout.overflowY,
  })
  return wantsSvg ? svgText(layout, colors, frame) : measuredHtml(layout, colors)
}
