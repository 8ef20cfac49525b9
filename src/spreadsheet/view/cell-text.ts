import type { RichTextRun } from '../protocol'
import type { GridCellStyle } from './cell-look'
import { standInScale } from './narrow-fonts'

/** Left and right of a text, in pixels. */
export const cellPadding = 2

/** What a step of indentation takes: three digits of the usual font, less their side bearings. */
const indentStep = 9

interface CellTextStyle extends GridCellStyle {
  zoom: number
  /** How many characters show when there is no room for all. */
  shown?: number
}

/** The part of their size in which raised and lowered letters show. */
const raisedScale = 0.66

const createRun = (page: Document, run: RichTextRun, { font = '', zoom }: CellTextStyle) => {
  const element = page.createElement('span')
  element.dataset.paxelRichTextRun = 'true'
  element.textContent = run.text
  const { style } = element
  const family = /[,"]/.test(run.fontFamily ?? '') ? run.fontFamily : JSON.stringify(run.fontFamily)
  if (family) style.fontFamily = family
  const scale = run.verticalAlign ? raisedScale : 1
  if (run.verticalAlign) style.fontSize = `${scale}em`
  if (run.fontSize) {
    const size = run.fontSize * zoom * scale
    style.fontSize = `${size * standInScale(page, family ? `${size}px ${family}` : font)}px`
  }
  if (run.color) style.color = run.color
  if (run.bold) style.fontWeight = 'bold'
  if (run.italic) style.fontStyle = 'italic'
  const lines = [run.underline && 'underline', run.strike && 'line-through'].filter(Boolean).join(' ')
  if (lines) style.textDecoration = lines
  if (run.verticalAlign) style.verticalAlign = run.verticalAlign
  return element
}

/** Where upright lines begin that are read downwards; those that are read upwards begin at the other end. */
const lineStarts = { top: 'start', middle: 'center', bottom: 'end' }
const upwardLineStarts = { top: 'end', middle: 'center', bottom: 'start' }

/** Turns a text; upright lines of text are left to the web view, which then knows how high they are. */
const turnText = (
  { style }: HTMLElement,
  rotation: number,
  verticalAlign: CellTextStyle['verticalAlign'] = 'bottom',
) => {
  if (rotation === 90 || rotation === 180 || rotation === 255) {
    style.writingMode = 'vertical-rl'
    style.lineHeight = '1'
    style.margin = `${cellPadding}px 0`
    // What has no room is cut off rather than written over the neighbours.
    style.maxWidth = '100%'
    style.maxHeight = `calc(100% - ${2 * cellPadding}px)`
    style.overflow = 'hidden'
    style.textAlign = (rotation === 90 ? upwardLineStarts : lineStarts)[verticalAlign]
    if (rotation === 255) style.textOrientation = 'upright'
    if (rotation === 90) style.transform = 'rotate(180deg)'
  } else style.transform = `rotate(${rotation > 90 ? rotation - 90 : -rotation}deg)`
}

/** Clipping cells costs the web view much, so a text that is too long is cut here; all of it stays in the page. */
const setText = (element: HTMLElement, text: string, { shown = text.length, lead = 0 }: CellTextStyle) => {
  if (shown >= text.length) {
    const start = text.slice(0, lead)
    element.textContent = start.trim() ? text.slice(lead) : text
    if (start.trim()) {
      const leading = element.ownerDocument.createElement('span')
      leading.className = 'lead'
      leading.textContent = start
      element.prepend(leading)
    }
    return
  }
  const rest = element.ownerDocument.createElement('span')
  rest.hidden = true
  rest.textContent = text.slice(shown)
  element.append(text.slice(0, shown), rest)
  element.classList.add('cut')
  element.title = text
}

/**
 * Puts a cell's text into the element that lies over it. What most cells have in common stands in the style sheet, so
 * that little is set for each. Texts come from the file and are never set as markup.
 */
export const fillCellText = (element: HTMLElement, text: string, look: CellTextStyle) => {
  const { style } = element
  const isMultiline = look.wrapText || /[\r\n]/.test(text)
  const isPlain =
    !isMultiline && !look.richText && !look.shrinkToFit && !look.textRotation && look.verticalAlign === 'middle'
  element.className = `excel-cell ${isPlain ? 'one-line' : `boxed ${look.verticalAlign}`} ${look.horizontalAlign}`
  if (look.font) style.font = look.font
  if (look.color) style.color = look.color
  if (look.textDecoration) style.textDecoration = look.textDecoration
  if (look.indent) {
    const space = `${cellPadding + look.indent * indentStep * look.zoom}px`
    if (look.horizontalAlign === 'right') style.paddingRight = space
    else style.paddingLeft = space
  }
  if (isPlain) {
    setText(element, text, look)
    return
  }
  const page = element.ownerDocument
  const content = page.createElement('span')
  if (isMultiline) content.className = 'wrapped'
  if (look.lead) content.style.width = '100%'
  if (look.shrinkToFit) {
    content.style.transform = 'scale(0.92)'
    content.style.transformOrigin = `${look.horizontalAlign} center`
  }
  if (look.textRotation) turnText(content, look.textRotation, look.verticalAlign)
  if (look.richText) {
    content.dataset.paxelRichText = 'true'
    content.append(...look.richText.map(run => createRun(page, run, look)))
    // There are few of these, so they may be clipped.
    if (look.shown !== undefined) style.overflow = 'hidden'
  } else setText(content, text, look)
  element.appendChild(content)
}
