// Writes paragraphs as markup.

import { escapeHtml } from '../../codecs/text/escape'
import { limitMarks } from '../../codecs/text/marks'
import { symbolText } from '../../codecs/text/symbols'
import { element } from '../markup'
import type { Block, ParagraphBlock } from './document'
import type { InlineNode } from './inlines'
import type { CharacterState, ParagraphState } from './properties'
import { slugify } from './slugify'
import { styleAttribute, textSize } from './text-css'
import { writeLink } from './write-link'
import { renderAttachmentLink, renderImage } from './write-media'
import type { WriterContext } from './writer-context'

const eastAsian =
  '\\p{Script=Han}\\p{Script=Hiragana}\\p{Script=Katakana}\\p{Script=Hangul}\\p{Script=Bopomofo}\\u3000-\\u303f\\uff00-\\uffef'
const joined = '\\p{M}\\u200c\\u200d'
/** East Asian text, Latin text or other text, each with the marks that follow it. */
const scriptsWith = (asian: string) =>
  new RegExp(`([${asian}][${asian}${joined}]*)|([\\0-\\x7f][\\0-\\x7f${joined}]*)|[^\\0-\\x7f${asian}]+`, 'gu')
const scripts = scriptsWith(eastAsian)
/** The same where signs that all fonts have are as wide as East Asian letters. */
const eastAsianScripts = scriptsWith(`${eastAsian}‘’“”…—·`)

/** Text and the fonts that its scripts take. */
const splitScriptRuns = (text: string, style: CharacterState) => {
  const { fontFamily: latin, fontFamilyEastAsia: asian = latin, fontFamilyOther: other = latin } = style
  if (style.rtl && style.fontFamilyBi) return [{ text, font: style.fontFamilyBi }]
  if (asian === latin && other === latin) return [{ text, font: latin }]
  const runs: { text: string; font: string | undefined }[] = []
  for (const [run, isAsian, isLatin] of text.matchAll(style.isEastAsian ? eastAsianScripts : scripts)) {
    const font = isAsian ? asian : isLatin ? latin : other
    const last = runs[runs.length - 1]
    if (last && last.font === font) last.text += run
    else runs.push({ text: run, font })
  }
  return runs
}

/** The line that a text stands in: the text that decides how high it is, and whether it may grow with others. */
interface Line {
  text: CharacterState | undefined
  canGrow: boolean
}

/** Web views draw no line below tabs, which mark in forms what is to be filled in. These get a line of their own. */
const withBlanks = (markup: string) => markup.replace(/\t+/g, '<span class="zelvo-blank">$&</span>')

const writeText = (text: string, style: CharacterState, line: Line, context: WriterContext) => {
  const change = context.changeElement(style)
  const content = splitScriptRuns(text, style)
    .map(run => {
      const plain = escapeHtml(symbolText(run.font, run.text) ?? limitMarks(run.text))
      const written = style.underline && !change ? withBlanks(plain) : plain
      if (!run.font || run.font === style.fontFamily) return written
      return `<span${styleAttribute({ 'font-family': context.fontFamilyCss(run.font) })}>${written}</span>`
    })
    .join('')
  const own = context.textStyle(style, line.text)
  if (change)
    return `<${change} data-zelvo-change="${change === 'del' ? 'delete' : 'insert'}"${own}>${content}</${change}>`
  // Most text looks like its paragraph. Only lines that grow need an element to do so.
  return own || line.canGrow ? `<span${own}>${content}</span>` : content
}

const longestPiece = 10_000
const lineBreak = '<br>'

const writeInline = (node: InlineNode, line: Line, context: WriterContext) => {
  if (context.isLeftOut(node.style)) return ''
  switch (node.type) {
    case 'text':
      return writeLink(writeText(node.text, node.style, line, context), node.href, context)
    case 'lineBreak':
      return lineBreak
    case 'pageBreak':
      return '<span class="zelvo-page-break"></span>'
    case 'image':
      return renderImage(node, context)
    case 'attachment':
      return renderAttachmentLink(node, context)
  }
}

/** In a few pieces: a paragraph may be of any length. */
function* writeInlines(inlines: InlineNode[], line: Line, context: WriterContext) {
  let markup = ''
  let isLastLineEmpty = true
  for (const node of inlines) {
    const written = writeInline(node, line, context)
    if (written) isLastLineEmpty = written === lineBreak
    markup += written
    if (markup.length < longestPiece) continue
    yield markup
    markup = ''
  }
  // Web views leave out the line after the last break, and documents have it.
  if (isLastLineEmpty) markup += lineBreak
  if (markup) yield markup
}

const classesOf = ({ paraState, styleName }: ParagraphBlock) =>
  [
    'zelvo-paragraph',
    paraState.lineSpacingRule === 'atLeast' && 'zelvo-line-at-least',
    styleName && `zelvo-style-${slugify(styleName)}`,
  ]
    .filter(Boolean)
    .join(' ')

/** Lines are as high as the text in them. What decides for all of a paragraph's must not make one of them higher. */
const smallestText = (inlines: InlineNode[]) => {
  let smallest: CharacterState | undefined
  for (const { type, style } of inlines) {
    if (type === 'text' && (!smallest || textSize(style) < textSize(smallest))) smallest = style
  }
  return smallest
}

export function* renderParagraph(paragraph: ParagraphBlock, context: WriterContext, isInCell = false) {
  const { inlines, paragraphMark, paraState } = paragraph
  // Without text, the mark at the end decides.
  const text = smallestText(inlines) ?? paragraphMark
  const line = { text, canGrow: paraState.lineSpacingRule === 'atLeast' }
  const attributes = ` class="${classesOf(paragraph)}"${context.paragraphStyle(paraState, text)}`
  yield* element(isInCell ? 'div' : 'p', attributes, writeInlines(inlines, line, context))
}

const join = (paragraphs: ParagraphBlock[]): ParagraphBlock => ({
  ...paragraphs[paragraphs.length - 1],
  inlines: paragraphs.flatMap(({ inlines }) => inlines),
  text: paragraphs.map(({ text }) => text).join(''),
})

/** Lets a paragraph go on in the next one where the shown version lacks the mark between them. */
function* joinParagraphs(blocks: Iterable<Block>, context: WriterContext): Generator<Block> {
  let open: ParagraphBlock[] = []
  for (const block of blocks) {
    const last = open[open.length - 1]
    if (last && (block.type !== 'paragraph' || block.storyKind !== last.storyKind)) {
      yield join(open)
      open = []
    }
    if (block.type !== 'paragraph') yield block
    else if (block.paragraphMark && context.isLeftOut(block.paragraphMark)) open.push(block)
    else if (open.length) {
      yield join([...open, block])
      open = []
    } else yield block
  }
  if (open.length) yield join(open)
}

/** What paragraphs have in common that stand in one box; nothing when a paragraph has no lines, or has some between. */
const boxOf = (block: Block | undefined) => {
  if (block?.type !== 'paragraph') return undefined
  const { borders, leftIndent, rightIndent } = block.paraState
  const hasLines = Object.values(borders).some(border => border?.borderType)
  return hasLines && !borders.between?.borderType ? JSON.stringify([borders, leftIndent, rightIndent]) : undefined
}

interface Neighbour {
  box: string | undefined
  style: number | undefined
}

const noNeighbour: Neighbour = { box: undefined, style: undefined }

const neighbourFrom = (block: Block): Neighbour => ({
  box: boxOf(block),
  style: block.type === 'paragraph' ? block.styleId : undefined,
})

/** How paragraphs look beside others; those that look alike share one record. */
const statesBeside = new WeakMap<ParagraphState, Record<string, ParagraphState>>()

const besideNeighbours = (block: Block, own: Neighbour, above: Neighbour, below: Neighbour): Block => {
  if (block.type !== 'paragraph') return block
  const { paraState } = block
  const [joinsAbove, joinsBelow] = [above, below].map(({ box }) => box !== undefined && box === own.box)
  const [isCloseAbove, isCloseBelow] = [above, below].map(
    ({ style }) => paraState.joinsStyle === true && style === own.style,
  )
  const key = [joinsAbove, joinsBelow, isCloseAbove, isCloseBelow].map(Number).join('')
  const known = statesBeside.get(paraState) ?? {}
  statesBeside.set(paraState, known)
  known[key] ??= {
    ...paraState,
    joinsAbove,
    joinsBelow,
    ...(isCloseAbove && { spacingBefore: 0, spacingBeforeAuto: false }),
    ...(isCloseBelow && { spacingAfter: 0, spacingAfterAuto: false }),
  }
  return { ...block, paraState: known[key] }
}

/**
 * The blocks as they show: of a reviewer's changes what the reader wants to see, neighbours with the same lines in one box,
 * and the items of a list close together.
 */
export function* shownBlocks(blocks: Iterable<Block>, context: WriterContext): Generator<Block> {
  let last: Block | undefined
  let [above, own] = [noNeighbour, noNeighbour]
  for (const next of joinParagraphs(blocks, context)) {
    const below = neighbourFrom(next)
    if (last) yield besideNeighbours(last, own, above, below)
    ;[last, above, own] = [next, own, below]
  }
  if (last) yield besideNeighbours(last, own, above, noNeighbour)
}
