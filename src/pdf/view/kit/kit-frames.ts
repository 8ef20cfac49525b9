// The kit draws pages piece by piece, in frames. They stand still in a web view that the app hides until the document is
// ready, so while a PDF shows, a frame that doesn't come is replaced by a timer.

const patience = 250

interface Held {
  users: number
  restore(): void
}

const held = new WeakMap<Window, Held>()

const replaceFrames = (view: Window): Held => {
  const { requestAnimationFrame: request, cancelAnimationFrame: cancel } = view
  const timers = new Map<number, number>()
  const forget = (frame: number) => {
    view.clearTimeout(timers.get(frame))
    timers.delete(frame)
    cancel.call(view, frame)
  }
  const requestOrWait = (callback: FrameRequestCallback) => {
    const run = (time: number) => {
      forget(frame)
      callback(time)
    }
    const frame = request.call(view, run)
    timers.set(
      frame,
      view.setTimeout(() => run(view.performance.now()), patience),
    )
    return frame
  }
  view.requestAnimationFrame = requestOrWait
  view.cancelAnimationFrame = forget
  return {
    users: 0,
    restore() {
      // Somebody else may have put functions of their own over these since.
      if (view.requestAnimationFrame === requestOrWait) view.requestAnimationFrame = request
      if (view.cancelAnimationFrame === forget) view.cancelAnimationFrame = cancel
    },
  }
}

/** Lets frames come in a hidden web view too, until every caller has released them. */
export const keepFramesComing = (view: Window) => {
  const frames = held.get(view) ?? replaceFrames(view)
  held.set(view, frames)
  frames.users++
  return () => {
    if (--frames.users) return
    held.delete(view)
    frames.restore()
  }
}
