// Where a workbook is parsed: in a worker, or in the page when it is small or no worker can start. Both look the same.
import {
  type RenderContext,
  resolveAssetBase,
  resolveSpreadsheetWorkerUrl,
  type SpreadsheetOptions,
  takeWorker,
  type WorkerLike,
} from '../../viewer'
import type { ParserRequest } from '../protocol'

const defaultThreshold = 1024 * 1024

const loadParser = () => import('../worker/requests')

const failureEvent = (error: unknown) =>
  Object.assign(new Event('error'), { message: error instanceof Error ? error.message : String(error), error })

/** Parses in the page, behind the interface of a worker. */
class MainThreadSheetParser extends EventTarget implements WorkerLike {
  private readonly parser = loadParser().then(module => ({
    ...module,
    context: module.createSpreadsheetParserContext(),
  }))
  private terminated = false

  postMessage(message: ParserRequest) {
    void this.answer(message)
  }

  private async answer(message: ParserRequest) {
    try {
      const { handleSpreadsheetWorkerRequest, context } = await this.parser
      if (this.terminated) return
      for (const data of await handleSpreadsheetWorkerRequest(context, message)) {
        if (!this.terminated) this.dispatchEvent(new MessageEvent('message', { data }))
      }
    } catch (error) {
      if (!this.terminated) this.dispatchEvent(failureEvent(error))
    }
  }

  terminate() {
    this.terminated = true
  }
}

/** A worker that is replaced by the parser in the page when it fails before its first answer. */
class AutoFallbackWorker extends EventTarget implements WorkerLike {
  private readonly createFallback: () => WorkerLike
  private active: WorkerLike
  /** What the worker was asked and has not answered; nothing once it has shown that it works. */
  private unanswered: ParserRequest[] | undefined = []

  constructor(worker: WorkerLike, createFallback: () => WorkerLike) {
    super()
    this.createFallback = createFallback
    this.active = this.listenTo(worker)
  }

  private listenTo(transport: WorkerLike) {
    transport.addEventListener('message', this.receive as EventListener)
    transport.addEventListener('error', this.fail as EventListener)
    return transport
  }

  private release() {
    this.active.removeEventListener('message', this.receive as EventListener)
    this.active.removeEventListener('error', this.fail as EventListener)
    this.active.terminate()
  }

  private readonly receive = ({ data }: MessageEvent) => {
    this.unanswered = undefined
    this.dispatchEvent(new MessageEvent('message', { data }))
  }

  private readonly fail = ({ message, type, error }: ErrorEvent) => {
    const requests = this.unanswered
    if (!requests) return void this.dispatchEvent(failureEvent(error ?? message))
    this.unanswered = undefined
    this.release()
    console.warn('[paxel] Spreadsheet Worker 自动模式启动失败，已回退到主线程解析。', message || type)
    this.active = this.listenTo(this.createFallback())
    for (const request of requests) this.active.postMessage(request)
  }

  postMessage(message: ParserRequest) {
    this.unanswered?.push(message)
    this.active.postMessage(message)
  }

  terminate() {
    this.unanswered = undefined
    this.release()
  }
}

const workerUrl = (section: SpreadsheetOptions, page: Document) =>
  resolveSpreadsheetWorkerUrl(section, resolveAssetBase(page))

/** Makes the transport for a document: `worker` in the options decides, else the document's size. */
export const createSpreadsheetTransport = (
  host: Element,
  byteLength: number,
  { options }: RenderContext,
): WorkerLike => {
  const section: SpreadsheetOptions = options.spreadsheet ?? {}
  const mode = section.worker ?? 'auto'
  const { workerAutoThreshold: given = defaultThreshold } = section
  const threshold = Number.isFinite(given) && given >= 0 ? given : defaultThreshold
  const isWanted = mode === true || (mode !== false && byteLength >= threshold)
  if (!isWanted || typeof Worker === 'undefined') return new MainThreadSheetParser()
  try {
    const url = workerUrl(section, host.ownerDocument)
    const worker = takeWorker(url, { type: 'module' })
    return mode === 'auto' ? new AutoFallbackWorker(worker, () => new MainThreadSheetParser()) : worker
  } catch (error) {
    console.warn('[paxel] Spreadsheet Worker 无法创建，已回退到主线程解析。', error)
    return new MainThreadSheetParser()
  }
}
