// A run: text and objects that look alike.

import { limitMarks } from '../../codecs/text/marks'
import { symbolCharacter, symbolText } from '../../codecs/text/symbols'
import { lookup } from '../lookup'
import type { PageNode } from '../model'
import { convertDrawing } from './drawing'
import { addInstruction, beginField, endField, fieldLink, separateField, showsResults } from './fields'
import type { Revision } from './inlines'
import { type ParagraphContent, type RunPlace, readContent } from './paragraph-content'
import { chosenAlternative, reviewedProperties } from './reviewing'
import { layer, layerStyle, type RunFormat, readRunFormat } from './run-format'
import type { Story } from './story'
import { convertVml } from './vml'
import { childOf, elementsOf, textOf, trimSpace, type XmlElement } from './xml'

/** What is being written of one run. */
interface RunWriter {
  story: Story
  place: RunPlace
  format: RunFormat
  /**
   * Writes one node, in the run's format unless `own` replaces it. Undefined is accepted and
   * writes nothing, so readers can pass on results without checking them.
   */
  add(node: PageNode | undefined, own?: RunFormat): void
  addBreak(breaks: 'page' | 'column'): void
  addObject(found: { node: PageNode; isAnchored: boolean } | undefined): void
  addRun(run: XmlElement): void
}

/**
 * Written without "#", like the other colours in a `RunFormat`; the CSS functions put it in front.
 */
const revisionColors: Record<Revision, string> = { ins: '0B6E4F', del: 'B3261E' }

/**
 * Layers three formats: the paragraph's at the bottom, then the character style, then what the run
 * sets itself. Only the first two cancel each other out. In a bold paragraph a bold style turns
 * bold off, but a `w:b` of the run's own turns it on again, because `layer` simply overwrites.
 */
export const runFormatOf = (properties: XmlElement | undefined, below: RunFormat, story: Story) => {
  const { styles, theme } = story.context
  const own = readRunFormat(reviewedProperties(properties, 'w:rPrChange', story), theme)
  return layer(own.style ? layerStyle(below, styles.find('character', own.style).run) : below, own)
}

/**
 * Goes over the finished format, so the colour of the revision replaces even one that the run sets
 * itself.
 */
const asReviewed = (format: RunFormat, revision: Revision | undefined): RunFormat => {
  if (!revision) return format
  return {
    ...format,
    ...(revision === 'ins' ? { underline: 'single' } : { strike: true }),
    color: revisionColors[revision],
  }
}

const createWriter = (format: RunFormat, place: RunPlace, story: Story, content: ParagraphContent): RunWriter => {
  const add: RunWriter['add'] = (node, own = format) => {
    // The one gate for nodes: while the story's fields show no results, whatever the readers hand
    // over is dropped here.
    if (node === undefined || !showsResults(story)) return
    // The link of a field that is open goes before the link around the run.
    content.inlines.push({ node, format: own, link: fieldLink(story) ?? place.link, revision: place.revision })
  }
  return {
    story,
    place,
    format,
    add,
    addBreak(breaks) {
      // A break travels as an empty text that carries `breaks`, which keeps its position among the
      // other inlines.
      if (story.canBreak) content.inlines.push({ node: '', format, breaks })
    },
    addObject(found) {
      // Anchored objects leave the flow of text and are collected apart. In every other case `add`
      // decides, and it also drops an object that could not be converted.
      if (found?.isAnchored && showsResults(story)) content.anchored.push(found.node)
      else add(found?.node)
    },
    // A run within this one builds on this run's finished format instead of the paragraph's, but
    // keeps its link and revision.
    addRun: run => readRun(run, { ...place, below: format }, story, content),
  }
}

const eastAsian = /[\u2e80-\u9fff\uac00-\ud7af\uf900-\ufaff]/

/** Marks that Western and East Asian fonts both have, in different widths. */
const sharedMark = /^[‘’“”…—·]/
/**
 * The group in parentheses makes `split` return the marks too, and not just the text between them.
 */
const sharedMarks = /([‘’“”…—·]+)/

const addText = (element: XmlElement, { format, add }: RunWriter) => {
  const written = limitMarks(textOf(element))
  const text = element.attributes['xml:space'] === 'preserve' ? written : trimSpace(written)
  const { ascii, hAnsi, eastAsia, hint } = format.fonts ?? {}
  const symbols = symbolText(ascii ?? hAnsi, text)
  // The characters have been replaced by this point, so the fonts are emptied to keep the symbol
  // font from being applied to the new ones.
  if (symbols !== undefined) return add(symbols, { ...format, fonts: {} })
  // Without an East Asian font, or any sign that the text is East Asian, the text stays in one
  // piece.
  if (!eastAsia || !(hint === 'eastAsia' || eastAsian.test(text))) return add(text)
  // “中” in quotation marks splits into an empty piece, the opening mark, 中, the closing mark and
  // another empty piece. The marks get the East Asian font alone, since `fontsOf` would otherwise
  // put the Western fonts first and give them the narrower form.
  for (const piece of text.split(sharedMarks)) {
    if (piece) add(piece, sharedMark.test(piece) ? { ...format, fonts: { eastAsia } } : format)
  }
}

const addSymbol = ({ attributes }: XmlElement, { format, add }: RunWriter) => {
  // A missing or unreadable code becomes NaN, which fails the comparison below and so writes
  // nothing.
  const code = Number.parseInt(attributes['w:char'] ?? '', 16)
  const symbol = symbolCharacter(attributes['w:font'], code)
  // The upper bound is the last code point of Unicode; `String.fromCodePoint` throws beyond it.
  if (symbol) add(symbol, { ...format, fonts: {} })
  else if (code > 0 && code <= 0x10ffff) add(String.fromCodePoint(code))
}

const addBreak = ({ attributes }: XmlElement, { add, addBreak }: RunWriter) => {
  const type = attributes['w:type']
  if (type === 'page' || type === 'column') addBreak(type)
  else add({ tag: 'br' })
}

/**
 * A field is spread over marks that may sit in different runs, so its state lives in the story.
 * Any mark that neither begins nor separates counts as the end, and whatever node `endField`
 * returns is written in its place.
 */
const readFieldMark = (mark: XmlElement, { story, add }: RunWriter) => {
  switch (mark.attributes['w:fldCharType']) {
    case 'begin':
      return beginField(mark, story)
    case 'separate':
      return separateField(story, add)
    default:
      return add(endField(story))
  }
}

/**
 * Base and annotation are reduced to plain text: nodes that aren't strings drop out, and the whole
 * ruby is one node in the format of the run around it.
 */
const addRuby = (ruby: XmlElement, { story, place, add }: RunWriter) => {
  const textIn = (name: string) =>
    readContent(childOf(ruby, name) ?? ruby, place.below, story)
      .inlines.map(({ node }) => (typeof node === 'string' ? node : ''))
      .join('')
  add({ tag: 'ruby', children: [textIn('w:rubyBase'), { tag: 'rt', children: [textIn('w:rt')] }] })
}

/**
 * Elements without an entry are skipped. The branch chosen from alternatives is read with the same
 * writer, so its content lands in the run as if it stood there directly.
 */
const readers = lookup<(child: XmlElement, writer: RunWriter) => void>({
  'w:r': (child, { addRun }) => addRun(child),
  'w:t': addText,
  'w:delText': addText,
  'w:sym': addSymbol,
  'w:tab': (_, { add }) => add('\t'),
  'w:ptab': (_, { add }) => add('\t'),
  'w:noBreakHyphen': (_, { add }) => add('\u2011'),
  'w:softHyphen': (_, { add }) => add('\u00ad'),
  'w:br': addBreak,
  'w:cr': addBreak,
  'w:lastRenderedPageBreak': (_, { story, addBreak }) => {
    if (!story.context.options.ignoreLastRenderedPageBreak) addBreak('page')
  },
  'w:fldChar': readFieldMark,
  'w:instrText': (child, { story }) => addInstruction(textOf(child), story),
  'w:pgNum': (_, { story, add }) => add(story.pageNumber),
  'w:footnoteReference': ({ attributes }, { story, add }) => add(story.context.notes.refer('footnote', attributes)),
  'w:endnoteReference': ({ attributes }, { story, add }) => add(story.context.notes.refer('endnote', attributes)),
  'w:footnoteRef': (_, { story, add }) => add(story.noteMark),
  'w:endnoteRef': (_, { story, add }) => add(story.noteMark),
  'w:drawing': (child, { story, addObject }) => addObject(convertDrawing(child, story)),
  'w:pict': (child, { story, addObject }) => addObject(convertVml(child, story)),
  'w:object': (child, { story, addObject }) => addObject(convertVml(child, story)),
  'w:ruby': addRuby,
  'mc:AlternateContent': (child, writer) => readAll(chosenAlternative(child), writer),
})

const readAll = (holder: XmlElement | undefined, writer: RunWriter) => {
  for (const child of elementsOf(holder)) readers[child.name]?.(child, writer)
}

export const readRun = (run: XmlElement, place: RunPlace, story: Story, content: ParagraphContent) => {
  const format = runFormatOf(childOf(run, 'w:rPr'), place.below, story)
  // Hidden text shows nothing, but fields may begin and end in it.
  const shown = format.hidden ? { inlines: [], anchored: [] } : content
  // The children of a hidden run are read in full too, but into a content that is then dropped, so
  // that changes to the story, such as opening or closing a field, still take place.
  readAll(run, createWriter(asReviewed(format, place.revision), place, story, shown))
}
