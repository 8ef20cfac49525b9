// The pictures of a presentation with a password. Each field of their records is encrypted by itself (MS-PPT 2.3.7).

import { viewOf } from '../../codecs/binary/binary'
import { type Diagnostic, PptError } from '../../codecs/binary/errors'
import type { PptRecord } from '../../codecs/office-art/records'
import { cipher, encryptedHeader, type Session } from './encryption-key'
import type { PptLimits } from './types'

const FileStoreEntry = 0xf007

const jpegInstances = [0x46a, 0x6e2]

/** Instances of each kind of picture; one more stands for a second identifier. */
const pictureInstances = new Map([
  [0xf01a, [0x3d4]],
  [0xf01b, [0x216]],
  [0xf01c, [0x542]],
  [0xf01d, jpegInstances],
  [0xf02a, jpegInstances],
  [0xf01e, [0x6e0]],
  [0xf01f, [0x7a8]],
  [0xf029, [0x6e4]],
])

/**
 * Enough as a bare comparison because decryptPicture has already matched the type against the
 * table, which leaves 0xf01a to 0xf01c on this side.
 */
const isMetafile = (type: number) => type <= 0xf01c

const identifierSize = 16
const metafileHeaderSize = 34
const storedSizeOffset = 28

/** The fields of a store entry before its name; one of them tells how long that is. */
const entryFields = [1, 1, 16, 2, 4, 4, 4, 1, 1, 1, 1]
/**
 * The sum of the first eight sizes above, 1+1+16+2+4+4+4+1 = 33, so the two must change together.
 */
const nameLengthOffset = 33

/** A decrypted copy of the "Pictures" stream. */
export const decryptPictures = (
  input: Uint8Array,
  { passwordHash, keyBits }: Session,
  { maxStreamBytes, maxRecords }: Pick<PptLimits, 'maxStreamBytes' | 'maxRecords'>,
  diagnostics: Diagnostic[],
) => {
  if (input.length > maxStreamBytes) {
    throw new PptError('LIMIT_STREAM', 'Encrypted Pictures stream exceeds the stream byte limit')
  }
  // The input stays ciphertext while plain bytes land here, so lengths and types must be read from
  // this copy, and only after their field is decrypted.
  const output = new Uint8Array(input)
  const view = viewOf(output)

  /** Decrypts one field, and gives the place behind it. */
  const field = (at: number, size: number, end: number) => {
    if (size < 0 || at + size > end) {
      throw new PptError('ENCRYPTION_PICTURE', 'Encrypted picture field exceeds its record', at)
    }
    // The keystream starts afresh with block 0 for each field; one cipher carried across fields
    // would fall out of step after the first. An empty field needs no key.
    if (size) output.set(cipher(passwordHash, 0, keyBits).crypt(input.subarray(at, at + size)), at)
    return at + size
  }

  const decryptPicture = ({ type, version, instance, offset, dataOffset, end }: PptRecord) => {
    // The lowest bit only tells of a second identifier, so it is masked off: 0x46b is looked up as
    // 0x46a and then has two identifiers of 16 bytes.
    if (version || !pictureInstances.get(type)?.includes(instance & ~1)) {
      const message = 'An encrypted BLIP uses an unsupported instance or version'
      throw new PptError('ENCRYPTION_PICTURE_UNSUPPORTED', message, offset)
    }
    let at = field(dataOffset, identifierSize, end)
    if (instance & 1) at = field(at, identifierSize, end)
    if (isMetafile(type)) {
      const storedSize = at + storedSizeOffset
      at = field(at, metafileHeaderSize, end)
      // With one identifier, a metafile of 70 bytes leaves 70 - 16 - 34 = 20, which its header
      // must state.
      if (view.getUint32(storedSize, true) !== end - at) {
        const message = 'Metafile stored size disagrees with its encrypted BLIP length'
        throw new PptError('ENCRYPTION_PICTURE', message, storedSize)
      }
    } else at = field(at, 1, end)
    field(at, end - at, end)
  }

  const decryptEntry = ({ dataOffset, end }: PptRecord) => {
    let at = dataOffset
    for (const size of entryFields) at = field(at, size, end)
    const nameLength = output[dataOffset + nameLengthOffset]
    if (nameLength % 2) throw new PptError('ENCRYPTION_PICTURE', 'FBSE name byte count is not even', at)
    at = field(at, nameLength, end)
    // An entry may end with its name and embed no picture.
    if (at === end) return
    // Unlike a picture of its own, an embedded one is a single field, header included, and must
    // fill the entry exactly.
    field(at, end - at, end)
    const picture = encryptedHeader(output, at, end)
    if (picture.end !== end || picture.type < 0xf018 || picture.type > 0xf117) {
      throw new PptError('ENCRYPTION_PICTURE', 'Invalid embedded BLIP inside encrypted FBSE', at)
    }
  }

  let count = 0
  for (let offset = 0; offset < output.length; ) {
    if (++count > maxRecords) {
      throw new PptError('LIMIT_RECORDS', 'Encrypted picture count exceeds the record budget')
    }
    // Headers are encrypted too, so type and length are unknown until this is done. A rest of
    // fewer than 8 bytes throws.
    field(offset, 8, output.length)
    const record = encryptedHeader(output, offset)
    const { type, version, instance } = record
    if (pictureInstances.has(type)) decryptPicture(record)
    else if (type === FileStoreEntry && version === 2) decryptEntry(record)
    else {
      // Only the header has been decrypted here; its length still lets the loop step over the
      // payload.
      diagnostics.push({
        code: 'ENCRYPTED_PICTURE_UNSUPPORTED',
        severity: 'warning',
        message:
          'An encrypted picture uses an unknown field layout; its ciphertext payload is retained and is not treated as a decoded image',
        offset,
        details: { recordType: type, instance },
      })
    }
    offset = record.end
  }
  return output
}
