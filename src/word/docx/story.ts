// One run of text with its own relationships: the body, a header, a note.

import type { PageNode } from '../model'
import type { DocumentContext } from './context'
import type { Paper } from './section'
import type { XmlElement } from './xml'

/** A field while the story is in it. */
export interface Field {
  instruction: string
  /** Before its result a field holds nothing to read. */
  isInResult: boolean
  /** Shown in place of the stored result. */
  ownResult?: PageNode | undefined
  link?: string | undefined
  form?: XmlElement | undefined
}

export interface Story {
  context: DocumentContext
  /** The part that relationships are looked up in. */
  part: string
  /** Fields that have begun and not ended yet. */
  fields: Field[]
  /** Number of the page, where the story stands on a known one: headers and footers. */
  pageNumber?: string
  /** What a note calls itself. */
  noteMark?: PageNode
  /** The paper that it stands on. */
  paper: Paper
  /** Running heads and feet measure from the top of the paper, the text from its own. */
  isRunning: boolean
  /** Only the text of the body can end a page; within a table or a box a break does nothing. */
  canBreak: boolean
  /** Whether the page has not grown beyond one sheet of paper yet. */
  isFirstSheet: boolean
  /** Whether what is being read stands on a fill of the document's own. */
  isOnFill?: boolean
  /** Distance of the section's text lines, where it has a grid. */
  grid?: number | undefined
  /** Inside a line of text no element may hold a paragraph, so paragraphs are written as this. */
  paragraphTag: 'p' | 'span'
}

export const createStory = (context: DocumentContext, part: string, paper: Paper): Story => ({
  context,
  part,
  paper,
  isRunning: false,
  canBreak: false,
  isFirstSheet: true,
  fields: [],
  paragraphTag: 'p',
})

/** The element for a box: in a line of text it may be nothing that holds paragraphs. */
export const boxTag = ({ paragraphTag }: Story) => (paragraphTag === 'p' ? 'div' : 'span')
