// The styles of a Word 97–2003 document (MS-DOC).

import { BinaryReader, trimTrailingNulls } from '../../codecs/binary/binary'
import { mergeProperties, readGrpprl, type SinglePropertyModifier } from './modifiers'

/** Formatting by what it is about. */
interface PropertyLists {
  paraProps: SinglePropertyModifier[]
  charProps: SinglePropertyModifier[]
  tableProps: SinglePropertyModifier[]
}

export interface StyleDefinition extends PropertyLists {
  name: string
  /** 1 paragraph, 2 character, 3 table, 4 numbering. */
  stk: number
  istdBase: number
  istdNext: number
}

export interface StyleSheet {
  /** By style number. Numbers that the document doesn't use have a nameless style without formatting. */
  styles: StyleDefinition[]
  /** The numbers of the fonts for text that names none: Western, East Asian and other. */
  defaultFonts: number[]
  /** A style with all that it inherits. */
  resolveStyle(istd: number): PropertyLists
}

const NO_STYLE = 4095
const noProperties: PropertyLists = { paraProps: [], charProps: [], tableProps: [] }
const emptyStyle: StyleDefinition = { ...noProperties, name: '', stk: 1, istdBase: NO_STYLE, istdNext: 0 }
/** Styles build on one another; deeper than this only in files that mean harm. */
const deepest = 20

const even = (offset: number) => offset + (offset & 1)

/** The lists of formatting that styles of each kind hold, in their order. */
const listsByKind: Record<number, (keyof PropertyLists)[]> = {
  1: ['paraProps', 'charProps'],
  2: ['charProps'],
  3: ['tableProps', 'paraProps', 'charProps'],
}

const readStyleDefinition = (bytes: Uint8Array, baseSize: number): StyleDefinition => {
  const reader = new BinaryReader(bytes)
  const [base, next] = [reader.u16(2), reader.u16(4)]
  const stk = base & 15
  const nameAt = Math.max(10, Math.min(baseSize || 10, bytes.length))
  const nameSize = reader.u16(nameAt) * 2
  const lists = { ...noProperties }
  // Character styles have their list whatever their count says.
  const count = stk === 2 ? 1 : next & 15
  let at = nameAt + 2 + nameSize + 2
  for (const list of (listsByKind[stk] ?? []).slice(0, count)) {
    at = even(at)
    const end = at + 2 + reader.u16(at)
    // Before the formatting of paragraphs stands the style's own number.
    lists[list] = readGrpprl(bytes.subarray(list === 'paraProps' ? at + 4 : at + 2, end))
    at = end
  }
  const name = trimTrailingNulls(reader.utf16le(nameAt + 2, nameSize))
  return { ...lists, name, stk, istdBase: base >> 4, istdNext: next >> 4 }
}

/** Never throws: what is damaged of the sheet is left out. */
export const readStyleSheet = (bytes: Uint8Array): StyleSheet => {
  const sheet = new BinaryReader(bytes)
  const headerEnd = 2 + sheet.u16(0)
  const fontAt = (offset: number) => (offset + 2 <= headerEnd && sheet.ensure(offset, 2) ? sheet.i16(offset) : -1)
  const styles: StyleDefinition[] = []
  const count = sheet.u16(2)
  for (let at = headerEnd; styles.length < count && at + 2 <= sheet.length; ) {
    const end = at + 2 + sheet.u16(at)
    styles.push(end > at + 2 ? readStyleDefinition(bytes.subarray(at + 2, end), sheet.u16(4)) : emptyStyle)
    at = even(end)
  }

  const chainOf = (istd: number) => {
    const chain = new Set<StyleDefinition>()
    for (let style = styles[istd]; style && chain.size < deepest; style = styles[style.istdBase]) {
      // Some documents name a base of another kind, such as text for paragraphs. It has no effect.
      if (chain.has(style) || style.stk !== styles[istd].stk) break
      chain.add(style)
    }
    return [...chain].reverse()
  }
  const resolved = new Map<number, PropertyLists>()
  return {
    styles,
    defaultFonts: [14, 16, 18].map(fontAt),
    resolveStyle(istd) {
      let lists = resolved.get(istd)
      if (!lists) {
        const chain = chainOf(istd)
        const merge = (list: keyof PropertyLists) => mergeProperties(...chain.map(style => style[list]))
        lists = { paraProps: merge('paraProps'), charProps: merge('charProps'), tableProps: merge('tableProps') }
        resolved.set(istd, lists)
      }
      return lists
    },
  }
}
