// The style sheet of a document: named formats that build on each other.

import type { Numbering } from './numbering'
import { layerParagraph, type ParagraphFormat, readParagraphFormat } from './paragraph-format'
import { layer, type RunFormat, readRunFormat } from './run-format'
import { layerTable, readTableFormat, type TableFormat } from './table-format'
import type { Theme } from './theme'
import { childOf, childValue, elementsOf, isOn, type XmlElement } from './xml'

/** What a style says of everything that it touches, with the styles below it included. */
export interface Style {
  run: RunFormat
  paragraph: ParagraphFormat
  table: TableFormat
  /** Formats for parts of a table, such as "firstRow". */
  parts: Map<string, Omit<Style, 'parts'>>
}

export interface Styles {
  /** What holds where no style says otherwise. */
  defaults: Style
  /** A style by its id; the default one of that kind without an id, or when the id is unknown. */
  find(kind: 'paragraph' | 'character' | 'table', id: string | undefined): Style
}

const empty: Style = { run: {}, paragraph: {}, table: {}, parts: new Map() }

const layerStyles = (below: Style, above: Style): Style => {
  const parts = new Map(below.parts)
  for (const [name, part] of above.parts) {
    const under = parts.get(name)
    parts.set(name, under ? layerFormats(under, part) : part)
  }
  return { ...layerFormats(below, above), parts }
}

const layerFormats = (below: Omit<Style, 'parts'>, above: Omit<Style, 'parts'>) => ({
  run: layer(below.run, above.run),
  paragraph: layerParagraph(below.paragraph, above.paragraph),
  table: layerTable(below.table, above.table),
})

const readFormats = (holder: XmlElement | undefined, theme: Theme) => ({
  run: readRunFormat(childOf(holder, 'w:rPr'), theme),
  paragraph: readParagraphFormat(childOf(holder, 'w:pPr'), theme),
  table: readTableFormat(holder, theme),
})

const readParts = (style: XmlElement, theme: Theme) =>
  new Map(elementsOf(style, 'w:tblStylePr').map(part => [part.attributes['w:type'] ?? '', readFormats(part, theme)]))

export const readStyles = (root: XmlElement | undefined, theme: Theme, numbering: Numbering): Styles => {
  const rows = new Map(elementsOf(root, 'w:style').map(row => [row.attributes['w:styleId'] ?? '', row]))
  const standard = new Map<string, string>()
  for (const [id, { attributes }] of rows) {
    const isDefault = attributes['w:default'] !== undefined && isOn(attributes['w:default'])
    if (isDefault) standard.set(attributes['w:type'] ?? '', id)
  }
  const resolved = new Map<string, Style>()

  const resolve = (id: string, depth = 0): Style => {
    const known = resolved.get(id)
    const row = rows.get(id)
    if (known || !row || depth > 40) return known ?? empty
    const own: Style = { ...readFormats(row, theme), parts: readParts(row, theme) }
    const base = childValue(row, 'w:basedOn')
    let below = base === undefined || base === id ? empty : resolve(base, depth + 1)
    // The list's indents stand below those that the style itself names.
    if (own.paragraph.numbering) {
      const level = numbering.levelOf(own.paragraph.numbering, id)
      if (level) own.paragraph.numbering = { ...own.paragraph.numbering, level: level.index }
      below = { ...below, paragraph: layerParagraph(below.paragraph, level?.paragraph) }
    }
    const style = layerStyles(below, own)
    resolved.set(id, style)
    return style
  }

  const defaultsOf = childOf(root, 'w:docDefaults')
  return {
    defaults: {
      ...empty,
      run: readRunFormat(childOf(defaultsOf, 'w:rPrDefault', 'w:rPr'), theme),
      paragraph: readParagraphFormat(childOf(defaultsOf, 'w:pPrDefault', 'w:pPr'), theme),
    },
    find(kind, id) {
      const isKnown = id !== undefined && rows.get(id)?.attributes['w:type'] === kind
      const name = isKnown ? id : standard.get(kind)
      return name === undefined ? empty : resolve(name)
    },
  }
}
