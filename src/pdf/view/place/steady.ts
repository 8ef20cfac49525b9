/**
 * Runs a step now, at every frame and, last, when the duration is over: the kit lays its pages out over several frames.
 * Answers how to stop early.
 */
export const repeatFor = (view: Window, duration: number, step: () => void, onEnd?: () => void) => {
  let frame = 0
  const next = () => {
    frame = view.requestAnimationFrame(() => {
      step()
      next()
    })
  }
  const stop = () => {
    view.cancelAnimationFrame(frame)
    view.clearTimeout(timer)
  }
  const timer = view.setTimeout(() => {
    stop()
    step()
    onEnd?.()
  }, duration)
  step()
  next()
  return stop
}
