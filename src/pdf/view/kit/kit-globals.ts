// Where the kit looks for a worker that runs on the page's thread: in the global object and in a property of its worker class.
// Both may belong to somebody else, so what is put there for a moment is taken away again.

interface WorkerNamespace {
  WorkerMessageHandler?: object
}
interface NamespaceHolder {
  pdfjsWorker?: WorkerNamespace
}

export const globalObject = globalThis as NamespaceHolder

interface NamespaceSnapshot {
  wasOwn: boolean
  value?: WorkerNamespace
}

export const snapshotWorkerNamespace = (holder: NamespaceHolder): NamespaceSnapshot => ({
  wasOwn: Object.getOwnPropertyDescriptor(holder, 'pdfjsWorker') !== undefined,
  value: holder.pdfjsWorker,
})

export const hasWorkerHandlerGlobal = (holder: NamespaceHolder) => Boolean(holder.pdfjsWorker?.WorkerMessageHandler)

/** Publishes a handler where the kit looks for it. `restore` puts the snapshot back, unless somebody else wrote since. */
export const installWorkerHandlerGlobal = (holder: NamespaceHolder, handler: object, snapshot: NamespaceSnapshot) => {
  const before = holder.pdfjsWorker
  const installResult =
    before?.WorkerMessageHandler === handler ? 'unchanged' : before?.WorkerMessageHandler ? 'replaced' : 'installed'
  const installed = installResult === 'unchanged' ? before! : { ...before, WorkerMessageHandler: handler }
  holder.pdfjsWorker = installed
  let restored = false
  return {
    installResult,
    restore() {
      if (restored || holder.pdfjsWorker !== installed || installed === snapshot.value) return false
      restored = true
      if (snapshot.wasOwn) holder.pdfjsWorker = snapshot.value
      else delete holder.pdfjsWorker
      return true
    },
  }
}

const setupProperty = '_setupFakeWorkerGlobal'

interface SetupOverride {
  handler: object
  promise: Promise<object>
  before?: PropertyDescriptor
  users: number
}

const overrides = new WeakMap<object, SetupOverride>()

/**
 * Makes the kit take this handler for its next worker on the page's thread. The kit remembers its own first attempt for
 * ever, a failed one included. The last of several holders to restore puts back what was there.
 */
export const overrideFakeWorkerSetup = (workerClass: object, handler: object) => {
  const current = Object.getOwnPropertyDescriptor(workerClass, setupProperty)
  let override = overrides.get(workerClass)
  if (!override || override.handler !== handler || current?.value !== override.promise) {
    override = { handler, promise: Promise.resolve(handler), before: current, users: 0 }
    overrides.set(workerClass, override)
    const enumerable = current?.enumerable ?? true
    Object.defineProperty(workerClass, setupProperty, {
      value: override.promise,
      configurable: true,
      writable: true,
      enumerable,
    })
  }
  const held = override
  held.users++
  let restored = false
  return {
    restore() {
      if (restored) return
      restored = true
      if (--held.users) return
      if (overrides.get(workerClass) === held) overrides.delete(workerClass)
      if (Object.getOwnPropertyDescriptor(workerClass, setupProperty)?.value !== held.promise) return
      if (held.before) Object.defineProperty(workerClass, setupProperty, held.before)
      else Reflect.deleteProperty(workerClass, setupProperty)
    },
  }
}
