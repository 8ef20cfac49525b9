// Writes Word 97–2003 documents as markup.

import { joinPieces, type MarkupPiece } from '../markup'
import type { Block, WordBinaryDocument } from './document'
import { renderAttachmentList } from './write-media'
import { renderParagraph, shownBlocks } from './write-paragraph'
import { renderTable } from './write-table'
import { createWriterContext, type WordBinaryRenderOptions, type WriterContext } from './writer-context'

export function* renderBlocks(blocks: Iterable<Block>, context: WriterContext): Generator<MarkupPiece> {
  // shownBlocks comes first because it joins paragraphs whose mark is left out and compares
  // neighbours, so a block's look is settled only once the next one is known.
  for (const block of shownBlocks(blocks, context)) {
    if (block.type === 'paragraph') yield* renderParagraph(block, context)
    else if (block.type === 'table') yield* renderTable(block, context)
    else yield renderAttachmentList(block, context)
  }
}

/** The markup of a whole document. */
export const renderWordBinaryHtml = (document: WordBinaryDocument, options: WordBinaryRenderOptions = {}) => {
  const pieces = renderBlocks(document.blocks, createWriterContext(document.fonts, options))
  // renderBlocks is lazy, so nothing is rendered until joinPieces is drained here; the whole
  // markup then becomes one string.
  return [...joinPieces(pieces, { first: Infinity, next: Infinity })].join('')
}
