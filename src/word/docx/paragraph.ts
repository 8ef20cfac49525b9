// One paragraph as elements.

import type { PageElement, PageNode, TabStops } from '../model'
import type { Color } from './colors'
import { dropOpenInstructions } from './fields'
import { lineHeightOf } from './fonts'
import { assembleInlines, type Inline, isBare, smallestFormat } from './inlines'
import { takeLabel } from './list-label'
import { readContent } from './paragraph-content'
import { paragraphCss } from './paragraph-css'
import { layerParagraph, type ParagraphFormat, readParagraphFormat } from './paragraph-format'
import { reviewedProperties } from './reviewing'
import { runFormatOf } from './run'
import { inheritedCss } from './run-css'
import { layer, layerStyle, type RunFormat, sizeOf } from './run-format'
import type { Story } from './story'
import { frameCss } from './text-frame'
import { childOf, type XmlElement } from './xml'

/** What stands around paragraphs, such as the formats that a table gives to its cells. */
export interface Surroundings {
  /**
   * Both formats lie between the document's defaults and the paragraph's style, so a style
   * overrides what a table gives.
   */
  run: RunFormat
  paragraph: ParagraphFormat
  background?: Color | undefined
}

/** Of text that stands on the paper itself. */
export const noSurroundings: Surroundings = { run: {}, paragraph: {} }

export interface Paragraph {
  element: XmlElement
  format: ParagraphFormat
  /** What its style gives to its text. */
  run: RunFormat
}

/**
 * Layers from the weakest to the strongest: defaults, surroundings, style, list level, the
 * paragraph's own properties. An indent written on the paragraph thus beats that of its list,
 * which beats that of the style.
 */
export const readParagraph = (element: XmlElement, { paragraph, run }: Surroundings, story: Story): Paragraph => {
  const { theme, styles, numbering } = story.context
  const properties = reviewedProperties(childOf(element, 'w:pPr'), 'w:pPrChange', story)
  const own = readParagraphFormat(properties, theme)
  const style = styles.find('paragraph', own.style)
  let format = layerParagraph(layerParagraph(styles.defaults.paragraph, paragraph), style.paragraph)
  if (own.numbering) {
    // The paragraph may name only a part of its numbering. If the style gives level 1 and the
    // paragraph only another list, level 1 of that list is looked up.
    const level = numbering.levelOf({ ...format.numbering, ...own.numbering })
    format = layerParagraph(format, level?.paragraph)
  }
  return {
    element,
    format: layerParagraph(format, own),
    run: layerStyle(layer(styles.defaults.run, run), style.run),
  }
}

/** The stops of a paragraph's own; those that every paragraph has need no measuring. */
const tabStopsOf = ({ tabs = [], indent = {} }: ParagraphFormat, interval: number): TabStops | undefined => {
  // Stops are counted from the left edge of the text: with an indent of 48, a stop at 96 lies at
  // 48, and the origin at -48. The mapped list is new, so adding to it leaves the format alone.
  const left = indent.left ?? 0
  const stops = tabs.map(({ position, align, leader }) => ({ position: position - left, align, leader }))
  if (!stops.length && !left && !indent.firstLine) return undefined
  // The text of a hanging paragraph begins at a stop too.
  if ((indent.firstLine ?? 0) < 0) stops.push({ position: 0, align: 'left', leader: 'none' })
  return { stops: stops.sort((one, two) => one.position - two.position), interval, origin: -left }
}

const hasTab = (inlines: Inline[]) => inlines.some(({ node }) => typeof node === 'string' && node.includes('\t'))

export interface Neighbours {
  before?: ParagraphFormat | undefined
  after?: ParagraphFormat | undefined
}

export type Break = { breaks: 'page' | 'column' }

export const isBreak = (flow: PageNode | Break): flow is Break => typeof flow !== 'string' && 'breaks' in flow

/** Pieces of text between the breaks of a page or column. */
const splitAtBreaks = (inlines: Inline[]) => {
  // There is one piece more than there are breaks. An empty paragraph therefore still gives one
  // empty piece, and a break at the very end leaves an empty piece after it.
  const pieces: { inlines: Inline[]; breaks?: Break['breaks'] | undefined }[] = [{ inlines: [] }]
  for (const inline of inlines) {
    const last = pieces[pieces.length - 1]
    if (inline.breaks) {
      // The break belongs to the piece that it ends. Its inline is not kept as text.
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
  { element, format, run }: Paragraph,
  neighbours: Neighbours,
  surroundings: Surroundings,
  story: Story,
): (PageNode | Break)[] => {
  // The paragraph mark has its own format over that of the style. It decides how an empty
  // paragraph looks and whether it can vanish.
  const mark = runFormatOf(childOf(element, 'w:pPr', 'w:rPr'), run, story)
  const label = takeLabel(format, mark, story)
  dropOpenInstructions(story)
  // The nearest fill counts: the paragraph's own, or else what lies behind it, such as a cell's.
  const around = format.fill && format.fill !== 'none' ? format.fill : surroundings.background
  // Pictures get no white paper behind them on a fill, which paperBehind learns from this flag.
  // The copy keeps the flag from reaching the paragraphs that follow.
  const { inlines, anchored } = readContent(element, run, around ? { ...story, isOnFill: true } : story)
  // A hidden mark removes only a paragraph with nothing else in it. Visible text, a break or an
  // anchored object keeps it.
  if (mark.hidden && !inlines.length && !anchored.length) return []

  const pieces = splitAtBreaks(inlines)
  const flow = pieces.flatMap(({ inlines: texts, breaks }, index): (PageNode | Break)[] => {
    const isRest = index > 0
    // The label stands once, before the first piece.
    const own = isRest ? [] : label
    // What only ends the paragraph needs no line of its own on the next page.
    const isEnd = pieces.length > 1 && !own.length && texts.every(({ node }) => node === '')
    const look = { format, mark, label: own, isRest, around, ...neighbours }
    // A paragraph that is just a page break has two empty pieces and gives the break alone. With
    // text before the break, it gives one line and the break.
    const line = isEnd ? [] : [buildParagraph(texts, look, story)]
    return breaks ? [...line, { breaks }] : line
  })
  return [...anchored, ...flow]
}

interface PieceLook extends Neighbours {
  format: ParagraphFormat
  /** How the paragraph's end looks, and with it an empty one. */
  mark: RunFormat
  label: Inline[]
  isRest: boolean
  around: Color | undefined
}

const buildParagraph = (inlines: Inline[], look: PieceLook, story: Story): PageElement => {
  const { context, grid, paragraphTag } = story
  const { format, mark, label, isRest, around, before, after } = look
  // The smallest text sets the base, since line heights may be written as a multiple of it, and
  // lineHeight leaves larger text to grow from there. The label takes no part in these sizes.
  const base = smallestFormat(inlines, mark)
  const inherited = inheritedCss(base, context, around)
  const place = {
    before,
    after,
    size: sizeOf(base),
    largestSize: inlines.reduce((most, { format: own }) => Math.max(most, sizeOf(own)), sizeOf(base)),
    fontHeight: lineHeightOf((base.fonts?.ascii ?? base.fonts?.eastAsia)?.split(';')[0]),
    grid,
    isRest,
    addsSpaces: context.addsSpaces,
    page: context,
  }
  const name = context.rules.classFor(paragraphCss(format, place) + inherited + frameCss(format, story))
  const all = [...label, ...inlines]
  // The label counts here, because a tab often separates it from the text. Without a tab no stops
  // are passed on.
  const tabs = hasTab(all) ? tabStopsOf(format, context.tabInterval) : undefined
  const children = assembleInlines(all, inherited, context, around)
  // A paragraph with neither a label nor anything but bare inlines gets a line break, or it would
  // collapse to no height.
  return {
    tag: paragraphTag,
    attributes: { class: paragraphTag === 'span' ? `docx-paragraph ${name}` : name },
    children: label.length || !inlines.every(isBare) ? children : [...children, { tag: 'br' }],
    ...(tabs && { tabs }),
  }
}
