// Fonts that a document brings along. Their first bytes are scrambled with the key that names them.

import type { EmbeddedFont } from '../model'
import { largestPart, type Parts } from './parts'
import { childOf, elementsOf } from './xml'

const faces: [element: string, weight: string, style: string][] = [
  ['w:embedRegular', '400', 'normal'],
  ['w:embedBold', '700', 'normal'],
  ['w:embedItalic', '400', 'italic'],
  ['w:embedBoldItalic', '700', 'italic'],
]

/**
 * Two rounds of the 16-byte mask; bytes after these are stored as they are.
 */
const scrambledLength = 32

const unscramble = (bytes: Uint8Array, key: string) => {
  // The copy keeps the caller's bytes unchanged and has a buffer of exactly its own length, which
  // `readEmbeddedFonts` hands out whole.
  const font = bytes.slice()
  const digits = key.replace(/[^\da-f]/gi, '')
  // Without a full key the bytes are taken as not scrambled.
  if (digits.length !== 32) return font
  // Pairs of digits are read from the end: a key ending in A1 makes mask[0] 0xA1, and its first
  // two digits make mask[15].
  const mask = Array.from({ length: 16 }, (_, index) =>
    Number.parseInt(digits.slice(30 - index * 2, 32 - index * 2), 16),
  )
  for (let index = 0; index < Math.min(scrambledLength, font.length); index++) font[index] ^= mask[index % 16]
  return font
}

export const readEmbeddedFonts = (parts: Parts): EmbeddedFont[] => {
  const table = parts.related(parts.main, 'fontTable')
  return elementsOf(table?.xml, 'w:font').flatMap(font =>
    faces.flatMap(([name, weight, style]): EmbeddedFont[] => {
      const { 'r:id': id = '', 'w:fontKey': key = '' } = childOf(font, name)?.attributes ?? {}
      // The ids belong to the font table, not to the main part.
      const target = table && parts.relationships(table.name).get(id)?.target
      const bytes = target === undefined ? undefined : parts.bytes(target, largestPart)
      const family = font.attributes['w:name'] ?? ''
      return bytes && family ? [{ family, weight, style, data: unscramble(bytes, key).buffer as ArrayBuffer }] : []
    }),
  )
}
