/*
 * The host's attributes switch the cursor over its pictures through an added style sheet, while an
 * inline style sets it for the host itself. Whether there is anything to drag is asked anew at
 * pointer moves, entries and presses, so a zoom or resize needs no call here.
 */
import { canScroll, dragToScroll, overrideStyle } from '../place/drag-to-scroll'

const toolAttribute = 'data-viewer-image-hand-tool'
const panningAttribute = 'data-viewer-image-panning'

const style = `
[${toolAttribute}="true"] img { cursor: grab !important; }
[${panningAttribute}="true"] img { cursor: grabbing !important; }
`

const keepAttribute = (element: Element, name: string) => {
  // Null means that the attribute was absent, which an empty value would not bring back.
  const value = element.getAttribute(name)
  return () => (value === null ? element.removeAttribute(name) : element.setAttribute(name, value))
}

/** Lets the mouse drag a picture that is larger than its area. Answers how to stop, which leaves the host as it was. */
export const bindImageHandTool = (host: HTMLElement, signal?: AbortSignal) => {
  if (!host.ownerDocument.defaultView || signal?.aborted) return () => {}
  const restoreAttributes = [keepAttribute(host, toolAttribute), keepAttribute(host, panningAttribute)]
  const sheet = host.appendChild(host.ownerDocument.createElement('style'))
  sheet.textContent = style
  let restoreCursor = () => {}
  let stopped = false

  const refresh = () => {
    if (stopped || host.hasAttribute(panningAttribute)) return
    const scrolls = canScroll(host)
    host.setAttribute(toolAttribute, String(scrolls))
    // The earlier override goes first, so that the next one starts from the host's own cursor and
    // not from grab.
    restoreCursor()
    restoreCursor = scrolls ? overrideStyle(host, 'cursor', 'grab') : () => {}
  }
  const stopDragging = dragToScroll(host, {
    clickTime: 250,
    onPress: refresh,
    onPan(isPanning) {
      if (isPanning) {
        host.setAttribute(panningAttribute, 'true')
        host.style.setProperty('cursor', 'grabbing')
      } else {
        // Must go before the refresh, which does nothing while this attribute is there.
        host.removeAttribute(panningAttribute)
        refresh()
      }
    },
  })

  const stop = () => {
    if (stopped) return
    stopDragging()
    stopped = true
    restoreCursor()
    for (const restore of restoreAttributes) restore()
    host.removeEventListener('pointermove', refresh)
    host.removeEventListener('pointerover', refresh)
    signal?.removeEventListener('abort', stop)
    sheet.remove()
  }
  host.addEventListener('pointermove', refresh)
  host.addEventListener('pointerover', refresh)
  signal?.addEventListener('abort', stop)
  refresh()
  return stop
}
