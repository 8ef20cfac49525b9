// A sheet as a page of its own: a table with the looks, links, pictures and charts of the sheet.
import { escapeHtml } from '../../codecs/text/escape'
import { type CellRange, columnLetters } from '../worker/cell-address'
import { type CellStyle, mergeStyle } from '../worker/cell-style'
import { cellDisplayText } from '../worker/cell-text'
import { columnWidthPx, sheetDefaults } from '../worker/column-widths'
import { createRichTextReader } from '../worker/rich-text'
import type { AnchoredChart, CellRecord, Sheet, SheetRow } from '../worker/sheet'
import { createTableStyler } from '../worker/tables'
import { createOffsets, createPlacer } from '../worker/worksheet-page'
import { cellToCss } from './cell-css'
import type { DrawingChart, SheetChartModel } from './chart-model'
import { chartToSvg } from './chart-svg'
import { type ColumnFitOptions, createCellMeasurer, fitColumns, type TextMeasuring } from './column-fit'
import { filterRichText, richTextToHtml } from './rich-text-html'

export interface SheetHtmlOptions extends TextMeasuring {
  /** What stands before and after the table. */
  header?: string
  footer?: string
  /** The table's id, which also begins those of its cells. */
  id?: string
  /** Cells can be edited; they have neither links nor data then. */
  editable?: boolean
  cellStyles?: boolean
  /** Columns and rows keep their sizes in pixels. */
  browserPixels?: boolean
  /** Columns fit their content, perhaps within limits. */
  autoFit?: boolean | ColumnFitOptions
  /** Text that is too long is cut instead of lying over its neighbours. */
  overflow?: 'clip' | 'hidden'
  drawings?: boolean
  charts?: boolean
}

/** A sheet, perhaps with charts that the viewer doesn't show. */
export type HtmlSheet = Omit<Sheet, 'charts'> & { charts: readonly (AnchoredChart | DrawingChart)[] }

/** What some readers add to a cell: markup of their own making, and a link. */
type HtmlCell = CellRecord & { h?: string; l?: { Target?: string } }

const pageHead = '<html><head><meta charset="utf-8"/><title>Sheet</title></head><body>'
const defaultRowHeight = 20

/** An element, closed at once when it can't have content; attributes that are undefined are left out. */
const tag = (name: string, attributes: Record<string, string | number | undefined>, content?: string) => {
  const written = Object.entries(attributes).map(([key, value]) =>
    value === undefined ? '' : ` ${key}="${escapeHtml(value)}"`,
  )
  return `<${name}${written.join('')}${content === undefined ? '/>' : `>${content}</${name}>`}`
}

const joinCss = (...declarations: (string | false | undefined)[]) =>
  declarations.filter(part => part).join(';') || undefined

/** A link that can't do more than open a page, a mail or a call. */
const safeLink = (target = '') => {
  const link = target.trim()
  if (!link || link.startsWith('//')) return undefined
  const scheme = /^[^:]*(?=:)/.exec(link)?.[0].replace(/[\x00-\x20\x7f]/g, '')
  return scheme === undefined || /^(?:https?|mailto|tel)$/i.test(scheme) ? link : undefined
}

const pictureData = /^data:image\/[a-z\d.+-]+;base64,[a-z\d+/=\r\n]*$/i

const readRichText = createRichTextReader([])

const contentOf = (cell: HtmlCell | undefined) => {
  const runs = cell?.richText ?? (cell && readRichText(cell))
  const html =
    cell?.h ??
    (runs &&
      richTextToHtml(
        runs.map(({ text, fontSize = 0, bold, italic, strike, underline, verticalAlign }) => ({
          v: text,
          s: { sz: (fontSize * 72) / 96, b: bold, i: italic, strike, u: underline, valign: verticalAlign },
        })),
      ))
  return html === undefined ? escapeHtml(cellDisplayText(cell)) : filterRichText(html)
}

const dataOf = ({ t, v, z, f }: CellRecord) => ({
  'data-t': t,
  'data-v': v instanceof Date ? v.toISOString() : v === undefined ? undefined : String(v),
  'data-z': z,
  'data-f': f,
})

/** Numbers that are none show as the errors that they stand for. */
const withoutInfinity = (cell: HtmlCell | undefined): HtmlCell | undefined => {
  if (cell?.t !== 'n' || cell.v === undefined || Number.isFinite(cell.v)) return cell
  const error = Number.isNaN(cell.v) ? '#NUM!' : '#DIV/0!'
  return { ...cell, t: 'e', v: error, w: error }
}

/** Writes the cells of rows. `widths` are the columns' pixels, where they are known. */
const createRowWriter = (
  sheet: HtmlSheet,
  range: CellRange,
  widths: number[] | undefined,
  options: SheetHtmlOptions,
) => {
  const { id, editable, cellStyles, browserPixels, autoFit, overflow } = options
  const styleInTable = createTableStyler(sheet.tables)
  const measure = createCellMeasurer(options)
  const isFixed = browserPixels || autoFit

  const styleOf = (row: number, column: number, record: SheetRow | undefined) => {
    const layers = [sheet.columns[column]?.s, record?.style, record?.cells[column]?.s]
    const style = layers.reduce<CellStyle>((below, layer) => mergeStyle(below, layer), {})
    return styleInTable(row, column, style)
  }
  /** The size in which a text fits into its columns, at the least a quarter of its own. */
  const shrink = (text: string, style: CellStyle, column: number, colspan: number) => {
    const available = widths?.slice(column, column + colspan).reduce((sum, width) => sum + width, 0) ?? 0
    const needed = measure(text, style)
    if (!available || needed <= available) return undefined
    return `font-size:${Math.max(1, (style.font?.sz || 11) * Math.max(0.25, available / needed))}pt`
  }
  const overflowCss = (text: string, style: CellStyle, column: number, colspan: number) => {
    const { wrapText, shrinkToFit } = style.alignment ?? {}
    const isCut = shrinkToFit || overflow
    return joinCss(
      isFixed && 'box-sizing:border-box;padding:0 2px;min-width:0',
      wrapText
        ? 'white-space:pre-wrap;overflow-wrap:normal;word-break:normal'
        : `white-space:pre;${isCut ? 'overflow:hidden;text-overflow:clip' : 'overflow:visible'}`,
      shrinkToFit && !wrapText && shrink(text, style, column, colspan),
    )
  }

  return (row: number, record: SheetRow | undefined) => {
    const merges = sheet.merges.filter(({ s, e }) => s.r <= row && e.r >= row)
    const cells: string[] = []
    for (let column = range.s.c; column <= range.e.c; column++) {
      const merge = merges.find(({ s, e }) => s.c <= column && e.c >= column)
      if (merge && (merge.s.r !== row || merge.s.c !== column)) continue
      const [rowspan, colspan] = merge ? [merge.e.r - row + 1, merge.e.c - column + 1] : [1, 1]
      const cell = withoutInfinity(record?.cells[column])
      const style = styleOf(row, column, record) ?? {}
      const link = editable ? undefined : safeLink(cell?.l?.Target)
      const content = contentOf(cell)
      const attributes = {
        rowspan: rowspan > 1 ? rowspan : undefined,
        colspan: colspan > 1 ? colspan : undefined,
        ...(!editable && dataOf(cell ?? { t: 'z' })),
        id: `${id ?? 'tabex'}-${columnLetters(column)}${row + 1}`,
        style: joinCss(
          cellStyles && cellToCss(style),
          cell && overflowCss(cellDisplayText(cell), style, column, colspan),
        ),
      }
      const inside = editable ? tag('span', { contenteditable: 'true' }, content) : content
      cells.push(tag('td', attributes, link ? tag('a', { href: link }, inside) : inside))
    }
    const height = sheet.rows.heightOf(row)
    const size = browserPixels && `height:${height ?? defaultRowHeight}px`
    return tag('tr', { style: joinCss(height === 0 && 'display:none', size) }, cells.join(''))
  }
}

/** A chart of the viewer keeps its numbers elsewhere. */
const modelOf = (chart: AnchoredChart | DrawingChart): SheetChartModel => {
  if (!('series' in chart)) return chart.model ?? { series: [] }
  const series = chart.series.map(({ name, values, categories }) => ({
    name,
    data: values,
    cat: { values: categories },
  }))
  return { type: chart.type, series }
}

/** Pictures and charts over the table; empty without any. */
const drawLayer = (sheet: HtmlSheet, range: CellRange, widths: number[], options: SheetHtmlOptions) => {
  const rowOffset = createOffsets(sheet.rows.heights(), defaultRowHeight, range.e.r + 1)
  const place = createPlacer(createOffsets(widths, sheetDefaults(sheet.layout).colWidth, widths.length), rowOffset)
  const boxOf = (anchor: AnchoredChart['anchor']) => {
    const { left, top, width, height } = place(anchor)
    const sides = Object.entries({ left, top, width, height }).map(([side, size]) => `${side}:${Math.round(size)}px`)
    return { width, height, style: `position:absolute;${sides.join(';')}` }
  }
  const pictures = options.drawings ? sheet.pictures.filter(({ src }) => pictureData.test(src)) : []
  const objects = [
    ...pictures.map(({ src, anchor }) => tag('img', { class: 'tabex-drawing-image', src, style: boxOf(anchor).style })),
    ...(options.charts ? sheet.charts : []).map(chart => {
      const { width, height, style } = boxOf(chart.anchor)
      const model = modelOf(chart)
      return tag('div', { class: 'tabex-chart', style }, chartToSvg(model, model.title || chart.title, width, height))
    }),
  ]
  const style = 'position:absolute;left:0;top:0;pointer-events:none'
  return objects.length ? tag('div', { class: 'tabex-drawing-layer', style }, objects.join('')) : ''
}

const windowSize = 500

/** Writes a sheet as an HTML page, or as what `header` and `footer` make of it. */
export const sheet_to_html = (sheet: HtmlSheet, given: SheetHtmlOptions = {}) => {
  const options = { ...given, browserPixels: given.browserPixels ?? Boolean(given.autoFit) }
  const { measureText, canvas, autoFit } = options
  const { rows, layout } = sheet
  const whole = { s: { r: 0, c: 0 }, e: { r: rows.rowCount - 1, c: rows.columnCount - 1 } }
  const range = sheet.range ?? whole
  const isFixed = options.browserPixels || autoFit
  const fitting = { range, measureText, canvas, ...(typeof autoFit === 'object' && autoFit) }
  const columns = Object.assign([...sheet.columns], autoFit && fitColumns(sheet, fitting))
  const widths = Array.from(
    { length: range.e.c + 1 },
    (_, column) => columnWidthPx(columns[column], layout?.maximumDigitWidth) ?? sheetDefaults(layout).colWidth,
  )
  const columnTags = widths.slice(range.s.c).map((width, index) => {
    const isHidden = columns[range.s.c + index]?.hidden
    return tag('col', { style: joinCss(`width:${width}px`, isHidden && 'display:none') })
  })

  const writeRow = createRowWriter(sheet, range, isFixed ? widths : undefined, options)
  const written: string[] = []
  for (let start = range.s.r; start <= range.e.r; start += windowSize) {
    const end = Math.min(start + windowSize, range.e.r + 1)
    const found = rows.read(start, end)
    for (let row = start; row < end; row++) written.push(writeRow(row, found.get(row)))
  }
  const tableStyle = isFixed ? 'border-collapse:collapse;table-layout:fixed' : undefined
  const colgroup = isFixed ? tag('colgroup', {}, columnTags.join('')) : ''
  const table = tag('table', { id: options.id, style: tableStyle }, `${colgroup}${written.join('')}`)

  const hasLayer = (options.charts && sheet.charts.length) || (options.drawings && sheet.pictures.length)
  const box = { class: 'tabex-sheet', style: 'position:relative;display:inline-block' }
  const content = hasLayer ? tag('div', box, table + drawLayer(sheet, range, widths, options)) : table
  return `${options.header ?? pageHead}${content}${options.footer ?? '</body></html>'}`
}
