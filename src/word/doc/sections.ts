// Sections of a Word 97–2003 document (MS-DOC). Each begins on a new page, or on the one where the last ends.

import { BinaryReader } from '../../codecs/binary/binary'
import { readGrpprl } from './modifiers'
import { SpecialCharacters } from './piece-table'

const { cellMark, nonRequiredHyphen, pageBreak, paragraph } = SpecialCharacters

const SAME_PAGE = 0
const descriptionSize = 12
/** More than documents have. */
const mostSections = 10_000

const staysOnPage = (stream: BinaryReader, at: number) =>
  readGrpprl(stream.slice(at + 2, stream.u16(at))).some(
    ({ name, value }) => name === 'sectionStart' && value === SAME_PAGE,
  )

const paragraphEnds = new Set<string>([paragraph, cellMark, pageBreak])

/** What stands for the end of a section within a page. One without text before it takes no line, so it is nothing. */
const endAfter = (character: string) => (paragraphEnds.has(character) ? nonRequiredHyphen : paragraph)

/** The text without the page breaks that only end a section. Everything else keeps its position. */
export const joinSections = (text: string, bytes: Uint8Array, sectionTable: Uint8Array) => {
  const stream = new BinaryReader(bytes)
  const table = new BinaryReader(sectionTable)
  const count = Math.floor((table.length - 4) / (4 + descriptionSize))
  const parts: string[] = []
  let done = 0
  for (let index = 1; index < Math.min(count, mostSections); index++) {
    const end = table.u32(index * 4) - 1
    const description = (count + 1) * 4 + index * descriptionSize
    if (end < done || text[end] !== pageBreak) continue
    if (!staysOnPage(stream, table.u32(description + 2))) continue
    parts.push(text.slice(done, end), endAfter(text[end - 1]))
    done = end + 1
  }
  return parts.join('') + text.slice(done)
}
