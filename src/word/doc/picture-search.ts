// Finds a picture in bytes whose structure says nothing.

import { BinaryReader } from '../../codecs/binary/binary'

interface Signature {
  mime: string
  bytes: number[]
  /** Where the picture ends that begins at a position; undefined when it is none after all. */
  end?(reader: BinaryReader, start: number): number | undefined
}

const sizeAt = (reader: BinaryReader, start: number, offset: number) => {
  const end = start + reader.u32(start + offset)
  return end > start && end <= reader.length ? end : undefined
}

/** The end of the last part of a PNG, which has nothing but its name and a checksum. */
const endOfPng = ({ bytes, length }: BinaryReader, start: number) => {
  for (let at = bytes.indexOf(0x49, start + 8); at >= 0; at = bytes.indexOf(0x49, at + 1)) {
    if (bytes[at + 1] === 0x45 && bytes[at + 2] === 0x4e && bytes[at + 3] === 0x44) return Math.min(length, at + 8)
  }
  return length
}

const signatures: Signature[] = [
  { mime: 'image/png', bytes: [0x89, 0x50, 0x4e, 0x47], end: endOfPng },
  { mime: 'image/jpeg', bytes: [0xff, 0xd8, 0xff] },
  { mime: 'image/gif', bytes: [0x47, 0x49, 0x46, 0x38] },
  { mime: 'image/bmp', bytes: [0x42, 0x4d], end: (reader, start) => sizeAt(reader, start, 2) ?? reader.length },
  { mime: 'image/tiff', bytes: [0x49, 0x49, 0x2a, 0] },
  { mime: 'image/tiff', bytes: [0x4d, 0x4d, 0, 0x2a] },
  {
    mime: 'image/emf',
    bytes: [1, 0, 0, 0],
    end: (reader, start) => (reader.u32(start + 40) === 0x464d4520 ? sizeAt(reader, start, 48) : undefined),
  },
  { mime: 'image/wmf', bytes: [0xd7, 0xcd, 0xc6, 0x9a] },
]

const firstBytes = new Set(signatures.map(({ bytes }) => bytes[0]))

/** The first picture in the bytes. */
export const sniffPicture = (bytes: Uint8Array) => {
  const reader = new BinaryReader(bytes)
  for (let start = 0; start < bytes.length - 4; start++) {
    if (!firstBytes.has(bytes[start])) continue
    for (const signature of signatures) {
      if (!signature.bytes.every((byte, index) => bytes[start + index] === byte)) continue
      const end = signature.end ? signature.end(reader, start) : bytes.length
      if (end !== undefined) return { mimeType: signature.mime, bytes: bytes.subarray(start, end) }
    }
  }
  return undefined
}
