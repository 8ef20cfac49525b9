/** What the bridge needs of a worker: a real one, or anything that answers messages in its place. */
export type WorkerLike = Pick<Worker, 'postMessage' | 'addEventListener' | 'removeEventListener' | 'terminate'>

type Listener<Value> = (value: Value) => void

const addTo = <Value>(set: Set<Value>, value: Value) => {
  set.add(value)
  return () => void set.delete(value)
}

/**
 * Wraps a worker that talks in `{ type, payload }` messages. Payloads are copied, never transferred, and matching an
 * answer with its question is up to the two sides. `destroy` ends the worker.
 */
export const createWorkerBridge = (
  createWorker: () => WorkerLike | null | undefined,
  { logErrors = true }: { logErrors?: boolean } = {},
) => {
  const instance = createWorker() ?? undefined
  const typed = new Map<string, Set<Listener<unknown>>>()
  const raw = new Set<Listener<MessageEvent>>()
  const errors = new Set<Listener<ErrorEvent>>()

  const receive = (event: Event) => {
    const { type, payload } = ((event as MessageEvent).data ?? {}) as { type?: string; payload?: unknown }
    for (const listener of [...(typed.get(type ?? '') ?? [])]) listener(payload)
    for (const listener of [...raw]) listener(event as MessageEvent)
  }
  const fail = (event: Event) => {
    if (logErrors) console.error(event)
    for (const listener of [...errors]) listener(event as ErrorEvent)
  }
  instance?.addEventListener('message', receive)
  instance?.addEventListener('error', fail)

  const emit = (type: string, payload?: unknown) => instance?.postMessage({ type, payload })

  return {
    instance,
    worker: { emit },
    emit,
    onWorkerEvent<Payload>(type: string, listener: Listener<Payload>) {
      const listeners = typed.get(type) ?? new Set()
      typed.set(type, listeners)
      return addTo(listeners, listener as Listener<unknown>)
    },
    onWorkerMessage: (listener: Listener<MessageEvent>) => addTo(raw, listener),
    onWorkerError: (listener: Listener<ErrorEvent>) => addTo(errors, listener),
    /** Names one sending function for each message type: a list of types, or a record of type to name. */
    mapEvents(spec: readonly string[] | Record<string, string>): Record<string, (payload?: unknown) => void> {
      const names = Array.isArray(spec) ? spec.map(type => [type, type]) : Object.entries(spec)
      return Object.fromEntries(names.map(([type, name]) => [name, (payload?: unknown) => emit(type!, payload)]))
    },
    destroy() {
      instance?.removeEventListener('message', receive)
      instance?.removeEventListener('error', fail)
      instance?.terminate()
      typed.clear()
      raw.clear()
      errors.clear()
    },
  }
}

export type WorkerBridge = ReturnType<typeof createWorkerBridge>
