const readerWindow = 750
const quietWindow = 180
const touches = ['wheel', 'touchstart', 'pointerdown', 'keydown'] as const

interface ScrollWatchSettings {
  wrapper: HTMLElement
  /** The reader took over: whatever the view still meant to scroll must stop. */
  onTouch(): void
  /** At most once a frame. */
  onScroll(source: 'user' | 'viewer'): void
}

/** Tells the reader's scrolling from the view's own, which is not reported. */
export const createScrollWatch = ({ wrapper, onTouch, onScroll }: ScrollWatchSettings) => {
  const view = wrapper.ownerDocument.defaultView!
  const now = () => view.performance.now()
  let touchedUntil = 0
  let quietUntil = 0
  let frame: number | undefined

  const touch = () => {
    touchedUntil = now() + readerWindow
    quietUntil = 0
    onTouch()
  }
  const scroll = () => {
    if (frame !== undefined || now() < quietUntil) return
    frame = view.requestAnimationFrame(() => {
      frame = undefined
      onScroll(now() < touchedUntil ? 'user' : 'viewer')
    })
  }
  for (const type of touches) wrapper.addEventListener(type, touch, { passive: true })
  wrapper.addEventListener('scroll', scroll, { passive: true })

  return {
    /** The view itself scrolls now: for a moment nothing is reported. */
    quiet() {
      quietUntil = Math.max(quietUntil, now() + quietWindow)
    },
    release() {
      for (const type of touches) wrapper.removeEventListener(type, touch)
      wrapper.removeEventListener('scroll', scroll)
      if (frame !== undefined) view.cancelAnimationFrame(frame)
    },
  }
}
