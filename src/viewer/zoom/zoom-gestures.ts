/*
 * Turns wheel and touch events into `setZoom` calls. The handlers only work out a wanted scale and
 * give it to `aim`, which stores it in `pending`; `schedule` asks for a frame, and `step` carries
 * the target out and schedules again for whatever arrived meanwhile. A pinch keeps its starting
 * values in `pinch` until the number of fingers changes, while wheel turns build on the pending
 * target.
 */
import type { ViewerOptions, ZoomProvider } from '../contract'
import type { ScreenPoint } from './held-point'
import type { ZoomOperation } from './zoom'

type Gesture = 'wheel' | 'pinch'

interface GestureSettings {
  provider(): ZoomProvider | undefined
  enabled?(): boolean
  settings?(): ViewerOptions['zoomGestures']
  /** Answers false to refuse a step. */
  beforeZoom?(operation: ZoomOperation): Promise<boolean> | boolean
  onZoom?(): void
  /** Remembers what stands at a point; the answer brings it to another one. */
  holdPoint?(point: ScreenPoint): ((to: ScreenPoint) => void) | undefined
}

/** Where a gesture wants to bring the document. */
interface Target {
  provider: ZoomProvider
  scale: number
  /** Brings the place that the gesture holds back under it. */
  keepPlace?(): void
}

const interactive = 'button, a[href], input, textarea, select, [contenteditable]:not([contenteditable="false"])'

/**
 * Searches the whole composed path, so a press on an icon inside a button counts as well. Nodes
 * without `matches`, such as the document and the window, are passed over.
 */
const startsOnControl = (event: Event) =>
  event.composedPath().some(node => (node as Partial<Element>).matches?.(interactive))

/**
 * A scale of 0 counts as 1, since multiplying it would lead nowhere.
 */
const scaleOf = (provider: ZoomProvider) => provider.getState().scale || 1

const clamp = (provider: ZoomProvider, scale: number) => {
  // Without limits from the provider, a wanted scale of 5 becomes 4.
  const { minScale = 0.1, maxScale = 4 } = provider.getState()
  return Math.min(Math.max(scale, minScale), maxScale)
}

const pixelsOf = ({ deltaY, deltaMode }: WheelEvent, element: Element) => {
  // Three lines count as 48 pixels. The 0 for pages makes the next line use the element's height,
  // at least 1.
  const unit = deltaMode === WheelEvent.DOM_DELTA_LINE ? 16 : deltaMode === WheelEvent.DOM_DELTA_PAGE ? 0 : 1
  return deltaY * (unit || Math.max(element.clientHeight, 1))
}

const measureFingers = ([first, second]: TouchList | Touch[]) => ({
  distance: Math.hypot(first!.clientX - second!.clientX, first!.clientY - second!.clientY),
  middle: { x: (first!.clientX + second!.clientX) / 2, y: (first!.clientY + second!.clientY) / 2 },
})

/**
 * Zooms with Ctrl or Meta and the wheel, and with two fingers: once per frame at most, in one step at a time, and with
 * the place under the pointer or between the fingers kept there. Answers how to stop.
 */
export const bindZoomGestures = (element: HTMLElement, gestures: GestureSettings) => {
  const view = element.ownerDocument.defaultView
  if (!view) return () => {}
  let bound = true
  let pending: Target | undefined
  let frame: number | undefined
  let stepping = false
  let pinch: { provider: ZoomProvider; scale: number; distance: number; keepPlace?(to: ScreenPoint): void } | undefined

  const isOn = (gesture: Gesture) => {
    const settings = gestures.settings?.()
    // `false` turns both gestures off, an object only those it sets to `false`; without settings
    // both are on.
    const allowed = settings !== false && (typeof settings !== 'object' || settings?.[gesture] !== false)
    return allowed && gestures.enabled?.() !== false
  }

  const schedule = () => {
    // While a step runs nothing is requested, because `step` calls this when it ends. A frame
    // already requested will find the newest target.
    if (bound && !stepping && frame === undefined && pending) frame = view.requestAnimationFrame(() => void step())
  }
  const aim = (target: Target) => {
    // Clamped already here, so that turning on at a limit doesn't pile up a scale that turning
    // back would first have to undo.
    pending = { ...target, scale: clamp(target.provider, target.scale) }
    schedule()
  }
  const step = async () => {
    frame = undefined
    const target = pending
    // Emptied before the first wait, so that events during the step can leave a new target.
    pending = undefined
    if (!target) return
    const { provider, keepPlace } = target
    // Asked again after each wait, in which the binding may have ended, zoom been switched off or
    // the provider been replaced.
    const isPossible = () => bound && gestures.enabled?.() !== false && gestures.provider() === provider
    if (!isPossible()) return
    stepping = true
    try {
      // A target equal to the present scale, as at a limit, counts as `zoom-in`.
      const operation = target.scale >= scaleOf(provider) ? 'zoom-in' : 'zoom-out'
      if ((await gestures.beforeZoom?.(operation)) === false || !isPossible()) return
      await provider.setZoom(clamp(provider, target.scale))
      if (!isPossible()) return
      // Has to follow `setZoom`, as the held place can only be put back once the scale has
      // changed.
      keepPlace?.()
      gestures.onZoom?.()
    } catch {
      // A step that fails leaves the document as it is; the next one may succeed.
    } finally {
      stepping = false
      schedule()
    }
  }

  const onWheel = (event: WheelEvent) => {
    if (event.defaultPrevented || !isOn('wheel') || !(event.ctrlKey || event.metaKey) || startsOnControl(event)) return
    const provider = gestures.provider()
    if (!Number.isFinite(event.deltaY) || !event.deltaY || !provider?.setZoom) return
    event.preventDefault()
    // Further turns before the frame multiply the pending scale and keep its held place. Once
    // `step` has taken the target, the next turn starts from the provider's scale.
    const continued = pending?.provider === provider ? pending : undefined
    const point = { x: event.clientX, y: event.clientY }
    const hold = continued ? undefined : gestures.holdPoint?.(point)
    // 100 pixels down give a factor of exp(-0.2), about 0.82, and 100 up about 1.22. The cap keeps
    // one event within a factor of about 7.4.
    const distance = Math.min(Math.max(pixelsOf(event, element), -1000), 1000)
    aim({
      provider,
      scale: (continued?.scale ?? scaleOf(provider)) * Math.exp(-0.002 * distance),
      keepPlace: continued?.keepPlace ?? (() => hold?.(point)),
    })
  }
  const onTouchStart = (event: TouchEvent) => {
    // Any new finger ends the pinch in progress; exactly two start one.
    pinch = undefined
    if (event.touches.length !== 2 || event.defaultPrevented || !isOn('pinch') || startsOnControl(event)) return
    const provider = gestures.provider()
    const { distance, middle } = measureFingers(event.touches)
    // The distance is a divisor later, so it can't be 0.
    if (!provider?.setZoom || !(distance > 0)) return
    event.preventDefault()
    pinch = { provider, scale: scaleOf(provider), distance, keepPlace: gestures.holdPoint?.(middle) }
  }
  const onTouchMove = (event: TouchEvent) => {
    if (!pinch) return
    if (event.touches.length !== 2 || !isOn('pinch') || gestures.provider() !== pinch.provider) {
      pinch = undefined
      return
    }
    event.preventDefault()
    const { provider, scale, distance: startDistance, keepPlace } = pinch
    const { distance, middle } = measureFingers(event.touches)
    if (distance > 0) {
      // Reckoned from the start of the pinch: fingers 100 pixels apart at scale 1.5 that spread to
      // 200 ask for 3. The held place follows the present middle, so moving both fingers also
      // moves the document.
      aim({ provider, scale: (scale * distance) / startDistance, keepPlace: () => keepPlace?.(middle) })
    }
  }
  const onTouchEnd = ({ touches }: TouchEvent) => {
    if (touches.length !== 2) pinch = undefined
  }

  // The handlers call `preventDefault` to hold back the browser's own zooming, which passive
  // listeners can't do.
  element.addEventListener('wheel', onWheel, { passive: false })
  element.addEventListener('touchstart', onTouchStart, { passive: false })
  element.addEventListener('touchmove', onTouchMove, { passive: false })
  element.addEventListener('touchend', onTouchEnd)
  element.addEventListener('touchcancel', onTouchEnd)
  return () => {
    // Stops a step that is already waiting, which cancelling the frame doesn't reach.
    bound = false
    pending = pinch = undefined
    if (frame !== undefined) view.cancelAnimationFrame(frame)
    element.removeEventListener('wheel', onWheel)
    element.removeEventListener('touchstart', onTouchStart)
    element.removeEventListener('touchmove', onTouchMove)
    element.removeEventListener('touchend', onTouchEnd)
    element.removeEventListener('touchcancel', onTouchEnd)
  }
}
