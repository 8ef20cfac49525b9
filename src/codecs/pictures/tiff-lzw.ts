// The LZW compression of TIFF 6.0: codes from the most significant bit on, their width growing one code early.

import { PptError } from '../binary/errors'

const MAX_OUTPUT = 256 * 1024 * 1024
const CLEAR = 256
const END = 257
const FIRST_FREE = 258
const TABLE_SIZE = 4096

const lzwError = (message: string) => new PptError('TIFF_LZW', message)

/** Exactly `expected` bytes of one strip or tile. */
export const decodeTiffLzw = (bytes: Uint8Array, expected: number) => {
  if (!Number.isSafeInteger(expected) || expected < 0 || expected > MAX_OUTPUT) {
    throw new PptError('LIMIT_ASSETS', 'LZW output exceeds the raster limit')
  }
  const output = new Uint8Array(expected)
  // Every string of the table stands somewhere in the output already: the one before it, and the byte after that.
  const starts = new Uint32Array(TABLE_SIZE)
  const lengths = new Uint16Array(TABLE_SIZE)
  let free = FIRST_FREE
  let width = 9
  let written = 0
  let previousStart = 0
  let previousLength = 0

  let input = 0
  let buffered = 0
  let bits = 0
  let isFirst = true
  for (;;) {
    while (bits < width && input < bytes.length) {
      buffered = ((buffered & 0xffff) << 8) | bytes[input++]
      bits += 8
    }
    if (bits < width) throw lzwError(isFirst ? 'Truncated LZW code' : 'LZW end marker or decoded size is invalid')
    bits -= width
    const code = (buffered >> bits) & ((1 << width) - 1)
    if (isFirst && code !== CLEAR) throw lzwError('LZW strip must start with a clear code')
    isFirst = false

    if (code === END) break
    if (code === CLEAR) {
      free = FIRST_FREE
      width = 9
      previousLength = 0
      continue
    }
    if (code > free || (code === free && !previousLength)) throw lzwError('Invalid LZW code')
    if (previousLength && free < TABLE_SIZE) {
      starts[free] = previousStart
      lengths[free] = previousLength + 1
      free++
      if (width < 12 && free === (1 << width) - 1) width++
    }

    const length = code < CLEAR ? 1 : lengths[code]
    if (written + length > expected) throw lzwError('LZW expands beyond the declared strip')
    previousStart = written
    previousLength = length
    if (code < CLEAR) output[written++] = code
    else for (let from = starts[code]; written < previousStart + length; from++) output[written++] = output[from]
  }
  if (written !== expected) throw lzwError('LZW end marker or decoded size is invalid')
  return output
}
