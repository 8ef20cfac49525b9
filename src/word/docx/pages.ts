// Lays converted blocks on pages, each with its running head and foot and its notes.

import type { PageElement, PageNode, PagePart } from '../model'
import { estimateHeight } from './block-height'
import { limitBlock } from './block-limit'
import { convertContent } from './blocks'
import type { DocumentContext } from './context'
import { px } from './measures'
import type { Note } from './notes'
import { formatNumber } from './number-formats'
import { noSurroundings } from './paragraph'
import type { Columns, Paper, RunningKind, Section } from './section'
import { borderCss } from './shading'
import { createStory } from './story'
import type { XmlElement } from './xml'

const sides = ['top', 'right', 'bottom', 'left'] as const
const weighText = ({ length }: string | Uint8Array) => 1 + Math.floor(length / 100)

/** What a node costs the page: one for each element, and for each text and every hundred characters of it. */
const weigh = (node: PageNode): number =>
  typeof node === 'string'
    ? weighText(node)
    : (node.children ?? []).reduce((sum: number, child) => sum + weigh(child), weighText(node.webPage ?? ''))

/** The lines around a page, as an element that grows with it. */
const bordersElement = ({ paper, borders, bordersFrom }: Section, context: DocumentContext) => {
  if (!Object.values(borders).length) return []
  const css = sides.map(side => {
    const border = borders[side]
    const space = border?.space ?? 0
    const inset = bordersFrom === 'page' ? space : paper[side] - space - (border?.width ?? 0)
    return `${side}:${px(Math.max(0, inset))};${border ? `border-${side}:${borderCss(border, context)};` : ''}`
  })
  const attributes = { class: context.rules.classFor(`position:absolute;pointer-events:none;${css.join('')}`) }
  return [{ tag: 'div', attributes }]
}

const pageElement = (section: Section, context: DocumentContext, header: PageNode): PageElement => {
  const { isDark, paperColor, rules, textColor } = context
  const height = px(section.paper.height)
  const css =
    `width:${px(section.paper.width)};min-height:${height};--docx-page-height:${height};` +
    `${isDark ? 'background:#1E1E1E;' : ''}color:${textColor};`
  return {
    tag: 'section',
    attributes: {
      class: `docx ${rules.classFor(css)}`,
      // The author's colour stands where the embedding page can tell it from ours.
      ...(paperColor && { style: `background:#${paperColor}` }),
    },
    children: [...bordersElement(section, context), header],
  }
}

const textSize = ({ top, right, bottom, left, width, height }: Paper) => ({
  width: width - left - right,
  height: Math.max(height - top - bottom, 96),
})

/** The body of text on a sheet of paper. Sheets after the first one of a page are laid out only when they come near. */
const textElement = ({ paper, columns, verticalAlign }: Section, isFirst: boolean, { rules }: DocumentContext) => {
  const { count, gap, hasLine } = columns
  const css = [
    `padding:0 ${px(paper.right)} 0 ${px(paper.left)};`,
    count > 1 ? `column-count:${count};column-gap:${px(gap)};${hasLine ? 'column-rule:1px solid;' : ''}` : '',
    verticalAlign === 'center' ? 'margin-top:auto;margin-bottom:auto;' : '',
    verticalAlign === 'bottom' ? 'margin-top:auto;' : '',
    // What hangs over the edge of such a sheet, as drawings do, would be cut off.
    isFirst
      ? ''
      : `content-visibility:auto;overflow-clip-margin:96px;contain-intrinsic-size:${px(paper.width)} ${px(textSize(paper).height)};`,
  ]
  const name = rules.classFor(css.join(''))
  return { tag: 'article', attributes: { class: isFirst ? name : `docx-next-sheet ${name}` } }
}

/** Columns of different widths. CSS has none that text flows through, so each holds what the author's breaks put there. */
const unevenColumns = (
  columns: PageNode[][],
  { gap, widths = [] }: Columns,
  { rules }: DocumentContext,
): PageElement => ({
  tag: 'div',
  attributes: { class: rules.classFor('column-span:all;display:flex;flex-wrap:wrap;') },
  children: columns.map((children, index) => {
    const place = index % widths.length
    const css = `flex:none;width:${px(widths[place])};margin-inline-end:${px(place === widths.length - 1 ? 0 : gap)};`
    return { tag: 'div', attributes: { class: rules.classFor(css) }, children }
  }),
})

const runningElement = (tag: 'header' | 'footer', paper: Paper, children: PageNode[], { rules }: DocumentContext) => {
  const isHeader = tag === 'header'
  const edge = children.length ? (isHeader ? paper.header : paper.footer) : 0
  const css =
    `min-height:${px(isHeader ? paper.top : paper.bottom)};padding-${isHeader ? 'top' : 'bottom'}:${px(edge)};` +
    `padding-left:${px(paper.left)};padding-right:${px(paper.right)};`
  // A foot stands at the bottom of its room, as one piece.
  const nodes: PageNode[] = isHeader || !children.length ? children : [{ tag: 'div', children }]
  return { tag, attributes: { class: rules.classFor(css) }, children: nodes }
}

const noteElement = ({ mark, id, part, content }: Note, context: DocumentContext, paper: Paper): PageElement => {
  const noteMark: PageNode = { tag: 'a', attributes: { href: `#${id}-reference` }, children: [mark] }
  const story = { ...createStory(context, part, paper), noteMark }
  return { tag: 'div', attributes: { id }, children: convertContent(content, noSurroundings, story) }
}

export const createPages = (context: DocumentContext, hasEvenPages: boolean) => {
  const { notes, parts, rules } = context
  let collected: PagePart[] = []
  let weight = 0
  let page: { section: Section; number: number; isTitle: boolean; isEmpty: boolean } | undefined
  /** The sheet of paper that the page has grown to, and how much of its height is taken. */
  let sheet = { section: undefined as Section | undefined, isFirst: true, filled: 0 }
  /** What the sheet's columns hold, where these differ in width and wait for each other. */
  let waiting: PageNode[][] = [[]]
  const runningParts = new Map<string, XmlElement | undefined>()

  const append = (to: PagePart['to'], node: PageNode) => {
    const last = collected[collected.length - 1]
    if (last?.to === to) last.nodes.push(node)
    else collected.push({ to, nodes: [node] })
    weight += weigh(node)
  }

  const layColumns = () => {
    const columns = waiting
    waiting = [[]]
    if (columns.length > 1) append('text', unevenColumns(columns, sheet.section!.columns, context))
    else for (const node of columns[0]) append('text', node)
  }

  const appendNotes = (kind: Note['kind'], { paper }: Section) => {
    const referred = notes.takeReferred(kind)
    if (!referred.length) return
    const line: PageNode = { tag: 'div', attributes: { class: 'docx-note-line' } }
    // Footnotes stand at the foot of the page, endnotes follow the text.
    const css = `padding:8px ${px(paper.right)} 0 ${px(paper.left)};${kind === 'footnote' ? 'margin-top:auto;' : ''}`
    const children = [line, ...referred.map(note => noteElement(note, context, paper))]
    append('page', { tag: 'aside', attributes: { class: rules.classFor(css) }, children })
  }

  const running = (tag: 'header' | 'footer', { section, number, isTitle }: NonNullable<typeof page>) => {
    const { hasTitlePage, paper, numberFormat } = section
    const kind: RunningKind = isTitle && hasTitlePage ? 'first' : hasEvenPages && number % 2 === 0 ? 'even' : 'default'
    const reference = (tag === 'header' ? section.headers : section.footers)[kind]
    const target = parts.relationships(parts.main).get(reference ?? '')?.target
    if (target === undefined) return runningElement(tag, paper, [], context)
    const pageNumber = formatNumber(number, numberFormat)
    const story = { ...createStory(context, target, paper), isRunning: true, pageNumber }
    if (!runningParts.has(target)) runningParts.set(target, parts.xml(target))
    return runningElement(tag, paper, convertContent(runningParts.get(target), noSurroundings, story), context)
  }

  const endPage = () => {
    layColumns()
    if (!page) return
    appendNotes('footnote', page.section)
    append('page', running('footer', page))
  }

  const beginPage = (section: Section, isTitle: boolean) => {
    endPage()
    const number = isTitle && section.firstNumber !== undefined ? section.firstNumber : (page?.number ?? 0) + 1
    page = { section, number, isTitle, isEmpty: true }
    append('document', pageElement(section, context, running('header', page)))
    beginSheet(section, true)
  }

  const beginSheet = (section: Section, isFirst: boolean) => {
    layColumns()
    sheet = { section, isFirst, filled: 0 }
    append('page', textElement(section, isFirst, context))
  }

  return {
    /** Sections that go on where the last one ended stay on its page, if they have room on its paper. */
    beginSection(section: Section) {
      const continues = page && section.type === 'continuous' && section.paper.width === page.section.paper.width
      if (continues) beginSheet(section, sheet.isFirst)
      else beginPage(section, true)
    },
    /** A page that holds nothing yet is not left. */
    breakPage() {
      if (!page?.isEmpty) beginPage(sheet.section!, false)
    },
    add(block: PageNode) {
      const node = limitBlock(block)
      const { section, filled } = sheet
      const { width, height } = textSize(section!.paper)
      const { count } = section!.columns
      const needed = estimateHeight(node, width / count)
      if (filled && filled + needed > height * count) beginSheet(section!, false)
      sheet.filled += needed
      if (section!.columns.widths) waiting[waiting.length - 1].push(node)
      else append('text', node)
      page!.isEmpty = false
    },
    breakColumn() {
      if (sheet.section!.columns.widths) waiting.push([])
      else append('text', { tag: 'div', attributes: { class: 'docx-column-break' } })
    },
    /** Whether the page has not grown beyond one sheet of paper yet. */
    isFirstSheet: () => sheet.isFirst,
    end() {
      layColumns()
      if (page) appendNotes('endnote', page.section)
      endPage()
    },
    weight: () => weight,
    /** What was laid since the last call. */
    take() {
      const taken = collected
      collected = []
      weight = 0
      return taken
    },
  }
}
