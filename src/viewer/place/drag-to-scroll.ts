const controls =
  'a, button, input, textarea, select, option, [contenteditable]:not([contenteditable="false"]), ' +
  '[role="button"]:not(img), [role="link"], [role="textbox"]'

/** How far the pointer moves, in the host's own pixels, before a press becomes a drag. */
const threshold = 3

interface DragSettings {
  /** Scroll from the first pixel on; else a press may still become a click on what lies there. */
  startsAtPress?: boolean
  /** How long after a drag the click that ends it may still come. */
  clickTime: number
  /** Before a press is judged. */
  onPress?(): void
  onPan(isPanning: boolean): void
}

interface Drag {
  pointerId: number
  x: number
  y: number
  left: number
  top: number
  ratio: { x: number; y: number }
  isPanning: boolean
  moved: boolean
}

/** Sets an inline style; the answer brings back what was there. */
export const overrideStyle = ({ style }: HTMLElement, property: string, value: string) => {
  const before = style.getPropertyValue(property)
  const priority = style.getPropertyPriority(property)
  style.setProperty(property, value)
  return () => style.setProperty(property, before, priority)
}

export const canScroll = (host: Element) => host.scrollWidth > host.clientWidth || host.scrollHeight > host.clientHeight

/** How many screen pixels one pixel of the host takes, which differs from 1 where it is transformed. */
const measureRatio = (host: HTMLElement) => {
  const { width, height } = host.getBoundingClientRect()
  return { x: host.offsetWidth ? width / host.offsetWidth : 1, y: host.offsetHeight ? height / host.offsetHeight : 1 }
}

/**
 * Lets the mouse drag what is larger than its scroll area, as with a hand. Fingers and pens scroll by themselves. The
 * click that ends a drag is swallowed. Answers how to stop.
 */
export const dragToScroll = (host: HTMLElement, settings: DragSettings) => {
  const view = host.ownerDocument.defaultView!
  let drag: Drag | undefined
  let restoreSelect = () => {}
  let swallowsClick = false
  let clickTimer: ReturnType<typeof setTimeout> | undefined

  /** Whether a press may begin a drag, wherever on the host it is. */
  const isPlainPress = (event: PointerEvent) => {
    const { defaultPrevented, pointerType, button, isPrimary, ctrlKey, metaKey, altKey, shiftKey } = event
    if (defaultPrevented || pointerType !== 'mouse' || button !== 0 || !isPrimary) return false
    if (ctrlKey || metaKey || altKey || shiftKey) return false
    const path = event.composedPath()
    return !path.slice(0, path.indexOf(host)).some(node => (node as Partial<Element>).matches?.(controls))
  }
  /** Whether a press is neither on a scroll bar nor on a border. */
  const isInside = ({ clientX, clientY }: PointerEvent, ratio: Drag['ratio']) => {
    const box = host.getBoundingClientRect()
    const x = (clientX - box.left) / ratio.x - host.clientLeft
    const y = (clientY - box.top) / ratio.y - host.clientTop
    return x >= 0 && y >= 0 && x < host.clientWidth && y < host.clientHeight
  }

  const pan = (started: Drag) => {
    started.isPanning = true
    restoreSelect = overrideStyle(host, 'user-select', 'none')
    settings.onPan(true)
    try {
      host.setPointerCapture(started.pointerId)
    } catch {
      // The pointer may be gone already; the window hears it too.
    }
  }
  const onPress = (event: PointerEvent) => {
    if (!isPlainPress(event)) return
    end()
    swallowsClick = false
    settings.onPress?.()
    const ratio = measureRatio(host)
    if (!canScroll(host) || !(ratio.x > 0 && ratio.y > 0) || !isInside(event, ratio)) return
    const { pointerId, clientX: x, clientY: y } = event
    const { scrollLeft: left, scrollTop: top } = host
    drag = { pointerId, x, y, left, top, ratio, isPanning: false, moved: false }
    view.addEventListener('pointermove', onMove, { capture: true, passive: false })
    view.addEventListener('pointerup', onEnd, true)
    view.addEventListener('pointercancel', onEnd, true)
    view.addEventListener('blur', end)
    if (!settings.startsAtPress) return
    pan(drag)
    event.preventDefault()
  }
  const onMove = (event: PointerEvent) => {
    if (!drag || event.pointerId !== drag.pointerId) return
    if (!(event.buttons & 1)) return end()
    const x = (event.clientX - drag.x) / drag.ratio.x
    const y = (event.clientY - drag.y) / drag.ratio.y
    drag.moved ||= Math.hypot(x, y) >= threshold
    if (drag.moved && !drag.isPanning) pan(drag)
    if (!drag.isPanning) return
    host.scrollLeft = drag.left - x
    host.scrollTop = drag.top - y
    event.preventDefault()
  }
  const end = () => {
    if (!drag) return
    const { pointerId, isPanning, moved } = drag
    drag = undefined
    view.removeEventListener('pointermove', onMove, true)
    view.removeEventListener('pointerup', onEnd, true)
    view.removeEventListener('pointercancel', onEnd, true)
    view.removeEventListener('blur', end)
    if (host.hasPointerCapture(pointerId)) host.releasePointerCapture(pointerId)
    swallowsClick = moved
    clearTimeout(clickTimer)
    clickTimer = setTimeout(() => {
      swallowsClick = false
    }, settings.clickTime)
    if (!isPanning) return
    restoreSelect()
    settings.onPan(false)
  }
  const onEnd = ({ pointerId }: PointerEvent) => {
    if (pointerId === drag?.pointerId) end()
  }
  const onClick = (event: MouseEvent) => {
    // Clicks that keys make count none.
    if (!swallowsClick || !event.detail) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  const onDragStart = (event: Event) => {
    if (drag) event.preventDefault()
  }

  host.addEventListener('pointerdown', onPress)
  host.addEventListener('lostpointercapture', onEnd)
  host.addEventListener('click', onClick, true)
  host.addEventListener('dragstart', onDragStart)
  return () => {
    end()
    clearTimeout(clickTimer)
    host.removeEventListener('pointerdown', onPress)
    host.removeEventListener('lostpointercapture', onEnd)
    host.removeEventListener('click', onClick, true)
    host.removeEventListener('dragstart', onDragStart)
  }
}
