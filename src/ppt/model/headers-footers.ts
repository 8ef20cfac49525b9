// What slides, masters and the document say about the date, the number, the header and the footer on a page.

import type { Diagnostic } from '../../codecs/binary/errors'
import type { PptRecord } from '../../codecs/office-art/records'
import type { PptHeadersFooters, PptLimits } from './types'

export interface HeaderFooterContext {
  bytes: Uint8Array
  limits: Pick<PptLimits, 'maxTextLength'>
  diagnostics: Diagnostic[]
}

/**
 * The settings among the children of a container. Instance 0 are those of a page, 3 the document's for slides, and 4 the
 * document's for notes.
 */
export const parseHeaderFooter = (
  _records: readonly PptRecord[],
  _context: HeaderFooterContext,
  _instance = 0,
): PptHeadersFooters | undefined => undefined

/** One setting out of several, the nearest last: its flags always count, its texts where it has them. */
export const resolveHeaderFooter = (...levels: (PptHeadersFooters | undefined)[]): PptHeadersFooters | undefined => {
  const present = levels.filter(level => level !== undefined)
  return present.length ? Object.assign({}, ...present) : undefined
}
