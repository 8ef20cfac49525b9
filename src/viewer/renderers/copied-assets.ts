import { findRendererAssets } from './asset-manifest'

/**
 * What a copying step writes beside the assets that it has put next to a page. The list of this name in our own web root
 * has another form, for whoever ships it; no page takes it for a report.
 */
export interface CopiedAssetsReport {
  schemaVersion: 1
  packageName: 'paxel-copy-assets'
  validation: { assets: { id?: unknown; rendererId?: unknown; exists?: unknown; relativePath?: unknown }[] }
}

const reportName = 'korvel-viewer-assets.json'
const largestReport = 1_048_576
const patience = 3000

const readLimited = async (body: ReadableStream<Uint8Array>) => {
  const reader = body.getReader()
  const chunks: Uint8Array<ArrayBuffer>[] = []
  let size = 0
  try {
    for (let part = await reader.read(); !part.done; part = await reader.read()) {
      size += part.value.length
      if (size > largestReport) return undefined
      chunks.push(part.value as Uint8Array<ArrayBuffer>)
    }
    return await new Blob(chunks).text()
  } finally {
    reader.cancel().catch(() => {})
  }
}

const isReport = (value: unknown): value is CopiedAssetsReport => {
  const report = value as CopiedAssetsReport | null
  return (
    report?.schemaVersion === 1 &&
    report.packageName === 'paxel-copy-assets' &&
    Array.isArray(report.validation?.assets)
  )
}

/** Reads a report; undefined when there is none, it is too large, late, or something else. Never rejects. */
export const probeCopiedAssetsManifest = async (url: string, signal?: AbortSignal) => {
  const own = new AbortController()
  const abort = () => own.abort(signal?.reason)
  if (signal?.aborted) abort()
  else signal?.addEventListener('abort', abort, { once: true })
  const timer = setTimeout(() => own.abort(), patience)
  try {
    const response = await fetch(url, { signal: own.signal, credentials: 'same-origin' })
    const { headers, body } = response
    if (!response.ok || !body || !headers.get('content-type')?.includes('json')) return undefined
    if (Number(headers.get('content-length')) > largestReport) return undefined
    const text = await readLimited(body)
    const report: unknown = text === undefined ? undefined : JSON.parse(text)
    return isReport(report) ? report : undefined
  } catch {
    return undefined // No report is an ordinary answer, whatever the reason.
  } finally {
    clearTimeout(timer)
    signal?.removeEventListener('abort', abort)
  }
}

const reports = new WeakMap<Document, Map<string, CopiedAssetsReport | undefined>>()

export const findCopiedAsset = async (
  base: string,
  page: Document,
  rendererId: string,
  assetId: string,
  signal?: AbortSignal,
) => {
  const path = findRendererAssets(rendererId)?.assets.find(asset => asset.id === assetId)?.defaultPath
  if (!path || !/^https?:/.test(base)) return undefined
  const known = reports.get(page) ?? new Map<string, CopiedAssetsReport | undefined>()
  reports.set(page, known)
  const folders = new URL(base).pathname.endsWith('/paxel/') ? [base] : [new URL('paxel/', base).href, base]
  for (const folder of folders) {
    if (signal?.aborted) return undefined
    const url = new URL(reportName, folder).href
    const report = known.has(url) ? known.get(url) : await probeCopiedAssetsManifest(url, signal)
    if (signal?.aborted) return undefined
    known.set(url, report)
    const confirms = report?.validation.assets.some(
      asset =>
        asset.id === assetId && asset.rendererId === rendererId && asset.exists === true && asset.relativePath === path,
    )
    if (confirms) return new URL(path, folder).href
  }
  return undefined
}
