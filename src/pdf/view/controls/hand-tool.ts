// Lets a mouse drag the pages like paper.

const interactive =
  'a, button, input, textarea, select, option, [contenteditable]:not([contenteditable="false"]), ' +
  '[role="button"], [role="link"], [role="textbox"]'
/** A shorter way is a click. */
const dragDistance = 3

interface Drag {
  pointerId: number
  startX: number
  startY: number
  scrollLeft: number
  scrollTop: number
  /** Drawn size to layout size, where transforms scale the page. */
  ratio: number
  moved: boolean
  restoreSelect(): void
}

/** Sets a style and answers how to put back what was there. */
const overrideStyle = ({ style }: HTMLElement, property: string, value: string) => {
  const before = style.getPropertyValue(property)
  const priority = style.getPropertyPriority(property)
  style.setProperty(property, value)
  return () => style.setProperty(property, before, priority)
}

/** Binds the tool to a scrolling element. Answers the release. */
export const bindPdfHandTool = (element: HTMLElement) => {
  const view = element.ownerDocument.defaultView
  if (!view) return () => {}
  const restoreCursor = overrideStyle(element, 'cursor', 'grab')
  let drag: Drag | undefined
  let swallowsClick = false
  let clickTimer = 0

  const canStart = (event: PointerEvent, ratio: number) => {
    const { target, pointerType, button, ctrlKey, metaKey, altKey, shiftKey } = event
    if (pointerType !== 'mouse' || button !== 0 || event.defaultPrevented) return false
    if (ctrlKey || metaKey || altKey || shiftKey) return false
    const control = (target as Element).closest?.(interactive)
    if (control && control !== element) return false
    const { scrollWidth, clientWidth, scrollHeight, clientHeight, clientLeft, clientTop } = element
    if (scrollWidth <= clientWidth && scrollHeight <= clientHeight) return false
    if (!Number.isFinite(ratio) || ratio <= 0) return false
    const box = element.getBoundingClientRect()
    const x = (event.clientX - box.left) / ratio - clientLeft
    const y = (event.clientY - box.top) / ratio - clientTop
    return x >= 0 && y >= 0 && x < clientWidth && y < clientHeight
  }
  const end = () => {
    if (!drag) return
    const { pointerId, moved, restoreSelect } = drag
    drag = undefined
    restoreSelect()
    element.style.setProperty('cursor', 'grab')
    view.removeEventListener('pointermove', move, true)
    view.removeEventListener('pointerup', endPointer, true)
    view.removeEventListener('pointercancel', endPointer, true)
    view.removeEventListener('blur', end)
    if (element.hasPointerCapture(pointerId)) element.releasePointerCapture(pointerId)
    swallowsClick = moved
    view.clearTimeout(clickTimer)
    clickTimer = view.setTimeout(() => {
      swallowsClick = false
    })
  }
  const endPointer = ({ pointerId }: PointerEvent) => {
    if (pointerId === drag?.pointerId) end()
  }
  const move = (event: PointerEvent) => {
    if (event.pointerId !== drag?.pointerId) return
    if (!(event.buttons & 1)) return end()
    const x = event.clientX - drag.startX
    const y = event.clientY - drag.startY
    drag.moved ||= Math.hypot(x, y) >= dragDistance
    element.scrollLeft = drag.scrollLeft - x / drag.ratio
    element.scrollTop = drag.scrollTop - y / drag.ratio
    event.preventDefault()
  }
  const start = (event: PointerEvent) => {
    const ratio = element.getBoundingClientRect().width / element.offsetWidth
    if (!canStart(event, ratio)) return
    end()
    const { pointerId, clientX, clientY } = event
    drag = {
      pointerId,
      startX: clientX,
      startY: clientY,
      scrollLeft: element.scrollLeft,
      scrollTop: element.scrollTop,
      ratio,
      moved: false,
      restoreSelect: overrideStyle(element, 'user-select', 'none'),
    }
    element.style.setProperty('cursor', 'grabbing')
    try {
      element.setPointerCapture(pointerId)
    } catch {
      // The pointer may be gone already; the window's events end the drag as well.
    }
    view.addEventListener('pointermove', move, { capture: true, passive: false })
    view.addEventListener('pointerup', endPointer, true)
    view.addEventListener('pointercancel', endPointer, true)
    view.addEventListener('blur', end)
    event.preventDefault()
  }
  const click = (event: MouseEvent) => {
    if (!swallowsClick || event.detail === 0) return
    event.preventDefault()
    event.stopPropagation()
  }
  const dragStart = (event: Event) => {
    if (drag) event.preventDefault()
  }

  element.addEventListener('pointerdown', start)
  element.addEventListener('lostpointercapture', endPointer)
  element.addEventListener('click', click, true)
  element.addEventListener('dragstart', dragStart)
  return () => {
    end()
    view.clearTimeout(clickTimer)
    restoreCursor()
    element.removeEventListener('pointerdown', start)
    element.removeEventListener('lostpointercapture', endPointer)
    element.removeEventListener('click', click, true)
    element.removeEventListener('dragstart', dragStart)
  }
}
