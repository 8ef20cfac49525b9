// The data of embedded objects. They are kept as they are, and never opened.

import { type Diagnostic, PptError } from '../../codecs/binary/errors'
import { inflateZlib } from '../../codecs/binary/inflate'
import type { PptRecord } from '../../codecs/office-art/records'
import type { PptAsset } from './types'

const ExternalOleObjectStorage = 0x1011

/** Instances of the record: as it is, and compressed behind its size. */
const plain = 0
const compressed = 1

const readStorage = ({ instance, dataOffset, end, length, offset }: PptRecord, bytes: Uint8Array, maxBytes: number) => {
  if (instance === plain) {
    if (length > maxBytes) throw new PptError('LIMIT_ASSETS', 'OLE storage exceeds the remaining asset limit', offset)
    return new Uint8Array(bytes.subarray(dataOffset, end))
  }
  if (length < 4) return null
  const size = new DataView(bytes.buffer, bytes.byteOffset + dataOffset, 4).getUint32(0, true)
  if (size > maxBytes) {
    throw new PptError('LIMIT_ASSETS', 'Decompressed OLE storage exceeds the remaining asset limit', offset)
  }
  return inflateZlib(bytes.subarray(dataOffset + 4, end), size, maxBytes)
}

/** The storage in a record; undefined, with a warning, when it is damaged. Throws when it exceeds `maxBytes`. */
export const extractOleStorage = (
  record: PptRecord,
  bytes: Uint8Array,
  maxBytes: number,
  diagnostics: Diagnostic[],
): PptAsset | undefined => {
  const { type, version, instance, offset } = record
  const warn = (code: string, message: string) => {
    diagnostics.push({ code, severity: 'warning', message, offset })
    return undefined
  }
  if (type !== ExternalOleObjectStorage || version !== 0 || instance > compressed) {
    return warn('OLE_STORAGE_TYPE', 'OLE storage reference has an unsupported record type')
  }
  const storage = readStorage(record, bytes, maxBytes)
  if (!storage) {
    return warn('OLE_STORAGE_INVALID', 'OLE storage is truncated or its zlib payload could not be decoded')
  }
  return {
    id: `ole-storage-${offset}`,
    mimeType: 'application/x-ole-storage',
    bytes: storage,
    sourceOffset: offset,
    unsupported: true,
  }
}
