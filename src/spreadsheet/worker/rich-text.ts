import type { RichTextRun } from '../protocol'
import { type ColorTables, INDEXED_PALETTE, resolveCellColor } from './colors'
import { unescapeCharacters } from './shared-strings'
import type { CellRecord } from './sheet'
import { type FontRecord, readFont } from './styles'
import { childOf, elementsOf, parseXml, textOf, type XmlElement } from './xml'

const maxLength = 1_000_000
const maxRuns = 10_000

/** Where the font of an old check box is missing, these have the character. */
const symbolFonts = '"Segoe UI Symbol", "Apple Symbols", "Noto Sans Symbols 2", sans-serif'

export const verticalAlignOf = (vertAlign: string | undefined): RichTextRun['verticalAlign'] =>
  vertAlign === 'superscript' ? 'super' : vertAlign === 'subscript' ? 'sub' : undefined

/** A part of a text as the view shows it in its font. */
const createRichTextRun = (text: string, font: FontRecord): RichTextRun => {
  const { name, sz = 0, vertAlign } = font
  const isBoxes = name?.trim().toLowerCase() === 'wingdings 2' && text.includes('£')
  const color = resolveCellColor(font.color)
  const verticalAlign = verticalAlignOf(vertAlign)
  return {
    text: isBoxes ? text.replace(/£/g, '☐') : text,
    ...(name && { fontFamily: isBoxes ? symbolFonts : name }),
    ...(sz > 0 && { fontSize: (sz * 96) / 72 }),
    ...(color && { color }),
    ...(font.bold && { bold: true }),
    ...(font.italic && { italic: true }),
    ...(font.underline && { underline: true }),
    ...(font.strike && { strike: true }),
    ...(verticalAlign && { verticalAlign }),
  }
}

/** Where a font begins in a text, as binary workbooks keep it. */
export interface TextRun {
  ich: number
  ifnt: number
}

/** Cuts a text where its font changes. What stands before the first run has the cell's own font. */
export const cutIntoRuns = (
  text: string,
  runs: readonly TextRun[],
  fontOf: (index: number) => FontRecord | undefined,
) => {
  const cut: RichTextRun[] = []
  let font: FontRecord = {}
  let from = 0
  for (const { ich, ifnt } of runs) {
    if (ich >= text.length) break
    if (ich > from) {
      cut.push(createRichTextRun(text.slice(from, ich), font))
      from = ich
    }
    font = fontOf(ifnt) ?? {}
  }
  cut.push(createRichTextRun(text.slice(from), font))
  return cut
}

const readRichTextRun = (run: XmlElement, colors: ColorTables): RichTextRun | undefined => {
  const text = unescapeCharacters(textOf(childOf(run, 't')))
  const properties = childOf(run, 'rPr')
  return text ? createRichTextRun(text, properties ? readFont(properties, colors) : {}) : undefined
}

/** Reads the runs of a text's markup; a text that can't be read this way has none and shows plainly. */
const readRichTextRuns = (xml: string, theme: readonly string[]): RichTextRun[] | undefined => {
  if (xml.length > maxLength) return undefined
  try {
    // The inside of an item may end with the end tags of what was around it.
    const start = xml.search(/<(?:\w+:)?r[\s>]/)
    const end = /^[\s\S]*<\/(?:\w+:)?r>/.exec(xml)?.[0].length ?? 0
    const runs = elementsOf(parseXml(`<si>${xml.slice(start, end)}</si>`), 'r')
    if (runs.length > maxRuns) return undefined
    const read = runs.flatMap(run => readRichTextRun(run, { theme, palette: INDEXED_PALETTE }) ?? [])
    return read.length ? read : undefined
  } catch {
    return undefined
  }
}

/** Answers the runs of cells. A text that many cells share is read once. */
export const createRichTextReader = (theme: readonly string[]) => {
  const known = new Map<string, RichTextRun[] | undefined>()
  return ({ r }: CellRecord) => {
    if (!r) return undefined
    if (!known.has(r)) known.set(r, readRichTextRuns(r, theme))
    return known.get(r)
  }
}
