// Writes Word 97–2003 documents as markup.

import type { Block, ParagraphBlock, WordBinaryDocument } from './document'
import { renderParagraph } from './write-paragraph'
import { createWriterContext, type WordBinaryRenderOptions, type WriterContext } from './writer-context'

const join = (paragraphs: ParagraphBlock[]): ParagraphBlock => ({
  ...paragraphs[paragraphs.length - 1],
  inlines: paragraphs.flatMap(({ inlines }) => inlines),
  text: paragraphs.map(({ text }) => text).join(''),
})

/** Lets a paragraph go on in the next one where the shown version lacks the mark between them. */
export function* joinParagraphs(blocks: Iterable<Block>, context: WriterContext): Generator<Block> {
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

/** The markup of each block. */
export function* renderBlocks(blocks: Iterable<Block>, context: WriterContext): Generator<string> {
  for (const block of joinParagraphs(blocks, context)) {
    if (block.type === 'paragraph') yield renderParagraph(block, context)
  }
}

export const renderWordBinaryHtml = (document: WordBinaryDocument, options: WordBinaryRenderOptions = {}) =>
  [...renderBlocks(document.blocks, createWriterContext(document.fonts, options))].join('')
