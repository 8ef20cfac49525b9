// The texts of a PowerPoint 97–2003 file: paragraphs and runs with the styles that they end up with.

import type { PptRecord } from '../../codecs/office-art/records'
import type { PptTextContext } from './text-reader'
import type { PptTextFrame } from './types'

export type { PptMasterTextStyles, PptTextContext } from './text-reader'

/** The texts in a list of records, each from its header to the next. */
export const parseTextFrames = (_records: readonly PptRecord[], _context: PptTextContext): PptTextFrame[] => []
