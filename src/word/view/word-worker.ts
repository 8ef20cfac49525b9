// Whether documents are read in a worker, and by which script.

import { type DocxOptions, resolveAssetBase, resolveDocxWorkerUrl } from '../../viewer'
import type { BatchSource } from './batches'

const protocolOf = ({ ownerDocument }: HTMLElement) => {
  for (const address of [ownerDocument.URL, ownerDocument.defaultView?.location.href, globalThis.location?.href]) {
    try {
      return new URL(address!).protocol
    } catch {
      // The next one may be an address.
    }
  }
  return ''
}

/** Whether documents are read in a worker: as told, else where a worker is named and can run. */
export const shouldUseDocxWorker = (target: HTMLElement, { worker, workerUrl }: DocxOptions) =>
  typeof worker === 'boolean'
    ? worker
    : typeof Worker === 'function' && Boolean(workerUrl) && !/^(?:file|about|data):$/.test(protocolOf(target))

/** The worker for a document that is shown in an element. */
export const chooseWordWorker = (target: HTMLElement, section: DocxOptions = {}): BatchSource =>
  shouldUseDocxWorker(target, section)
    ? { useWorker: true, workerUrl: resolveDocxWorkerUrl(section, resolveAssetBase(target.ownerDocument)) }
    : { useWorker: false }

/** Word 97–2003 documents have a worker of their own, beside the one for all others. */
export const docWorkerUrl = (workerUrl: string) => workerUrl.replace(/[^/]*$/, 'doc.worker.js')

export const chooseDocWorker = (target: HTMLElement, section: DocxOptions = {}): BatchSource => {
  const { workerUrl, ...source } = chooseWordWorker(target, section)
  return workerUrl ? { ...source, workerUrl: docWorkerUrl(workerUrl) } : source
}
