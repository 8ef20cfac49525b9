const toolAttribute = 'data-viewer-image-hand-tool'
const panningAttribute = 'data-viewer-image-panning'

const style = `
[${toolAttribute}="true"] img { cursor: grab !important; }
[${panningAttribute}="true"] img { cursor: grabbing !important; }
`

const interactive =
  'a, button, input, textarea, select, option, [contenteditable]:not([contenteditable="false"]), ' +
  '[role="button"]:not(img), [role="link"], [role="textbox"]'

/** How far the pointer moves, in the host's own pixels, before a press becomes a drag. */
const threshold = 3
/** How long after a drag the click that ends it may still come. */
const clickTime = 250

/** Notes an inline style; the answer brings it back. */
const keepStyle = ({ style }: HTMLElement, property: string) => {
  const value = style.getPropertyValue(property)
  const priority = style.getPropertyPriority(property)
  return () => style.setProperty(property, value, priority)
}

const keepAttribute = (element: Element, name: string) => {
  const value = element.getAttribute(name)
  return () => (value === null ? element.removeAttribute(name) : element.setAttribute(name, value))
}

const canScroll = (host: Element) => host.scrollWidth > host.clientWidth || host.scrollHeight > host.clientHeight

/** How many screen pixels one pixel of the host takes, which differs from 1 where it is transformed. */
const measureRatio = (host: HTMLElement) => {
  const { width, height } = host.getBoundingClientRect()
  return { x: host.offsetWidth ? width / host.offsetWidth : 1, y: host.offsetHeight ? height / host.offsetHeight : 1 }
}

interface Drag {
  pointerId: number
  x: number
  y: number
  left: number
  top: number
  ratio: { x: number; y: number }
  moved: boolean
}

/**
 * Lets the mouse drag what is larger than its scroll area, as with a hand. Fingers and pens scroll by themselves. The
 * click that ends a drag is swallowed. Answers how to stop, which leaves the host as it was.
 */
export const bindImageHandTool = (host: HTMLElement, signal?: AbortSignal) => {
  const view = host.ownerDocument.defaultView
  if (!view || signal?.aborted) return () => {}
  const restoreCursor = keepStyle(host, 'cursor')
  const restoreUserSelect = keepStyle(host, 'user-select')
  const restoreAttributes = [keepAttribute(host, toolAttribute), keepAttribute(host, panningAttribute)]
  const sheet = host.appendChild(host.ownerDocument.createElement('style'))
  sheet.textContent = style
  let stopped = false
  let drag: Drag | undefined
  let swallowsClick = false
  let clickTimer: ReturnType<typeof setTimeout> | undefined

  const refresh = () => {
    if (stopped || drag?.moved) return
    const scrolls = canScroll(host)
    host.setAttribute(toolAttribute, String(scrolls))
    if (scrolls) host.style.setProperty('cursor', 'grab')
    else restoreCursor()
  }

  /** Whether a press may begin a drag, wherever on the host it is. */
  const isPlainPress = (event: PointerEvent) => {
    const { defaultPrevented, pointerType, button, isPrimary, ctrlKey, metaKey, altKey, shiftKey } = event
    if (defaultPrevented || pointerType !== 'mouse' || button !== 0 || !isPrimary) return false
    if (ctrlKey || metaKey || altKey || shiftKey) return false
    const path = event.composedPath()
    return !path.slice(0, path.indexOf(host)).some(node => (node as Partial<Element>).matches?.(interactive))
  }
  /** Whether a press is neither on a scroll bar nor on a border. */
  const isInside = ({ clientX, clientY }: PointerEvent, ratio: Drag['ratio']) => {
    const box = host.getBoundingClientRect()
    const x = (clientX - box.left) / ratio.x - host.clientLeft
    const y = (clientY - box.top) / ratio.y - host.clientTop
    return x >= 0 && y >= 0 && x < host.clientWidth && y < host.clientHeight
  }
  const onPress = (event: PointerEvent) => {
    if (!isPlainPress(event)) return
    endDrag()
    swallowsClick = false
    refresh()
    const ratio = measureRatio(host)
    if (!canScroll(host) || !(ratio.x > 0 && ratio.y > 0) || !isInside(event, ratio)) return
    const { pointerId, clientX: x, clientY: y } = event
    drag = { pointerId, x, y, left: host.scrollLeft, top: host.scrollTop, ratio, moved: false }
    view.addEventListener('pointermove', onMove, { capture: true, passive: false })
    view.addEventListener('pointerup', onEnd, true)
    view.addEventListener('pointercancel', onEnd, true)
    view.addEventListener('blur', endDrag)
  }

  const startPanning = ({ pointerId }: Drag) => {
    host.setAttribute(panningAttribute, 'true')
    host.style.setProperty('cursor', 'grabbing')
    host.style.setProperty('user-select', 'none')
    try {
      host.setPointerCapture(pointerId)
    } catch {
      // The window hears the pointer too.
    }
  }
  const onMove = (event: PointerEvent) => {
    if (!drag || event.pointerId !== drag.pointerId) return
    if (!(event.buttons & 1)) return endDrag()
    const x = (event.clientX - drag.x) / drag.ratio.x
    const y = (event.clientY - drag.y) / drag.ratio.y
    if (!drag.moved) {
      if (Math.hypot(x, y) < threshold) return
      drag.moved = true
      startPanning(drag)
    }
    host.scrollLeft = drag.left - x
    host.scrollTop = drag.top - y
    event.preventDefault()
  }

  const endDrag = () => {
    if (!drag) return
    const { pointerId, moved } = drag
    drag = undefined
    restoreUserSelect()
    host.removeAttribute(panningAttribute)
    view.removeEventListener('pointermove', onMove, true)
    view.removeEventListener('pointerup', onEnd, true)
    view.removeEventListener('pointercancel', onEnd, true)
    view.removeEventListener('blur', endDrag)
    if (host.hasPointerCapture(pointerId)) host.releasePointerCapture(pointerId)
    swallowsClick = moved
    clearTimeout(clickTimer)
    clickTimer = setTimeout(() => {
      swallowsClick = false
    }, clickTime)
    refresh()
  }
  const onEnd = ({ pointerId }: PointerEvent) => {
    if (pointerId === drag?.pointerId) endDrag()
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

  const stop = () => {
    if (stopped) return
    endDrag()
    stopped = true
    clearTimeout(clickTimer)
    restoreCursor()
    restoreUserSelect()
    for (const restore of restoreAttributes) restore()
    host.removeEventListener('pointerdown', onPress)
    host.removeEventListener('pointermove', refresh)
    host.removeEventListener('pointerover', refresh)
    host.removeEventListener('lostpointercapture', onEnd)
    host.removeEventListener('click', onClick, true)
    host.removeEventListener('dragstart', onDragStart)
    signal?.removeEventListener('abort', stop)
    sheet.remove()
  }

  host.addEventListener('pointerdown', onPress)
  host.addEventListener('pointermove', refresh)
  host.addEventListener('pointerover', refresh)
  host.addEventListener('lostpointercapture', onEnd)
  host.addEventListener('click', onClick, true)
  host.addEventListener('dragstart', onDragStart)
  signal?.addEventListener('abort', stop)
  refresh()
  return stop
}
