import type { RichTextRun } from '../protocol'
import { type ColorTables, INDEXED_PALETTE, readColor, resolveCellColor } from './colors'
import { unescapeCharacters } from './shared-strings'
import type { CellRecord } from './sheet'
import { childOf, elementsOf, numberAttribute, parseXml, readVal, textOf, type XmlElement } from './xml'

const maxLength = 1_000_000
const maxRuns = 10_000

/** Where the font of an old check box is missing, these have the character. */
const symbolFonts = '"Segoe UI Symbol", "Apple Symbols", "Noto Sans Symbols 2", sans-serif'

const isOn = (element: XmlElement | undefined) =>
  element !== undefined && !/^(?:0|false|off|none)$/i.test(readVal(element) ?? '')

const readRichTextRun = (run: XmlElement, colors: ColorTables): RichTextRun | undefined => {
  const text = unescapeCharacters(textOf(childOf(run, 't')))
  if (!text) return undefined
  const properties = childOf(run, 'rPr')
  const child = (name: string) => childOf(properties, name)
  const font = readVal(child('rFont'))
  const isBoxes = font?.trim().toLowerCase() === 'wingdings 2' && text.includes('£')
  const size = numberAttribute(child('sz'), 'val') ?? 0
  const color = resolveCellColor(readColor(child('color'), colors))
  const align = readVal(child('vertAlign'))
  return {
    text: isBoxes ? text.replace(/£/g, '☐') : text,
    ...(font && { fontFamily: isBoxes ? symbolFonts : font }),
    ...(size > 0 && { fontSize: (size * 96) / 72 }),
    ...(color && { color }),
    ...(isOn(child('b')) && { bold: true }),
    ...(isOn(child('i')) && { italic: true }),
    ...(isOn(child('u')) && { underline: true }),
    ...(isOn(child('strike')) && { strike: true }),
    ...((align === 'superscript' || align === 'subscript') && {
      verticalAlign: align === 'subscript' ? 'sub' : 'super',
    }),
  }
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
