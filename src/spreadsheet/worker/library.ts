// The door to the library that opens what is neither an OOXML package nor a workbook of 1997 to 2003. Every workbook needs
// its number formats, so number-formats.ts takes these by themselves.
import { read, set_cptable, utils, type WorkBook, type WorkSheet } from '@e965/xlsx'
import { findUnnamedCodePage } from './dbase'
import { prepareForLibrary } from './library-input'
import { shortDate } from './number-formats'

export { utils, type WorkBook, type WorkSheet }

const encodings: Record<number, string> = {
  866: 'ibm866',
  874: 'windows-874',
  932: 'shift_jis',
  936: 'gb18030',
  949: 'euc-kr',
  950: 'big5',
  1200: 'utf-16le',
  10000: 'macintosh',
  65001: 'utf-8',
}

// The upper halves of the two DOS code pages that no decoder of the web view knows.
const dosCharacters: Record<number, string> = {
  437: 'ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■ ',
  850: 'ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒáíóúñÑªº¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐└┴┬├─┼ãÃ╚╔╩╦╠═╬¤ðÐÊËÈıÍÎÏ┘┌█▄¦Ì▀ÓßÔÒõÕµþÞÚÛÙýÝ¯´­±‗¾¶§÷¸°¨·¹³²■ ',
}

const decoders = new Map<number, TextDecoder>()
const decoderOf = (codePage: number) => {
  const known = decoders.get(codePage)
  if (known) return known
  const label = encodings[codePage] ?? (codePage >= 1250 && codePage <= 1258 ? `windows-${codePage}` : 'windows-1252')
  const decoder = new TextDecoder(label)
  decoders.set(codePage, decoder)
  return decoder
}

const decode = (codePage: number, data: ArrayLike<number> | string) => {
  const bytes =
    typeof data === 'string' ? Uint8Array.from(data, character => character.charCodeAt(0)) : Uint8Array.from(data)
  const upper = dosCharacters[codePage]
  if (upper) return Array.from(bytes, byte => (byte < 128 ? String.fromCharCode(byte) : upper[byte - 128])).join('')
  return decoderOf(codePage).decode(bytes)
}

// The library brings no code pages in this form. It encodes only when it writes, which nobody here does.
set_cptable({ utils: { decode } })

/** How far behind its end a part may be read: older versions leave out the last fields of a record. */
const slack = 65_536

type ReadNext = (this: Uint8Array & { l: number }, size: number, kind?: string) => unknown

/**
 * The library reads on behind the end of a damaged part, where texts and lists seem to go on for billions of characters.
 * Here that throws. The library gives every part the same way to read, and another stands in its place meanwhile.
 */
const withinParts = <Result>(read: () => Result): Result => {
  let readNext: ReadNext
  let part: Uint8Array | undefined
  /** The length of all texts that were read of the part. */
  let letters = 0
  const readWithin: ReadNext = function (size, kind) {
    if (part !== this) letters = 0
    part = this
    const left = this.length - this.l
    const isText = kind !== undefined && kind.length > 1
    // A long text ends where its part does: previews of Excel 2007 wrote names whose length the library misreads.
    const length = isText && left > 0 && size > left + slack ? left : size
    if (isText) letters += length
    // Texts that are longer together than their part lie inside of each other: thousands may each be as long as it.
    if (length > left + slack || letters > this.length + slack) {
      throw new RangeError('A part of the workbook ends too early.')
    }
    return readNext.call(this, length, kind)
  }
  Object.defineProperty(Uint8Array.prototype, 'read_shift', {
    configurable: true,
    get: () => readWithin,
    set(given: ReadNext) {
      readNext = given
    },
  })
  try {
    return read()
  } finally {
    Reflect.deleteProperty(Uint8Array.prototype, 'read_shift')
  }
}

/** Reads a workbook that isn't an OOXML package. Throws what the library throws. */
export const readWithLibrary = (data: ArrayBuffer | string, type: 'array' | 'string'): WorkBook => {
  const codepage = data instanceof ArrayBuffer ? findUnnamedCodePage(data) : undefined
  const options = { type, dense: true, cellDates: true, cellStyles: true, dateNF: shortDate }
  const limited = prepareForLibrary(data)
  return withinParts(() => read(limited, codepage ? { ...options, codepage } : options))
}

export const decodeRange = (text: string) => utils.decode_range(text)
