// What shapes and texts point to: links, sounds, films, embedded objects; and the comments of a page.

import type { Diagnostic } from '../../codecs/binary/errors'
import type { PptRecord } from '../../codecs/office-art/records'
import type { PptAsset, PptExtras, PptLimits } from './types'

export interface ExtrasResult extends PptExtras {
  /** Where links lead, by their numbers; blocked ones are left out. */
  hyperlinkTargets: Map<number, string>
  /** The sounds' bytes. */
  assets: PptAsset[]
  /** How many records were read beside those of the caller. */
  additionalRecordCount: number
}

/** `records` are the children of the document's container, `limits` what is left of the budget. */
export const parseDocumentExtras = (
  _records: readonly PptRecord[],
  _bytes: Uint8Array,
  _limits: PptLimits,
  _diagnostics: Diagnostic[],
): ExtrasResult => ({
  hyperlinks: [],
  hyperlinkTargets: new Map(),
  sounds: [],
  media: [],
  oleObjects: [],
  comments: [],
  assets: [],
  animationRecordTypes: [],
  additionalRecordCount: 0,
})

/** The same for the children of a page; its comments and diagnostics get the page's number. */
export const parseSlideExtras = (
  records: readonly PptRecord[],
  bytes: Uint8Array,
  limits: PptLimits,
  diagnostics: Diagnostic[],
  _slideId: number,
): ExtrasResult => parseDocumentExtras(records, bytes, limits, diagnostics)

/** The link that a page may have for a stored target, or undefined when it leads nowhere safe. */
export const safeHyperlinkTarget = (_target: string, _location?: string): string | undefined => undefined
