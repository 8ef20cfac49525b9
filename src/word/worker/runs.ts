// The content of a paragraph, read run by run into pieces of text.

import { lookup } from '../lookup'
import type { PageNode } from '../model'
import { convertDrawing } from './drawing'
import {
  beginField,
  bookmarkLink,
  endField,
  externalLink,
  type Field,
  fieldLink,
  separateField,
  showsResults,
  simpleField,
} from './fields'
import type { Inline, Revision } from './inlines'
import { convertMath } from './math'
import { layer, layerStyle, type RunFormat, readRunFormat, reviewedProperties } from './run-format'
import type { Story } from './story'
import { symbolCharacter, symbolText } from './symbols'
import { convertVml } from './vml'
import { childOf, elementsOf, textOf, type XmlElement } from './xml'

/** What was read of a paragraph. Objects that stand beside the text go before the paragraph. */
export interface ParagraphContent {
  inlines: Inline[]
  anchored: PageNode[]
}

/**
 * What enclosing elements pass down to the runs inside them. Each nested level gets a changed
 * copy, so a link or revision ends with the element that set it and doesn't leak to the siblings.
 */
interface Place {
  /** What the paragraph's style gives to its text. */
  below: RunFormat
  link?: string | undefined
  revision?: Revision | undefined
}

const revisionColors: Record<Revision, string> = { ins: '0B6E4F', del: 'B3261E' }

/** Whether text that a reviewer has put in or taken out shows at all. */
export const showsRevision = (revision: Revision, { context }: Story) => {
  const { reviewMode } = context.options
  // With "all" both kinds show. With "final", "ins" gives true === true and shows, while "del"
  // gives true === false and is left out. For "original" the two swap: deleted text shows and
  // inserted text doesn't.
  return reviewMode === 'all' || (reviewMode === 'final') === (revision === 'ins')
}

/**
 * Layers from weakest to strongest: what the paragraph gives, then the character style the run
 * names, then the run's own properties. The style has to be resolved from the run's properties
 * first, because they name it.
 */
export const runFormatOf = (properties: XmlElement | undefined, below: RunFormat, { context }: Story) => {
  const isOriginal = context.options.reviewMode === 'original'
  const own = readRunFormat(reviewedProperties(properties, 'w:rPrChange', isOriginal), context.theme)
  const styled = own.style ? layerStyle(below, context.styles.find('character', own.style).run) : below
  return layer(styled, own)
}

/** The branch of alternatives that we can draw. */
export const chosenAlternative = (element: XmlElement) => {
  // A missing or blank `Requires` counts as known. The pattern takes one prefix, so "wps" matches
  // but a list such as "wps wp14" doesn't, and the search moves on to the next choice or the
  // fallback.
  const isKnown = ({ attributes }: XmlElement) => /^(?:wps|wpg|wpc|w14|wp14)?$/.test(attributes.Requires?.trim() ?? '')
  return elementsOf(element, 'mc:Choice').find(isKnown) ?? childOf(element, 'mc:Fallback')
}

/**
 * The content is new for each call, but open fields live in `story`, so paragraphs must be read in
 * document order for a field that spans several of them.
 */
export const readContent = (paragraph: XmlElement, below: RunFormat, story: Story): ParagraphContent => {
  const content: ParagraphContent = { inlines: [], anchored: [] }
  readChildren(paragraph, { below }, story, content)
  return content
}

const readChildren = (holder: XmlElement | undefined, place: Place, story: Story, content: ParagraphContent) => {
  for (const child of elementsOf(holder)) readChild(child, place, story, content)
}

const readChild = (element: XmlElement, place: Place, story: Story, content: ParagraphContent) => {
  const { attributes, name } = element
  const inside = (more: Partial<Place> = {}) => readChildren(element, { ...place, ...more }, story, content)
  // The revision is passed down only when all changes show. In the other modes the text that
  // remains is read like ordinary text, without colour or line.
  const reviewed = (revision: Revision) => {
    if (showsRevision(revision, story)) inside(story.context.options.reviewMode === 'all' ? { revision } : {})
  }
  switch (name) {
    case 'w:r':
      return readRun(element, place, story, content)
    case 'w:hyperlink':
      return inside({ link: linkOf(element, story) ?? place.link })
    case 'w:ins':
    case 'w:moveTo':
      return reviewed('ins')
    case 'w:del':
    case 'w:moveFrom':
      return reviewed('del')
    case 'w:fldSimple': {
      const field = simpleField(attributes['w:instr'] ?? '', story)
      return readFieldResult(field, place, story, content, () => inside({ link: field.link ?? place.link }))
    }
    case 'w:sdt':
      return readChildren(childOf(element, 'w:sdtContent'), place, story, content)
    case 'mc:AlternateContent':
      return readChildren(chosenAlternative(element), place, story, content)
    case 'w:bookmarkStart':
      return addBookmark(attributes['w:name'], place, story, content)
    case 'm:oMath':
    case 'm:oMathPara':
      return void content.inlines.push({ node: convertMath(element), format: place.below })
    // Property elements need their own case: the default below reads through unknown wrappers and
    // would descend into them too.
    case 'w:pPr':
    case 'w:sdtPr':
    case 'w:rPr':
      return undefined
    default:
      return inside()
  }
}

const linkOf = ({ attributes }: XmlElement, story: Story) => {
  const anchor = bookmarkLink(attributes['w:anchor'], story)
  const target = story.context.parts.relationships(story.part).get(attributes['r:id'] ?? '')?.target
  // A relationship's target wins over a bookmark when an element has both. With neither the result
  // is undefined, and the caller keeps the link from further out.
  return anchor && !target ? anchor : target === undefined ? undefined : externalLink(target, story)
}

const readFieldResult = (
  { ownResult }: Field,
  { below, link, revision }: Place,
  _story: Story,
  { inlines }: ParagraphContent,
  readStored: () => void,
) => {
  // A field that computes its own result replaces the stored one. The stored content is read
  // through a callback, so it leaves no trace in `content` when it isn't wanted.
  if (ownResult === undefined) readStored()
  else inlines.push({ node: ownResult, format: below, link, revision })
}

const addBookmark = (name: string | undefined, { below }: Place, { context }: Story, { inlines }: ParagraphContent) => {
  // Word keeps the place of the last edit under this name; nothing in the text refers to it.
  if (!name || name === '_GoBack') return
  inlines.push({ node: { tag: 'span', attributes: { id: context.options.prefix + name } }, format: below })
}

/**
 * Has no "g" flag, so `test` keeps no position between calls.
 */
const eastAsian = /[\u2e80-\u9fff\uac00-\ud7af\uf900-\ufaff]/

/** Marks that Western and East Asian fonts both have, in different widths. */
const sharedMark = /^[‘’“”…—·]/
/**
 * The group makes `split` keep the marks: “你好” becomes "", "“", "你好", "”", "".
 */
const sharedMarks = /([‘’“”…—·]+)/

const breakKinds = lookup<'page' | 'column'>({ page: 'page', column: 'column' })

const readRun = (run: XmlElement, place: Place, story: Story, content: ParagraphContent) => {
  const { context } = story
  let format = runFormatOf(childOf(run, 'w:rPr'), place.below, story)
  // Must come before anything is added. The run gives no output, but its field marks still have to
  // reach the story.
  if (format.hidden) return readHiddenRun(run, story)
  // Set on top of the run's own format, so the reviewer's colour replaces any colour the text has.
  if (place.revision) {
    const line = place.revision === 'ins' ? { underline: 'single' } : { strike: true }
    format = { ...format, ...line, color: revisionColors[place.revision] }
  }
  const font = format.fonts?.ascii ?? format.fonts?.hAnsi

  // The gate for visible content: it drops undefined nodes, and whatever stands where an open
  // field hides its content. A field's link goes before that of a surrounding hyperlink.
  const add = (node: PageNode | undefined, own: RunFormat = format) => {
    if (node === undefined || !showsResults(story)) return
    content.inlines.push({ node, format: own, link: fieldLink(story) ?? place.link, revision: place.revision })
  }
  const addText = (text: string) => {
    const symbols = symbolText(font, text)
    // The text has been replaced by symbols, so the run's fonts are dropped and can't be applied
    // to them.
    if (symbols !== undefined) return add(symbols, { ...format, fonts: {} })
    const { eastAsia, hint } = format.fonts ?? {}
    // Without an East Asian font, or with neither the hint nor such a character, the text stays
    // whole: "it’s" in a Western run is one piece.
    if (!eastAsia || !(hint === 'eastAsia' || eastAsian.test(text))) return add(text)
    for (const piece of text.split(sharedMarks)) {
      // Marks get the East Asian font alone, so their width fits the characters around them. Empty
      // pieces from `split` are skipped.
      if (piece) add(piece, sharedMark.test(piece) ? { ...format, fonts: { eastAsia } } : format)
    }
  }
  const addBreak = (breaks: 'page' | 'column') => {
    if (story.canBreak) content.inlines.push({ node: '', format, breaks })
  }
  const addObject = (found: { node: PageNode; isAnchored: boolean } | undefined) => {
    if (!found || !showsResults(story)) return
    if (found.isAnchored) content.anchored.push(found.node)
    else add(found.node)
  }

  const read = (child: XmlElement) => {
    const { attributes, name } = child
    switch (name) {
      case 'w:t':
      case 'w:delText': {
        const text = textOf(child)
        return addText(attributes['xml:space'] === 'preserve' ? text : text.trim())
      }
      case 'w:tab':
      case 'w:ptab':
        return add('\t')
      case 'w:cr':
      case 'w:br': {
        const breaks = breakKinds[attributes['w:type'] ?? '']
        // Anything but a page or column break, a missing type included, is a line break.
        return breaks ? addBreak(breaks) : add({ tag: 'br' })
      }
      case 'w:lastRenderedPageBreak':
        return context.options.ignoreLastRenderedPageBreak ? undefined : addBreak('page')
      case 'w:noBreakHyphen':
        return add('\u2011')
      case 'w:softHyphen':
        return add('\u00ad')
      case 'w:sym': {
        const code = Number.parseInt(attributes['w:char'] ?? '', 16)
        const symbol = symbolCharacter(attributes['w:font'], code)
        if (symbol) return add(symbol, { ...format, fonts: {} })
        // "41" is 65 and gives "A". A missing or unreadable code is NaN, fails the comparison and
        // adds nothing. The upper bound matters because `fromCodePoint` throws beyond it.
        return add(code > 0 && code <= 0x10ffff ? String.fromCodePoint(code) : undefined)
      }
      case 'w:fldChar':
        if (attributes['w:fldCharType'] === 'begin') return beginField(child, story)
        return readFieldMark(attributes['w:fldCharType'], add, story)
      case 'w:instrText':
        return addInstruction(textOf(child), story)
      case 'w:pgNum':
        return add(story.pageNumber)
      case 'w:footnoteReference':
      case 'w:endnoteReference':
        return add(context.notes.refer(name === 'w:footnoteReference' ? 'footnote' : 'endnote', attributes))
      case 'w:footnoteRef':
      case 'w:endnoteRef':
        return add(story.noteMark)
      case 'w:drawing':
        return addObject(convertDrawing(child, story))
      case 'w:pict':
      case 'w:object':
        return addObject(convertVml(child, story))
      case 'w:ruby':
        return add(readRuby(child, place, story))
      case 'mc:AlternateContent':
        return elementsOf(chosenAlternative(child)).forEach(read)
      default:
        return undefined
    }
  }
  elementsOf(run).forEach(read)
}

const readFieldMark = (kind: string | undefined, add: (node: PageNode | undefined) => void, story: Story) => {
  // `endField` runs before `add` checks what shows, so its node is judged by the state after the
  // end mark.
  if (kind === 'end') return add(endField(story))
  const own = separateField(story)
  if (own === undefined) return
  // What stands for the stored result shows although the field now hides it.
  const field = story.fields.pop()!
  // The field is off the stack just for this call, and must go back on so that its end mark finds
  // it.
  add(own)
  story.fields.push(field)
}

const addInstruction = (text: string, { fields }: Story) => {
  const field = fields[fields.length - 1]
  // Word may split an instruction over several runs, so "PA" and "GE" are joined here. Text goes
  // to the innermost open field, and is ignored once that field has reached its result.
  if (field && !field.isInResult) field.instruction += text
}

/** Hidden text may still begin and end fields. */
const readHiddenRun = (run: XmlElement, story: Story) => {
  for (const child of elementsOf(run)) {
    const kind = child.name === 'w:fldChar' ? child.attributes['w:fldCharType'] : undefined
    // Skipping these marks would leave the story's fields out of step, and later visible text
    // could be taken for part of an instruction or result. Nodes that the calls return are
    // dropped.
    if (kind === 'begin') beginField(child, story)
    else if (kind === 'separate') separateField(story)
    else if (kind === 'end') endField(story)
    else if (child.name === 'w:instrText') addInstruction(textOf(child), story)
  }
}

const readRuby = (ruby: XmlElement, { below }: Place, story: Story): PageNode => {
  // Reads each half as a paragraph of its own and keeps plain strings; element nodes, such as line
  // breaks, become empty. The result carries no formats, since the caller adds the whole ruby
  // under the run's format.
  const textIn = (name: string) =>
    readContent(childOf(ruby, name) ?? ruby, below, story)
      .inlines.map(({ node }) => (typeof node === 'string' ? node : ''))
      .join('')
  return { tag: 'ruby', children: [textIn('w:rubyBase'), { tag: 'rt', children: [textIn('w:rt')] }] }
}
