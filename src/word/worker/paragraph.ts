// One paragraph: its format, its label in a list, and its text.

import { lookup } from '../lookup'
import type { PageElement, PageNode, TabStops } from '../model'
import { anchorCss } from './anchoring'
import type { Color } from './colors'
import { imageElement } from './drawing'
import { dropOpenInstructions } from './fields'
import { lineHeightOf } from './fonts'
import { assembleInlines, type Inline, smallestFormat } from './inlines'
import { fromTwips, px } from './measures'
import type { ListLevel } from './numbering'
import { paragraphCss } from './paragraph-css'
import { layerParagraph, type ParagraphFormat, readParagraphFormat } from './paragraph-format'
import { inheritedCss, layer, layerStyle, type RunFormat, reviewedProperties, sizeOf } from './run-format'
import { readContent, runFormatOf } from './runs'
import type { Story } from './story'
import { symbolText } from './symbols'
import { childOf, type XmlElement } from './xml'

/** What stands around paragraphs, such as the formats that a table gives to its cells. */
export interface Surroundings {
  /**
   * Both formats lie above the document's defaults and below the paragraph's style.
   */
  run: RunFormat
  paragraph: ParagraphFormat
  /**
   * Counts only where the paragraph has no fill of its own.
   */
  background?: Color | undefined
}

export interface Paragraph {
  element: XmlElement
  format: ParagraphFormat
  /** What its style gives to its text. */
  run: RunFormat
}

/**
 * Layers from the bottom up: defaults, surroundings, style, list level, own properties. The text
 * format stops at the style; convertParagraph adds the paragraph mark's own format.
 */
export const readParagraph = (element: XmlElement, { paragraph, run }: Surroundings, { context }: Story): Paragraph => {
  const { options, theme, styles, numbering } = context
  const isOriginal = options.reviewMode === 'original'
  const properties = reviewedProperties(childOf(element, 'w:pPr'), 'w:pPrChange', isOriginal)
  const own = readParagraphFormat(properties, theme)
  const style = styles.find('paragraph', own.style)
  let format = layerParagraph(layerParagraph(styles.defaults.paragraph, paragraph), style.paragraph)
  if (own.numbering) {
    // Own numbering may state only a part: a style's id 3 with an own level of 1 gives level 1 of
    // list 3. The level's indents then cover the style's, yet the paragraph's own still win.
    const level = numbering.levelOf({ ...format.numbering, ...own.numbering })
    format = layerParagraph(format, level?.paragraph)
  }
  return {
    element,
    format: layerParagraph(format, own),
    run: layerStyle(layer(styles.defaults.run, run), style.run),
  }
}

/**
 * translateX percentages refer to the label's own width, so -100% makes a right-aligned label end
 * where it would have begun. Left has no entry and is not moved.
 */
const labelShifts = lookup<string>({ right: '-100%', end: '-100%', center: '-50%' })

/** Where the text after a label begins, seen from the label. */
const labelWidth = ({ indent = {}, tabs = [] }: ParagraphFormat, text: string, size: number, interval: number) => {
  const first = indent.firstLine ?? 0
  // In a hanging paragraph the text begins at the indent, so the label fills just the overhang.
  if (first < 0) return -first
  const start = (indent.left ?? 0) + first
  // Estimates 0.55 of the font size per character. A label of two characters at size 16, begun at
  // 0, ends near 17.6; with no stop beyond that and an interval of 48, the text begins at 48.
  const end = start + text.length * size * 0.55
  const stop = tabs.find(({ position }) => position > end)?.position ?? (Math.floor(end / interval) + 1) * interval
  return stop - start
}

const labelOf = (paragraph: Paragraph, mark: RunFormat, story: Story): Inline | undefined => {
  const { format } = paragraph
  const { context } = story
  const counted = format.numbering && context.numbering.count(format.numbering)
  if (!counted) return undefined
  const { level } = counted
  // The label follows the paragraph mark, except for its underline and highlight, which only the
  // level can bring back.
  const own = layer(layer(mark, { underline: 'none', highlight: 'none' }), level.run)
  const symbols = symbolText(own.fonts?.ascii ?? own.fonts?.hAnsi, counted.text)
  const picture = level.picture && context.pictures.add(level.picture.part, level.picture.relationship)
  const content = picture ? imageElement(picture, '•', `height:${px(sizeOf(own) * 0.8)}`) : (symbols ?? counted.text)
  if (content === '') return undefined
  // Once symbolText has replaced the characters, the font they were written for is dropped.
  return {
    node: labelElement(level, content, labelWidth(format, counted.text, sizeOf(own), context.tabInterval), story),
    format: symbols === undefined ? own : { ...own, fonts: {} },
  }
}

const labelElement = (level: ListLevel, content: PageNode, width: number, { context }: Story): PageNode => {
  const shift = labelShifts[level.align]
  const shifted: PageNode = shift
    ? { tag: 'span', attributes: { style: `display:inline-block;transform:translateX(${shift})` }, children: [content] }
    : content
  if (level.suffix === 'nothing') return { tag: 'span', children: [shifted] }
  if (level.suffix === 'space') return { tag: 'span', children: [shifted, ' '] }
  // min-width lets a long label push the text instead of running into it. text-indent is inherited
  // and would shift the label again, so it is reset. The tab stays in the text but takes no room,
  // as min-width already makes the gap.
  const css = `display:inline-block;box-sizing:border-box;min-width:${px(width)};padding-inline-end:0.25em;text-indent:0;text-align:start;tab-size:0;`
  return { tag: 'span', attributes: { class: context.rules.classFor(css) }, children: [shifted, '\t'] }
}

/** The stops of a paragraph's own; those that every paragraph has need no measuring. */
const tabStopsOf = ({ tabs = [], indent = {} }: ParagraphFormat, interval: number): TabStops | undefined => {
  // Stops are counted from the margin but handed on from the left indent: a stop at 96 with an
  // indent of 48 becomes 48, and an origin of -48 marks the margin.
  const left = indent.left ?? 0
  const stops = tabs.map(({ position, align, leader }) => ({ position: position - left, align, leader }))
  if (!stops.length && !left && !indent.firstLine) return undefined
  // The text of a hanging paragraph begins at a stop too.
  if ((indent.firstLine ?? 0) < 0) stops.push({ position: 0, align: 'left', leader: 'none' })
  return { stops: stops.sort((one, two) => one.position - two.position), interval, origin: -left }
}

/**
 * Looks at plain text only; the label's tab sits inside an element and is not counted.
 */
const hasTab = (inlines: Inline[]) => inlines.some(({ node }) => typeof node === 'string' && node.includes('\t'))

const frameCss = ({ frame, indent }: ParagraphFormat, story: Story) => {
  if (!frame) return ''
  const width = fromTwips(frame['w:w']) ?? 0
  // A drop cap floats whatever its position attributes say.
  if (frame['w:dropCap'] && frame['w:dropCap'] !== 'none') return 'float:left;margin-inline-end:0.08em;'
  const align = frame['w:xAlign']
  if (!width) {
    // Without a width of its own a frame is as wide as its text, or as the column.
    const places = lookup<string>({
      center: 'position:absolute;left:50%;transform:translateX(-50%);',
      right: 'float:right;clear:right;',
      outside: 'float:right;clear:right;',
    })
    return places[align ?? ''] ?? ''
  }
  const space = fromTwips(frame['w:hSpace']) ?? 0
  // The room needed includes the left indent, which the paragraph adds as a margin outside its
  // width: 200 wide and 48 indented take 248.
  const anchor = {
    width: width + (indent?.left ?? 0),
    horizontal: { from: frame['w:hAnchor'] ?? 'column', align, offset: fromTwips(frame['w:x']) ?? 0 },
    vertical: { from: frame['w:vAnchor'] ?? 'text', align: frame['w:yAlign'], offset: fromTwips(frame['w:y']) ?? 0 },
    wrap: 'square' as const,
    isBehind: false,
    distance: { top: 0, bottom: 0, left: space, right: space },
  }
  return `${anchorCss(anchor, story)}${width ? `width:${px(width)};` : ''}`
}

export interface Neighbours {
  before?: ParagraphFormat | undefined
  after?: ParagraphFormat | undefined
}

export type Break = { breaks: 'page' | 'column' }

/**
 * The string test comes first because the in operator throws on a string.
 */
export const isBreak = (flow: PageNode | Break): flow is Break => typeof flow !== 'string' && 'breaks' in flow

/** Pieces of text between the breaks of a page or column. */
const splitAtBreaks = (inlines: Inline[]) => {
  // There is one piece more than there are breaks, so a break at the end leaves an empty last
  // piece. The inline that carries a break is itself dropped.
  const pieces: { inlines: Inline[]; breaks?: Break['breaks'] | undefined }[] = [{ inlines: [] }]
  for (const inline of inlines) {
    const last = pieces[pieces.length - 1]!
    if (inline.breaks) {
      last.breaks = inline.breaks
      pieces.push({ inlines: [] })
    } else {
      last.inlines.push(inline)
    }
  }
  return pieces
}

/** The elements of a paragraph and the breaks in it. */
export const convertParagraph = (
  paragraph: Paragraph,
  { before, after }: Neighbours,
  surroundings: Surroundings,
  story: Story,
): (PageNode | Break)[] => {
  const { context } = story
  const { format } = paragraph
  const around = format.fill && format.fill !== 'none' ? format.fill : surroundings.background
  const isInLine = story.paragraphTag === 'span'
  const mark = runFormatOf(childOf(paragraph.element, 'w:pPr', 'w:rPr'), paragraph.run, story)
  // Runs before the hidden check below, so a hidden paragraph in a list goes through the counting
  // too.
  const label = labelOf(paragraph, mark, story)
  dropOpenInstructions(story)
  const { inlines, anchored } = readContent(paragraph.element, paragraph.run, story)
  if (mark.hidden && !inlines.length && !anchored.length) return []

  const pieces = splitAtBreaks(inlines)
  return pieces.flatMap(({ inlines: texts, breaks }, index): (PageNode | Break)[] => {
    const isRest = index > 0
    const end: Break[] = breaks ? [{ breaks }] : []
    // What only ends the paragraph needs no line of its own on the next page.
    const isBare = texts.every(({ node }) => node === '')
    // A paragraph of just a page break yields the break alone, unless a label needs a line before
    // it. An empty paragraph without breaks has a single piece and goes on to become an element.
    if (isBare && pieces.length > 1 && (isRest || !label)) return [...(isRest ? [] : anchored), ...end]

    const base = smallestFormat(texts, mark)
    const inherited = inheritedCss(base, context, around)
    const place = {
      before,
      after,
      size: sizeOf(base),
      largestSize: Math.max(sizeOf(base), ...texts.map(({ format: own }) => sizeOf(own))),
      fontHeight: lineHeightOf(base.fonts?.ascii ?? base.fonts?.eastAsia),
      grid: story.grid,
      isRest,
      textColor: context.textColor,
    }
    // frameCss comes last since the later declaration wins: a drop cap's margin-inline-end must
    // replace the one for the right indent.
    const css = paragraphCss(format, place) + inherited + frameCss(format, story)
    const tabs = hasTab(texts) ? tabStopsOf(format, context.tabInterval) : undefined
    const pieceInlines = label && !isRest ? [label, ...texts] : texts
    const children = assembleInlines(pieceInlines, inherited, context, around)
    // The br gives an empty paragraph the height of a line.
    const element: PageElement = {
      tag: story.paragraphTag,
      attributes: { class: (isInLine ? 'docx-paragraph ' : '') + context.rules.classFor(css) },
      children: children.length ? children : [{ tag: 'br' }],
      ...(tabs && { tabs }),
    }
    // Anchored elements go out once, with the first piece.
    return [...(isRest ? [] : anchored), element, ...end]
  })
}
