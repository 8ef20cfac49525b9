// Text as HTML inside a slide's SVG: with lines of the web view's own, or with each word at its measured place.

import type { PptParagraph, PptParagraphStyle, PptTextFrame, PptTextRun } from '../model/types'
import { hasBullet, paragraphDefaultTabSize } from './line-breaks'
import { defaultFontSize, fontSizeOf, singleLineHeight } from './measure'
import { color, cssFont, escapeXml, finite, linkUrl, n } from './safe'
import type { TextLayout } from './text-layout'
import { type Colors, decorationOf, drawnBaseline, linkAttributes, textColor, textEffects } from './text-look'
import { eastAsian, paragraphWrapFlags, wrapFlag } from './text-tokens'

/**
 * Within an SVG read as XML, elements without this namespace would count as SVG and not be laid
 * out as HTML.
 */
const htmlNamespace = 'xmlns="http://www.w3.org/1999/xhtml"'

/**
 * Falsy entries fall out, so callers can write `condition && declaration`. The joined value is
 * escaped here once, which keeps a quote in a font name from ending the attribute.
 */
const styleAttribute = (declarations: (string | false | undefined)[]) =>
  `style="${escapeXml(declarations.filter(Boolean).join(';'))}"`

/**
 * Takes neighbouring characters together, so that a phrase becomes one span and not one for each
 * character.
 */
const eastAsianText = new RegExp(`(?:${eastAsian.source})+`, 'gu')

/**
 * Serves both layouts. A style field left undefined writes no declaration and is inherited from
 * the paragraph, whereas `bold: false` writes 400 and so overrides it.
 */
const runHtml = ({ text, style }: Pick<PptTextRun, 'text' | 'style'>, colors: Colors, fontAlignment?: number) => {
  const fill = textColor(style, colors)
  // Opacity becomes two hex digits behind the colour, which must therefore be of the form #rrggbb:
  // 0.5 × 255 rounds to 128, or `80`, and 0.02 gives `05` thanks to the padding.
  const shadows = textEffects(style).map(
    ({ dx, dy, color: value, opacity }) =>
      `${n(dx)}px ${n(dy)}px 0 ${value}${Math.round(opacity * 255)
        .toString(16)
        .padStart(2, '0')}`,
  )
  // A raised or lowered baseline wins over the paragraph's font alignment. Without either, or with
  // a number not listed, nothing is declared.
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
  // The order matters: breaks are unified first, so that `\r\n` counts once and no `\v` reaches
  // the XML, then the text is escaped, and only then come the `br` tags, which escaping would turn
  // into words.
  const content = escapeXml(text.replace(/\r\n|[\r\v]/g, '\n')).replace(/\n/g, '<br/>')
  // This searches finished markup, so the pattern must not match characters of an entity or a `br`
  // tag.
  const markup = family
    ? content.replace(
        eastAsianText,
        part => `<span ${styleAttribute([`font-family:${cssFont(family)}`])}>${part}</span>`,
      )
    : content
  const span = `<span ${css}>${markup}</span>`
  const link = linkUrl(style.hyperlink)
  if (!link) return span
  // The anchor inherits colour and decoration, which keeps the web view's own link style away from
  // the run's.
  return `<a href="${escapeXml(link)}"${linkAttributes(link)} style="color:inherit;text-decoration:inherit">${span}</a>`
}

/**
 * `distributed` spreads the last line as well, which plain justify leaves alone. An unknown
 * alignment becomes left.
 */
const textAlign = (alignment: PptParagraphStyle['alignment']) => {
  if (!alignment) return undefined
  if (alignment === 'distributed') return 'text-align:justify;text-align-last:justify;text-justify:inter-character'
  return `text-align:${['left', 'right', 'center', 'justify'].includes(alignment) ? alignment : 'left'}`
}

const bulletHtml = ({ runs, style }: PptParagraph, fontSize: number, colors: Colors) => {
  const { bullet } = style
  if (!bullet || !hasBullet(style)) return ''
  // A bullet without a colour takes that of the first run, and a paragraph may have no runs at
  // all.
  const fill = textColor(bullet, colors) ?? textColor(runs[0]?.style ?? {}, colors)
  // A fixed size wins over a share of the paragraph's font size: 0.5 at size 20 gives 10.
  const size = bullet.size ?? (bullet.sizePercent === undefined ? undefined : bullet.sizePercent * fontSize)
  // The bullet fills the hanging indent so that the text starts at the margin: an indent of -30 at
  // size 20 gives max(10, 30) = 30, a positive one leaves 10. `text-indent` is reset because an
  // inline block would inherit the paragraph's.
  const css = styleAttribute([
    'display:inline-block',
    'text-indent:0;text-align:start',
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
  // The first run with a size of its own speaks for the paragraph, which sets the height of empty
  // lines and the measure for shares. The floor of 0.1 keeps it above zero.
  const fontSize = Math.max(0.1, finite(runs.find(run => run.style.fontSize)?.style.fontSize, defaultFontSize))
  const family = runs.find(run => run.style.fontFamily)?.style.fontFamily
  const pitch = style.lineHeightPoints ?? fontSize * (style.lineHeight ?? 1.15)
  // A length in pixels wins over a share of the line pitch: at size 20 and line height 1.15 the
  // pitch is 23, and a share of 0.5 gives 11.5. Padding adds up between neighbouring paragraphs,
  // where margins would collapse into the larger one.
  const padding = (side: string, length: number | undefined, share: number | undefined) =>
    (length ?? share) !== undefined && `padding-${side}:${n(Math.max(0, length ?? finite(share) * pitch))}px`
  // The start margin is a logical one, so it moves to the right side in right-to-left paragraphs.
  // A line height in points wins over a factor, and the factor counts in single lines, not in font
  // sizes.
  const css = styleAttribute([
    'margin:0;padding:0;min-height:1em;position:relative;box-sizing:border-box',
    textAlign(style.alignment),
    !(flags & wrapFlag.wholeWords) && 'word-break:break-all',
    !(flags & wrapFlag.eastAsianRules) && 'line-break:loose',
    (flags & wrapFlag.hangingPunctuation) !== 0 && 'hanging-punctuation:allow-end',
    style.direction && `direction:${style.direction === 'rtl' ? 'rtl' : 'ltr'}`,
    style.marginLeft !== undefined && `margin-inline-start:${n(style.marginLeft)}px`,
    style.indent !== undefined && `text-indent:${n(style.indent)}px`,
    `font-size:${n(fontSize)}px`,
    family !== undefined && `font-family:${cssFont(family)}`,
    padding('top', style.spaceBefore, style.spaceBeforePercent),
    padding('bottom', style.spaceAfter, style.spaceAfterPercent),
    style.defaultTabSize !== undefined && `tab-size:${n(paragraphDefaultTabSize(style))}px`,
    style.lineHeightPoints !== undefined
      ? `line-height:${n(Math.max(0.1, style.lineHeightPoints))}px`
      : style.lineHeight !== undefined && `line-height:${n(Math.max(0.1, style.lineHeight) * singleLineHeight)}`,
  ])
  const content = runs.map(run => runHtml(run, colors, style.fontAlignment)).join('')
  // HTML shows no line without text, be it the only one or the one after a last break.
  const emptyLine = /(?:^|[\r\n\v])$/.test(runs.map(({ text }) => text).join('')) ? '<br/>' : ''
  return `<div ${css}>${bulletHtml(paragraph, fontSize, colors)}${content}${emptyLine}</div>`
}

const justifications = { top: 'flex-start', middle: 'center', bottom: 'flex-end' }

/** A frame whose text may reach out of it, as it does in the files of many authors. */
const openFrame = (width: string, height: string, attributes: string, content: string) =>
  `<foreignObject x="0" y="0" width="${width}" height="${height}" style="overflow:visible"${attributes}>${content}</foreignObject>`

/** Text whose lines the web view breaks. */
export const nativeHtml = (frame: PptTextFrame, width: number, height: number, colors: Colors) => {
  // Text is only ever shrunk, to a twentieth at most, and a missing scale counts as 1.
  const scale = Math.min(1, Math.max(0.05, finite(frame.fontScale, 1)))
  // The default size is written out, since a run without one would take the paragraph's. Indents
  // and spacing in pixels keep their length, while shares follow the smaller font.
  const scaleRun = (run: PptTextRun) => ({
    ...run,
    style: { ...run.style, fontSize: finite(run.style.fontSize, defaultFontSize) * scale },
  })
  const paragraphs = frame.paragraphs.map(paragraph =>
    paragraphHtml(scale === 1 ? paragraph : { ...paragraph, runs: paragraph.runs.map(scaleRun) }, colors),
  )
  const { top, right, bottom, left } = frame.margins
  // Sets every basic font property, so that the styles of the page around don't leak in. The flex
  // column follows the writing mode: in vertical text `top` means the right edge, and
  // `vertical270` is the same layout turned by half a circle.
  const css = styleAttribute([
    'box-sizing:border-box',
    `width:${n(width)}px;height:${n(height)}px`,
    `padding:${[top, right, bottom, left].map(margin => `${n(margin)}px`).join(' ')}`,
    `display:flex;flex-direction:column;justify-content:${justifications[frame.verticalAlignment] ?? 'flex-start'}`,
    'font-family:Arial,sans-serif;font-size:24px;font-weight:400;font-style:normal;line-height:1.15;color:#000',
    `white-space:${frame.wrap ? 'pre-wrap;overflow-wrap:normal' : 'pre'}`,
    'word-break:normal;text-rendering:geometricPrecision',
    frame.direction && 'writing-mode:vertical-rl',
    frame.direction === 'vertical270' && 'transform:rotate(180deg)',
  ])
  // The inner block must not shrink, or text too long for the frame would not reach out on the
  // side that the alignment leaves free. `inline-size` is its width in horizontal text and its
  // height in vertical text.
  const content = `<div ${htmlNamespace} ${css}><div style="flex:none;inline-size:100%">${paragraphs.join('')}</div></div>`
  return openFrame(n(width), n(height), '', content)
}

/** Spans at measured places. */
export const measuredHtml = (layout: TextLayout, colors: Colors) => {
  const lines = layout.lines.map(({ fragments, paragraphIndex }) => {
    const spans = fragments.map(fragment => {
      const { text, style, x, ascent, descent, bullet, stretch } = fragment
      // The layout gives baselines but CSS wants the top edge: a baseline at 40 with an ascent of
      // 16 puts the span at 24. A stretched word grows from its left edge, so its `x` stays true.
      const css = styleAttribute([
        'position:absolute;display:block',
        `left:${n(x)}px;top:${n(drawnBaseline(fragment) - ascent)}px`,
        `font-size:${n(finite(style.fontSize, defaultFontSize))}px;font-family:${cssFont(style.fontFamily)}`,
        `line-height:${n(ascent + descent)}px;height:${n(ascent + descent)}px;white-space:pre;pointer-events:auto`,
        stretch !== undefined && `transform:scaleX(${n(stretch)});transform-origin:0 0`,
      ])
      // `drawnBaseline` is already part of the span's place, so the baseline is set to 0 here, or
      // the text would be shifted twice.
      const content = runHtml({ text, style: { ...style, baseline: 0 } }, colors)
      return `<span${bullet ? ' aria-hidden="true"' : ''} ${css}>${content}</span>`
    })
    // Each line's layer covers the whole frame and lies over the ones before it. It lets the
    // pointer through, and the spans take it back, so that words in all lines can be selected and
    // clicked.
    return `<div data-ppt-line="${paragraphIndex}" style="position:absolute;inset:0;pointer-events:none">${spans.join('')}</div>`
  })
  const [width, height] = [n(layout.width), n(layout.height)]
  const css = `position:relative;width:${width}px;height:${height}px;font-family:Arial,sans-serif;color:#000;white-space:pre`
  // The scale is only noted here: the fragments are drawn at the sizes that they carry.
  const attributes = ` data-ppt-layout="measured" data-ppt-font-scale="${n(layout.scale)}"`
  return openFrame(width, height, attributes, `<div ${htmlNamespace} style="${css}">${lines.join('')}</div>`)
}
