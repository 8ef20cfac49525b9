// What pointers do in the mask designer: draw a cover, move a stamp, or change its size.

import { normalizePrintMaskRegion, type PrintMaskRegion, type PrintMaskStamp } from './mask'

const shortestDrag = 8
const smallestStamp = 4

const clamp = (value: number, least: number, most: number) => Math.max(least, Math.min(most, value))

/** Puts an element at a place in percent of what holds it. */
export const placeElement = (element: HTMLElement, { left, top, width, height }: PrintMaskRegion) => {
  Object.assign(element.style, { left: `${left}%`, top: `${top}%`, width: `${width}%`, height: `${height}%` })
  return element
}

const release = (element: Element, pointer: number) => {
  if (element.hasPointerCapture(pointer)) element.releasePointerCapture(pointer)
}

interface CoverDrawing {
  /** Covers the page; takes the pointer while it is armed. */
  canvas: HTMLElement
  pageIndex?: number
  color: string
  /** The drag is over. Without a region it was too short to be meant, or was broken off. */
  onEnd(region: PrintMaskRegion | undefined): void
}

/** Lets a drag over a canvas draw one cover. */
export const listenToCoverDrawing = ({ canvas, pageIndex, color, onEnd }: CoverDrawing) => {
  let drawing: { pointer: number; x: number; y: number; preview: HTMLElement } | undefined

  const pointAt = ({ clientX, clientY }: PointerEvent, box: DOMRect) => ({
    x: clamp(clientX - box.left, 0, box.width),
    y: clamp(clientY - box.top, 0, box.height),
  })
  /** The dragged area in percent of the canvas. */
  const spanTo = (event: PointerEvent) => {
    const box = canvas.getBoundingClientRect()
    const { x, y } = pointAt(event, box)
    const start = drawing!
    const [width, height] = [Math.abs(x - start.x), Math.abs(y - start.y)]
    return {
      isMeant: box.width > 0 && box.height > 0 && Math.min(width, height) >= shortestDrag,
      region: {
        left: (Math.min(x, start.x) / box.width) * 100,
        top: (Math.min(y, start.y) / box.height) * 100,
        width: (width / box.width) * 100,
        height: (height / box.height) * 100,
        ...(pageIndex !== undefined && { pageIndex }),
      },
    }
  }
  const end = (region?: PrintMaskRegion) => {
    const { pointer, preview } = drawing!
    drawing = undefined
    preview.remove()
    release(canvas, pointer)
    onEnd(region)
  }

  canvas.addEventListener('pointerdown', event => {
    // A cover may begin on another one, but not on its button.
    const isMeant = canvas.matches('.is-armed') && !(event.target as Element).closest('button')
    if (drawing || event.button !== 0 || !isMeant) return
    event.preventDefault()
    const preview = canvas.ownerDocument.createElement('div')
    preview.className = 'qv-print-mask-block'
    Object.assign(preview.style, { background: color, opacity: '0.72', width: '0', height: '0' })
    canvas.append(preview)
    canvas.setPointerCapture(event.pointerId)
    drawing = { pointer: event.pointerId, preview, ...pointAt(event, canvas.getBoundingClientRect()) }
  })
  canvas.addEventListener('pointermove', event => {
    if (event.pointerId === drawing?.pointer) placeElement(drawing.preview, spanTo(event).region)
  })
  canvas.addEventListener('pointerup', event => {
    if (event.pointerId !== drawing?.pointer) return
    const { isMeant, region } = spanTo(event)
    end(isMeant ? normalizePrintMaskRegion(region) : undefined)
  })
  canvas.addEventListener('pointercancel', event => {
    if (event.pointerId === drawing?.pointer) end()
  })
}

/** Lets a stamp be dragged over its canvas, or made larger and smaller by its handle. The record follows. */
export const listenToStampDragging = (element: HTMLElement, handle: HTMLElement, stamp: PrintMaskStamp) => {
  let drag: { pointer: number; x: number; y: number; resizes: boolean; from: PrintMaskRegion } | undefined

  element.addEventListener('pointerdown', event => {
    const target = event.target as Element
    if (event.button !== 0 || target.closest('button')) return
    event.preventDefault()
    event.stopPropagation()
    element.setPointerCapture(event.pointerId)
    const { pointerId: pointer, clientX: x, clientY: y } = event
    drag = { pointer, x, y, resizes: handle.contains(target), from: { ...stamp } }
  })
  element.addEventListener('pointermove', event => {
    if (event.pointerId !== drag?.pointer) return
    event.preventDefault()
    const { width, height } = element.parentElement!.getBoundingClientRect()
    if (!width || !height) return
    const { from, resizes } = drag
    const across = ((event.clientX - drag.x) / width) * 100
    const down = ((event.clientY - drag.y) / height) * 100
    if (resizes) {
      stamp.width = Math.max(smallestStamp, Math.min(100 - from.left, from.width + across))
      stamp.height = Math.max(smallestStamp, Math.min(100 - from.top, from.height + down))
    } else {
      stamp.left = clamp(from.left + across, 0, 100 - from.width)
      stamp.top = clamp(from.top + down, 0, 100 - from.height)
    }
    placeElement(element, stamp)
  })
  const end = (event: PointerEvent) => {
    if (event.pointerId !== drag?.pointer) return
    drag = undefined
    release(element, event.pointerId)
  }
  element.addEventListener('pointerup', end)
  element.addEventListener('pointercancel', end)
}
