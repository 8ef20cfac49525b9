// A worker takes a while to start: it may do so while the page still fetches the document.

let early: { url: string; worker: Worker } | undefined

/** A worker that nobody asks for is not kept longer, in milliseconds. */
const patience = 10_000

const absolute = (url: string) => new URL(url, document.baseURI).href

const endEarlyWorker = () => {
  early?.worker.terminate()
  early = undefined
}

export const startWorkerEarly = (url: string) => {
  endEarlyWorker()
  const started = { url: absolute(url), worker: new Worker(url) }
  early = started
  const end = () => {
    if (early === started) endEarlyWorker()
  }
  // Whoever needs it then meets the failure with a worker of their own.
  started.worker.addEventListener('error', end)
  setTimeout(end, patience)
}

/** The worker of that script which was started early, or a new one. */
export const takeWorker = (url: string) => {
  const started = early?.url === absolute(url) ? early.worker : undefined
  if (started) early = undefined
  return started ?? new Worker(url)
}
