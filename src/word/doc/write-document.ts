// Writes Word 97–2003 documents as markup.

import type { Block, WordBinaryDocument } from './document'
import { renderAttachmentList } from './write-media'
import { joinParagraphs, renderParagraph } from './write-paragraph'
import { renderTable } from './write-table'
import { createWriterContext, type WordBinaryRenderOptions, type WriterContext } from './writer-context'

/** The markup of each block. */
export function* renderBlocks(blocks: Iterable<Block>, context: WriterContext): Generator<string> {
  for (const block of joinParagraphs(blocks, context)) {
    if (block.type === 'paragraph') yield renderParagraph(block, context)
    else if (block.type === 'table') yield renderTable(block, context)
    else yield renderAttachmentList(block, context)
  }
}

export const renderWordBinaryHtml = (document: WordBinaryDocument, options: WordBinaryRenderOptions = {}) =>
  [...renderBlocks(document.blocks, createWriterContext(document.fonts, options))].join('')
