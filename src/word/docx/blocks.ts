// Paragraphs and tables in the order of the text.

import type { PageNode } from '../model'
import { convertFile } from './held-file'
import { type Break, convertParagraph, isBreak, type Paragraph, readParagraph, type Surroundings } from './paragraph'
import { chosenAlternative, showsRevision } from './reviewing'
import type { Story } from './story'
import { convertTable } from './table'
import { childOf, elementsOf, type XmlElement } from './xml'

/** Paragraphs, tables and whole files of a holder, out of whatever wraps them. */
const blocksIn = (holder: XmlElement | undefined, story: Story): XmlElement[] =>
  elementsOf(holder).flatMap(element => {
    switch (element.name) {
      case 'w:p':
      case 'w:tbl':
      case 'w:altChunk':
        return [element]
      case 'w:sdt':
        return blocksIn(childOf(element, 'w:sdtContent'), story)
      case 'mc:AlternateContent':
        return blocksIn(chosenAlternative(element), story)
      case 'w:ins':
      case 'w:moveTo':
        return showsRevision('ins', story) ? blocksIn(element, story) : []
      case 'w:del':
      case 'w:moveFrom':
        return showsRevision('del', story) ? blocksIn(element, story) : []
      case 'w:customXml':
      case 'w:smartTag':
        return blocksIn(element, story)
      default:
        return []
    }
  })

/** Whether a reviewer's change of the paragraph's end joins it with the next one. */
const isEndRemoved = (paragraph: XmlElement, story: Story) => {
  const mark = childOf(paragraph, 'w:pPr', 'w:rPr')
  return (['ins', 'del'] as const).some(revision => childOf(mark, `w:${revision}`) && !showsRevision(revision, story))
}

const joinParagraphs = (blocks: XmlElement[], story: Story) => {
  const joined: XmlElement[] = []
  let carried: XmlElement['children'] = []
  for (const block of blocks) {
    if (block.name === 'w:p' && isEndRemoved(block, story)) {
      for (const child of block.children) if (typeof child === 'string' || child.name !== 'w:pPr') carried.push(child)
    } else if (block.name === 'w:p' && carried.length) {
      const properties = childOf(block, 'w:pPr')
      const rest = block.children.filter(child => child !== properties)
      joined.push({ ...block, children: [...(properties ? [properties] : []), ...carried, ...rest] })
      carried = []
    } else {
      joined.push(block)
    }
  }
  return carried.length ? [...joined, { name: 'w:p', attributes: {}, children: carried }] : joined
}

/** Every cell has to end in a paragraph; after a table, an empty one takes no room. */
const withoutObligatory = (blocks: XmlElement[]) => {
  const last = blocks[blocks.length - 1]
  const isEmpty =
    last?.name === 'w:p' && elementsOf(last).every(({ name }) => /^w:(?:pPr|bookmarkEnd|proofErr)$/.test(name))
  return isEmpty && blocks[blocks.length - 2]?.name === 'w:tbl' ? blocks.slice(0, -1) : blocks
}

/** Converts the content of a holder one block at a time. */
export function* convertBlocks(
  holder: XmlElement | undefined,
  surroundings: Surroundings,
  story: Story,
): Generator<PageNode | Break> {
  const all = joinParagraphs(blocksIn(holder, story), story)
  const blocks = holder?.name === 'w:tc' ? withoutObligatory(all) : all
  const read = (block: XmlElement | undefined) =>
    block?.name === 'w:p' ? readParagraph(block, surroundings, story) : undefined
  let before: Paragraph | undefined
  let current = read(blocks[0])
  for (const [index, block] of blocks.entries()) {
    const after = read(blocks[index + 1])
    let endsPage = false
    if (current) {
      const breaksPage = current.format.breaksPage && story.canBreak
      if (breaksPage) yield { breaks: 'page' }
      const neighbours = { before: breaksPage ? undefined : before?.format, after: after?.format }
      const flow = convertParagraph(current, neighbours, surroundings, story)
      yield* flow
      const last = flow[flow.length - 1]
      endsPage = last !== undefined && isBreak(last) && last.breaks === 'page'
    } else if (block.name === 'w:altChunk') {
      yield* convertFile(block, story)
    } else {
      yield* convertTable(block, surroundings, story)
    }
    // What stands first on a page keeps no distance from the page before.
    before = endsPage ? undefined : current
    current = after
  }
}

/** The content of something that has no pages. */
export const convertContent = (holder: XmlElement | undefined, surroundings: Surroundings, story: Story) =>
  [...convertBlocks(holder, surroundings, { ...story, canBreak: false })].filter(
    (flow): flow is PageNode => typeof flow === 'string' || !('breaks' in flow),
  )
