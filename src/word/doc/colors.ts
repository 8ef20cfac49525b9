// Colours of Word 97–2003 documents: numbers of an old palette, or values with their bytes in reverse.

/** By number; 0 means automatic. */
export const icoColors: readonly (string | undefined)[] = [
  undefined,
  '#000000',
  '#0000ff',
  '#00ffff',
  '#00ff00',
  '#ff00ff',
  '#ff0000',
  '#ffff00',
  '#ffffff',
  '#000080',
  '#008080',
  '#008000',
  '#800080',
  '#800000',
  '#808000',
  '#808080',
  '#c0c0c0',
]

const AUTOMATIC = 0xff

/** Undefined when the colour is left to the reader's program. */
export const colorRefToHex = (value: number | undefined) =>
  value === undefined || value >>> 24 === AUTOMATIC
    ? undefined
    : `#${[value, value >> 8, value >> 16].map(byte => (byte & 0xff).toString(16).padStart(2, '0')).join('')}`
