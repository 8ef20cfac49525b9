import type { WordRequest } from './model'

/** Lets a worker answer requests with a document's pieces: "started", then each as "batch", then "done" or "failed". */
export const serveRequests = (read: (request: WordRequest) => Iterable<unknown>) =>
  addEventListener('message', ({ data }: MessageEvent<WordRequest>) => {
    const answer = (type: string, payload?: unknown) => postMessage({ type, payload })
    answer('started')
    try {
      for (const batch of read(data)) answer('batch', batch)
      answer('done')
    } catch (error) {
      const { message = String(error), reason } = error as Partial<Error & { reason: string }>
      answer('failed', { message, reason })
    }
  })
