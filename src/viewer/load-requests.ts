/** Follows several abort signals with one controller, and lets go of them once it has aborted. */
export const mergeAbortSignals = (controller: AbortController, outside: readonly (AbortSignal | undefined)[]) => {
  for (const signal of outside) {
    if (!signal) continue
    if (signal.aborted) {
      controller.abort(signal.reason)
      break
    }
    const forward = () => controller.abort(signal.reason)
    signal.addEventListener('abort', forward)
    controller.signal.addEventListener('abort', () => signal.removeEventListener('abort', forward), { once: true })
  }
  return controller.signal
}

/** Numbers the loads, unloads and destroys of a viewer. Each new number aborts what the one before it started. */
export const createRequestController = () => {
  let version = 0
  let latest: AbortController | undefined
  const abort = () => {
    latest?.abort()
    latest = undefined
  }
  return {
    get version() {
      return version
    },
    createVersion() {
      abort()
      return ++version
    },
    isCurrent: (asked: number) => asked === version,
    createAbortController: () => (latest = new AbortController()),
    /** Forgets a finished load's controller, so that nothing aborts it any more. */
    clearAbortController(controller: AbortController) {
      if (latest === controller) latest = undefined
    },
    abort,
  }
}
