// Windows pictures (WMF and EMF) as SVG.

import { parseEmf } from './emf'
import { DEFAULT_VECTOR_LIMITS, type VectorLimits } from './vector-context'
import type { ConvertedMetafile } from './vector-svg'
import { parseWmf } from './wmf'

export type { ConvertedMetafile, VectorLimits }
export { DEFAULT_VECTOR_LIMITS }

/** An escape record, in which programs leave notes for themselves. */
const WMF_COMMENT = 0x0626

export interface VectorOptions extends Partial<VectorLimits> {
  /** Draw what is sound of a damaged or too large file, instead of throwing. */
  tolerant?: boolean
  /** Take a picture for one that is meant to be empty when it draws nothing and has nothing that can't be drawn. */
  allowsBlank?: boolean
}

/**
 * Converts a picture of type "image/emf" or "image/wmf" to SVG, meant to be shown as an image (its ids are the same in
 * every picture). Gives null when nothing is drawn. Damaged data and exhausted limits throw a PptError, unless
 * `tolerant` is set; then no data can make it throw.
 */
export const convertMetafileToSvg = (
  mime: string,
  bytes: Uint8Array,
  { tolerant = false, allowsBlank = false, ...given }: VectorOptions = {},
): ConvertedMetafile | null => {
  if (!bytes.length) return null
  const limits = { ...DEFAULT_VECTOR_LIMITS, ...given }
  if (!Object.values(limits).every(limit => Number.isSafeInteger(limit) && limit >= 0)) {
    throw new RangeError('Vector conversion limits must be nonnegative safe integers')
  }
  limits.maxObjects = Math.min(limits.maxObjects, 65_536)
  const parse = /image\/emf/i.test(mime) ? parseEmf : /image\/wmf/i.test(mime) ? parseWmf : undefined
  const drawing = parse?.(bytes, limits, tolerant)
  if (!drawing?.isBlank) return drawing ?? null
  return allowsBlank && drawing.unsupportedRecordTypes.every(type => type === WMF_COMMENT) ? drawing : null
}

/** What the SVG of a picture in a text document may measure: more is not shown there once it is a data URL. */
const WORD_OUTPUT_BYTES = 6 * 1024 * 1024

/** The tolerant conversion for pictures of Word documents. */
export const convertWordMetafileToSvg = (mime: string, bytes: Uint8Array) =>
  convertMetafileToSvg(mime, bytes, { tolerant: true, maxOutputBytes: WORD_OUTPUT_BYTES })
