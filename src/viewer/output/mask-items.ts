// Covers and stamps as the mask designer shows them, each with its button to remove it.

import type { Translator } from '../../locales'
import type { PrintMaskRegion, PrintMaskStamp } from './mask'
import { listenToStampDragging, placeElement } from './mask-drawing'

export const createMaskButton = (page: Document, text: string, label: string, action: () => void) => {
  const button = page.createElement('button')
  // The type keeps a button from submitting a form around the viewer, since submit is the default.
  Object.assign(button, { type: 'button', textContent: text, title: label })
  button.setAttribute('aria-label', label)
  button.addEventListener('click', event => {
    // The click stays with the button and doesn't bubble on to handlers of the page beneath it.
    event.stopPropagation()
    action()
  })
  return button
}

/**
 * It has to be a real button: drawing and dragging both ignore a press inside one, which leaves
 * the click to remove the item.
 */
const createRemoveButton = (page: Document, label: string, remove: () => void) => {
  const button = createMaskButton(page, '−', label, remove)
  button.className = 'qv-print-mask-block-remove'
  return button
}

export const createMaskBlock = (
  page: Document,
  t: Translator,
  region: PrintMaskRegion,
  color: string,
  remove: () => void,
) => {
  const block = page.createElement('div')
  block.className = 'qv-print-mask-block'
  block.style.background = color
  block.append(createRemoveButton(page, t('toolbar.printMaskClear'), remove))
  return placeElement(block, region)
}

/** The stamp's record follows what the reader does to it. */
export const createMaskStamp = (page: Document, t: Translator, stamp: PrintMaskStamp, remove: () => void) => {
  const element = page.createElement('div')
  element.className = 'qv-print-stamp'
  Object.assign(element.style, { opacity: String(stamp.opacity), transform: `rotate(${stamp.rotate}deg)` })
  const picture = page.createElement('img')
  // With draggable off, the browser's own image dragging doesn't cut in on the pointer drag.
  Object.assign(picture, { src: stamp.src, alt: stamp.alt ?? '', draggable: false })
  // A span with the role of a button, because listenToStampDragging turns away presses inside
  // button elements and a real one could never start a resize.
  const handle = page.createElement('span')
  handle.className = 'qv-print-stamp-resize'
  handle.title = t('toolbar.printStampResize')
  handle.setAttribute('role', 'button')
  handle.setAttribute('aria-label', handle.title)
  element.append(picture, createRemoveButton(page, t('toolbar.printStampRemove'), remove), handle)
  // Gets the record itself, not a copy. Drags write their percentages into it, so a later redraw
  // finds the stamp where it was left.
  listenToStampDragging(element, handle, stamp)
  return placeElement(element, stamp)
}
