type Unsubscribe = () => void

/** Tells subscribers something, in the order in which they came. */
export const createEmitter = <Payload>() => {
  const listeners = new Set<(payload: Payload) => void>()
  return {
    emit(payload: Payload) {
      for (const listener of [...listeners]) listener(payload)
    },
    subscribe(listener: (payload: Payload) => void): Unsubscribe {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    clear: () => listeners.clear(),
  }
}

/** An emitter without payload: subscribers learn that something changed and ask for it. */
export const createNotifier = () => {
  const emitter = createEmitter<void>()
  return { ...emitter, emit: () => emitter.emit() }
}
