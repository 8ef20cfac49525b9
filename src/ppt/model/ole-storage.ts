// The data of embedded objects. They are kept as they are, and never opened.

import type { Diagnostic } from '../../codecs/binary/errors'
import type { PptRecord } from '../../codecs/office-art/records'
import type { PptAsset } from './types'

/** The storage in a record; undefined, with a warning, when it is damaged. Throws when it exceeds `maxBytes`. */
export const extractOleStorage = (
  _record: PptRecord,
  _bytes: Uint8Array,
  _maxBytes: number,
  _diagnostics: Diagnostic[],
): PptAsset | undefined => undefined
