/** Calls back once after the milliseconds for which it ran; without any it never does. */
export const createPausableTimer = (ms: number | undefined, onDue: () => void) => {
  let remaining = ms
  let startedAt = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  return {
    /** Whether it will still call, now or once it runs. */
    get isSet() {
      return remaining !== undefined
    },
    run() {
      if (remaining === undefined || timer !== undefined) return
      startedAt = performance.now()
      timer = setTimeout(() => {
        timer = remaining = undefined
        onDue()
      }, remaining)
    },
    pause() {
      if (timer === undefined) return
      clearTimeout(timer)
      timer = undefined
      remaining = Math.max(0, remaining! - (performance.now() - startedAt))
    },
  }
}
