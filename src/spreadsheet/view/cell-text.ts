import type { RichTextRun } from '../protocol'
import type { GridCellStyle } from './cell-look'

export interface CellTextStyle extends GridCellStyle {
  zoom: number
  /** Left and right of the text, in pixels. */
  padding: number
}

const flexPlace = {
  left: 'flex-start',
  top: 'flex-start',
  center: 'center',
  middle: 'center',
  right: 'flex-end',
  bottom: 'flex-end',
}

const createRun = (page: Document, run: RichTextRun, zoom: number) => {
  const element = page.createElement('span')
  element.dataset.paxelRichTextRun = 'true'
  element.textContent = run.text
  const { style } = element
  if (run.fontFamily) style.fontFamily = /[,"]/.test(run.fontFamily) ? run.fontFamily : JSON.stringify(run.fontFamily)
  if (run.fontSize) style.fontSize = `${run.fontSize * zoom}px`
  if (run.color) style.color = run.color
  if (run.bold) style.fontWeight = 'bold'
  if (run.italic) style.fontStyle = 'italic'
  const lines = [run.underline && 'underline', run.strike && 'line-through'].filter(Boolean).join(' ')
  if (lines) style.textDecoration = lines
  if (run.verticalAlign) style.verticalAlign = run.verticalAlign
  return element
}

/** Puts a cell's text into the element that lies over it. Everything comes from the file, so nothing is set as markup. */
export const fillCellText = (element: HTMLElement, text: string, look: CellTextStyle) => {
  const page = element.ownerDocument
  const content = page.createElement('span')
  if (look.richText) {
    content.dataset.paxelRichText = 'true'
    content.append(...look.richText.map(run => createRun(page, run, look.zoom)))
  } else content.textContent = text

  const { style } = element
  style.display = 'flex'
  style.boxSizing = 'border-box'
  style.overflow = 'hidden'
  style.padding = `0 ${look.padding}px`
  style.justifyContent = flexPlace[look.horizontalAlign ?? 'left']
  style.alignItems = flexPlace[look.verticalAlign ?? 'middle']
  style.textAlign = look.horizontalAlign ?? 'left'
  style.font = look.font ?? ''
  style.lineHeight = '1.2'
  style.color = look.color ?? ''

  const isMultiline = look.wrapText || /[\r\n]/.test(text)
  content.style.cssText = isMultiline
    ? 'min-width:0;max-height:100%;white-space:pre-wrap;overflow-wrap:anywhere'
    : 'min-width:0;white-space:pre;overflow:hidden;text-overflow:ellipsis'
  if (look.textDecoration) content.style.textDecoration = look.textDecoration
  if (look.shrinkToFit) {
    content.style.transform = 'scale(0.92)'
    content.style.transformOrigin = `${look.horizontalAlign ?? 'left'} center`
  }
  element.replaceChildren(content)
}
