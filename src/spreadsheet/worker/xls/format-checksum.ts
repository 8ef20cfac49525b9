// Newer programs store looks that older ones don't know beside the cell formats, together with a checksum of these. Where
// an older program has changed the formats since, what stands beside them no longer belongs to them.

const table = Int32Array.from({ length: 256 }, (_, first) => {
  let value = first << 24
  for (let bit = 0; bit < 8; bit++) value = value < 0 ? (value << 1) ^ 0xaf : value << 1
  return value & 0xffff
})

/** The checksum of formats that begin with those of a known checksum; 0 is that of none. */
export const addToChecksum = (checksum: number, format: Uint8Array) =>
  format.reduce((sum, byte) => ((sum << 8) ^ table[(sum >>> 24) ^ byte]) >>> 0, checksum)
