import { decodeEntities } from '../../codecs/text/xml'
import { maxTextLength } from './sheet'

/** A text of the workbook, with the markup of its runs when they differ in their looks. */
interface SharedText {
  text: string
  richText?: string
}

// Phonetic hints stand beside the text, not in it.
const phonetic = /<(?:\w+:)?rPh\b[\s\S]*?<\/(?:\w+:)?rPh>/g
const textElements = /<(?:\w+:)?t(?:\s[^>]*)?>([^<]*)</g
const runElement = /<(?:\w+:)?r[\s>]/

/** Texts hold characters that XML can't, such as _x000D_. */
export const unescapeCharacters = (text: string) =>
  text.includes('_x')
    ? text.replace(/_x([\da-f]{4})_/gi, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)))
    : text

/** The text of a shared or inline string, given the inside of its element. */
export const readStringItem = (xml: string): SharedText => {
  const item = xml.includes('rPh') ? xml.replace(phonetic, '') : xml
  let text = ''
  for (const [, part] of item.matchAll(textElements)) text += part
  text = unescapeCharacters(decodeEntities(text))
  // A small file can show one endless text in thousands of cells.
  if (text.length > maxTextLength) return { text: text.slice(0, maxTextLength) }
  return { text, ...(runElement.test(item) && { richText: item }) }
}

/** Gives the strings of the workbook by number. Only their places are found at once: a sheet may need few of them. */
export const createSharedStrings = (xml = '') => {
  const places: number[] = []
  for (const { index } of xml.matchAll(/<(?:\w+:)?si[\s/>]/g)) places.push(index!)
  const known = new Map<number, SharedText>()
  return {
    get(index: number): SharedText {
      const found = known.get(index) ?? readStringItem(xml.slice(places[index] ?? xml.length, places[index + 1]))
      known.set(index, found)
      return found
    },
  }
}

export type SharedStrings = ReturnType<typeof createSharedStrings>
