// The worker that turns a presentation into slides: how it is started and asked, and what counts as its failure.

import { createTimeLimit } from '../../viewer'
import { createPptxDiagnosticError, type PptxDiagnosticError } from '../diagnostic-error'
import type { EngineOptions, PptxReply, PptxRequest } from '../protocol'

interface SlideWorkerSettings {
  create(): Worker
  onReply(reply: PptxReply): void
  /** It can't be started, broke off or takes too long. It has ended then. */
  onError(error: PptxDiagnosticError): void
}

const engineOptions: EngineOptions = { themeProcess: true, mediaProcess: true, separatePictures: true }

export const createSlideWorker = ({ create, onReply, onError }: SlideWorkerSettings) => {
  let worker: Worker | undefined
  let isOver = false
  const end = () => {
    isOver = true
    silence.end()
    worker?.terminate()
  }
  const fail = (stage: string, cause: unknown) => {
    if (isOver) return
    end()
    onError(createPptxDiagnosticError('PPTX_WORKER_FAILED', stage, cause))
  }
  /** A worker that is lost in one slide never comes back to the next. */
  const silence = createTimeLimit(() => fail('worker-runtime', 'The worker takes too long.'))

  return {
    /** Asks for the slides of a file, once. */
    ask(buffer: ArrayBuffer) {
      try {
        worker = create()
        worker.onmessage = ({ data }: MessageEvent<PptxReply>) => {
          if (isOver) return
          silence.restart()
          onReply(data)
        }
        worker.onerror = event => {
          event.preventDefault?.()
          fail('worker-runtime', event.message)
        }
        // The viewer needs the bytes again, so the worker gets a copy.
        const request: PptxRequest = { type: 'processPPTX', data: buffer, options: engineOptions }
        worker.postMessage(request)
      } catch (error) {
        fail('start-worker', error)
      }
    },
    /** Nothing is heard of it any more. */
    end,
  }
}
