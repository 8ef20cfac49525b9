// What texts inherit: fonts, the document's default style, and the styles of masters.

import type { PptRecord } from '../../codecs/office-art/records'
import type { PptMasterTextStyles, PptTextContext } from './text-reader'
import type { PptCharacterStyle, PptFont } from './types'

/** The document's font list; `records` are the children of its container. */
export const parseFonts = (_records: readonly PptRecord[], _bytes: Uint8Array): PptFont[] => []

/** The document's default text style, which only tells languages; `records` are the children of its environment. */
export const parseDefaultTextStyle = (
  _records: readonly PptRecord[],
  _context: PptTextContext,
): PptCharacterStyle => ({})

/** The text styles of a master, or of the environment, over those that the context has already. */
export const parseMasterTextStyles = (_records: readonly PptRecord[], _context: PptTextContext): PptMasterTextStyles =>
  new Map()
