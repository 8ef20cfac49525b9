// A worker takes about as long to start as a document takes to arrive, so the two go side by side.

/** A worker that nobody asks for is not kept longer, in milliseconds. */
const patience = 20_000

let early: { url: string; worker: Worker } | undefined

const absolute = (url: string) => new URL(url, document.baseURI).href

const endEarlyWorker = () => {
  early?.worker.terminate()
  early = undefined
}

/** Starts a worker for the document that is on its way. */
export const startWorkerEarly = (url: string, options?: WorkerOptions) => {
  if (typeof Worker !== 'function') return
  endEarlyWorker()
  const started = { url: absolute(url), worker: new Worker(url, options) }
  early = started
  const end = () => {
    if (early === started) endEarlyWorker()
  }
  // Whoever needs it then meets the failure with a worker of their own.
  started.worker.addEventListener('error', end)
  setTimeout(end, patience)
}

/** The worker of that script which was started early, or a new one. */
export const takeWorker = (url: string, options?: WorkerOptions) => {
  const started = early?.url === absolute(url) ? early.worker : undefined
  if (started) early = undefined
  return started ?? new Worker(url, options)
}
