// The content of a paragraph: runs of text, and what stands around them.

import type { PageNode } from '../model'
import { bookmarkLink, externalLink, simpleField } from './fields'
import type { Inline, Revision } from './inlines'
import { convertMath } from './math'
import { chosenAlternative, showsRevision } from './reviewing'
import { readRun, runFormatOf } from './run'
import type { RunFormat } from './run-format'
import type { Story } from './story'
import { childOf, elementsOf, type XmlElement } from './xml'

/** What was read of a paragraph. Objects that stand beside the text go before the paragraph. */
export interface ParagraphContent {
  inlines: Inline[]
  anchored: PageNode[]
}

/** What holds for the runs in one place of a paragraph. */
export interface RunPlace {
  /** What the paragraph's style gives to its text. */
  below: RunFormat
  /**
   * An inner link wins over an outer one. Where the inner one leads nowhere, readChild hands the
   * outer one on.
   */
  link?: string | undefined
  revision?: Revision | undefined
}

/**
 * The walk below fills this one object in document order, and nested holders add to the same two
 * lists, so how deep a run lies doesn't matter to the caller.
 */
export const readContent = (paragraph: XmlElement, below: RunFormat, story: Story): ParagraphContent => {
  const content: ParagraphContent = { inlines: [], anchored: [] }
  readChildren(paragraph, { below }, story, content)
  return content
}

const readChildren = (holder: XmlElement | undefined, place: RunPlace, story: Story, content: ParagraphContent) => {
  for (const child of elementsOf(holder)) readChild(child, place, story, content)
}

const readChild = (element: XmlElement, place: RunPlace, story: Story, content: ParagraphContent) => {
  // Lays the changes over a copy of the place, so that siblings of this element don't see them. An
  // undefined member in `more` would overwrite too, which is why the callers fall back to
  // `place.link` themselves.
  const inside = (more: Partial<RunPlace> = {}) => readChildren(element, { ...place, ...more }, story, content)
  const reviewed = (revision: Revision) => {
    // A revision that isn't shown takes everything inside it away. Only in the mode 'all' do runs
    // carry the mark, and the innermost one counts: a `w:del` within a `w:ins` reads as 'del'.
    if (showsRevision(revision, story)) inside(story.context.options.reviewMode === 'all' ? { revision } : {})
  }
  switch (element.name) {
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
      const { link, ownResult } = simpleField(element.attributes['w:instr'] ?? '', story)
      // Without a result of our own, the one stored in the field is read like other text.
      // Otherwise the node replaces it, and the field's children are not read at all.
      if (ownResult === undefined) return inside({ link: link ?? place.link })
      const format = runFormatOf(childOf(element, 'w:r', 'w:rPr'), place.below, story)
      return void content.inlines.push({ node: ownResult, format })
    }
    case 'w:sdt':
      // Going through the default case would also walk the control's properties, which are not
      // text.
      return readChildren(childOf(element, 'w:sdtContent'), place, story, content)
    case 'mc:AlternateContent':
      // The alternatives show the same thing in different ways. Reading them all would repeat it.
      return readChildren(chosenAlternative(element), place, story, content)
    case 'w:bookmarkStart':
      return addBookmark(element.attributes['w:name'], place, story, content)
    case 'm:oMath':
    case 'm:oMathPara':
      return void content.inlines.push({ node: convertMath(element), format: place.below })
    case 'w:pPr':
      // These are read by readParagraph. The default case would look for content in them, and the
      // paragraph mark's own `w:ins` or `w:del` stands there.
      return undefined
    default:
      // Unknown wrappers are looked through, so the text in them isn't lost.
      return inside()
  }
}

const linkOf = ({ attributes }: XmlElement, story: Story) => {
  const target = story.context.parts.relationships(story.part).get(attributes['r:id'] ?? '')?.target
  // The relationship goes first. The anchor counts only where `r:id` finds none.
  return target === undefined ? bookmarkLink(attributes['w:anchor'], story) : externalLink(target, story)
}

const addBookmark = (
  name: string | undefined,
  { below }: RunPlace,
  { context }: Story,
  { inlines }: ParagraphContent,
) => {
  // Word keeps the place of the last change under this name.
  if (!name || name === '_GoBack') return
  inlines.push({ node: { tag: 'span', attributes: { id: context.options.prefix + name } }, format: below })
}
