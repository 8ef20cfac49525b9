// The kit's worker takes about as long to start as a document takes to arrive, so the two go side by side. The viewer starts
// other workers early too, but this one says with its first message that it runs: somebody has to listen from the start.

interface StartedWorker {
  url: string
  worker: Worker
  /** Rejects, and ends the worker, when its script can't be loaded or run. */
  ready: Promise<void>
}

/** Scripts of another origin can't be workers, but can be imported by one. */
const addressFor = (url: string) => {
  if (new URL(url).origin === location.origin) return url
  return URL.createObjectURL(new Blob([`import ${JSON.stringify(url)}`], { type: 'text/javascript' }))
}

export const startPdfWorker = (url: string): StartedWorker => {
  const address = addressFor(url)
  const worker = new Worker(address, { type: 'module' })
  const ready = new Promise<void>((resolve, reject) => {
    const fail = ({ message }: ErrorEvent) => {
      worker.terminate()
      reject(new Error(message || `${url} can't be loaded. Is dist/office/vendor served there?`))
    }
    worker.addEventListener('error', fail)
    // The script says so when it runs. What goes wrong later concerns one document and not the worker.
    const begin = () => {
      worker.removeEventListener('error', fail)
      resolve()
    }
    worker.addEventListener('message', begin, { once: true })
  })
  const revoke = () => address !== url && URL.revokeObjectURL(address)
  ready.then(revoke, revoke)
  return { url, worker, ready }
}

/** How long a worker waits for the document that it was started for. */
const patience = 30_000

let early: (StartedWorker & { timer: ReturnType<typeof setTimeout> }) | undefined

/** Starts a worker for the document that is on its way. */
export const startPdfWorkerEarly = (url: string) => {
  if (early || typeof Worker !== 'function') return
  const timer = setTimeout(() => takeEarlyPdfWorker(url)?.worker.terminate(), patience)
  early = { ...startPdfWorker(url), timer }
}

/** The worker that was started early with this script, for whoever asks first. */
export const takeEarlyPdfWorker = (url: string): StartedWorker | undefined => {
  if (early?.url !== url) return undefined
  const taken = early
  early = undefined
  clearTimeout(taken.timer)
  return taken
}
