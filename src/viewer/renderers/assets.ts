// The addresses of what renderers load besides their code: workers, fonts, character maps, WebAssembly.

import type { DocxOptions, PdfOptions, PresentationOptions, SpreadsheetOptions } from '../contract'
import { defaultAssetPaths } from './asset-paths'

/** Version of the DOCX view; the default worker address carries it, so that no older copy is taken from a cache. */
const docxVersion = '0.3.39'

const segmentsOf = (path: string) => path.split('/').filter(Boolean)
const folderPath = (segments: string[]) => (segments.length ? `/${segments.join('/')}/` : '/')

/** Folder names that builds give to their scripts, and how sure each makes us that the assets lie above it. */
const scriptFolders: [string[], number][] = [
  [['static', 'js'], 9],
  [['assets', 'js'], 9],
  [['assets', 'chunks'], 8],
  [['assets'], 6],
  [['static'], 6],
  [['js'], 4],
]
const developmentFolders = new Set(['src', '@fs', '@id', 'node_modules', '@vite'])

/** Scores every folder that a page's scripts suggest as the one holding `vendor/`. */
const suggestFolders = (
  script: HTMLScriptElement,
  order: number,
  pageUrl: URL,
  add: (url: string, score: number) => void,
) => {
  const source = new URL(script.getAttribute('src')!, pageUrl)
  const pagePath = pageUrl.pathname.replace(/\/?$/, '/')
  const segments = segmentsOf(source.pathname)
  const fileName = source.pathname.endsWith('/') ? '' : (segments.pop() ?? '')
  const isEntry = /^(?:app|index|main|runtime|umi)(?:[.-]|$)/i.test(fileName)
  const sameOrigin = source.origin === pageUrl.origin
  const bonus = order / 10_000 + (sameOrigin ? 8 : 0) + (script.type === 'module' ? 2 : 0) + (isEntry ? 2 : 0)
  const suggest = (folder: string[], weight: number) => {
    const path = folderPath(folder)
    add(new URL(path, source).href, weight + bonus + (pagePath.startsWith(path) ? 16 + folder.length / 4 : 0))
  }

  if (source.pathname.endsWith('/@vite/client')) suggest(segments.slice(0, -1), 12)
  const lower = segments.map(segment => segment.toLowerCase())
  if ([...lower, fileName.toLowerCase()].some(segment => developmentFolders.has(segment))) return
  for (const [pattern, weight] of scriptFolders) {
    for (let start = 0; start + pattern.length <= lower.length; start++) {
      if (!pattern.every((name, index) => lower[start + index] === name)) continue
      suggest(segments.slice(0, start), weight + pattern.length)
    }
  }
  if (isEntry) suggest(segments, 3)
  if (sameOrigin) {
    const page = segmentsOf(pageUrl.pathname)
    const parting = segments.findIndex((segment, index) => segment !== page[index])
    suggest(parting < 0 ? segments : segments.slice(0, parting), 8)
  }
}

/** The address below which the page's `vendor/` folder lies, as far as its scripts tell; else the page's own. */
export const resolveAssetBase = (page: Document) => {
  const base = page.baseURI || page.URL || 'file:///'
  if (page.querySelector('base[href]')) return base
  const scores = new Map<string, number>()
  const add = (url: string, score: number) => void scores.set(url, Math.max(score, scores.get(url) ?? 0))
  page.querySelectorAll<HTMLScriptElement>('script[src]').forEach((script, order) => {
    try {
      suggestFolders(script, order, new URL(base), add)
    } catch {
      // An address that can't be parsed suggests nothing.
    }
  })
  let best: [string, number] = [base, 0]
  for (const entry of scores) if (entry[1] > best[1]) best = entry
  return best[0]
}

export const resolveAssetBaseOverride = (page?: Document) => page && resolveAssetBase(page)

/** An absolute URL: the value, else the default path, resolved against the base. Throws when it can't be parsed. */
export const resolveAssetUrl = (
  value: string | null | undefined,
  defaultPath: string,
  { documentBaseUrl }: { documentBaseUrl?: string } = {},
) => new URL(value || defaultPath, documentBaseUrl || 'file:///').href

export const resolveSpreadsheetWorkerUrl = (section: SpreadsheetOptions | undefined, documentBaseUrl?: string) =>
  resolveAssetUrl(section?.workerUrl, defaultAssetPaths.spreadsheetWorker, { documentBaseUrl })

export const resolvePptxWorkerUrl = (section: PresentationOptions | undefined, documentBaseUrl?: string) =>
  resolveAssetUrl(section?.workerUrl, defaultAssetPaths.pptxWorker, { documentBaseUrl })

export const resolvePptWorkerUrl = (section: PresentationOptions | undefined, documentBaseUrl?: string) =>
  resolveAssetUrl(section?.pptWorkerUrl, defaultAssetPaths.pptWorker, { documentBaseUrl })

const docxAssetUrl = (value: string | undefined, defaultPath: string, documentBaseUrl?: string) => {
  const url = resolveAssetUrl(value, defaultPath, { documentBaseUrl })
  return value ? url : `${url}${url.includes('?') ? '&' : '?'}paxel-docx=${encodeURIComponent(docxVersion)}`
}

export const resolveDocxWorkerUrl = (section: DocxOptions | undefined, documentBaseUrl?: string) =>
  docxAssetUrl(section?.workerUrl, defaultAssetPaths.docxWorker, documentBaseUrl)

export const resolveDocxWorkerZipUrl = (section: DocxOptions | undefined, documentBaseUrl?: string) =>
  docxAssetUrl(section?.workerJsZipUrl, defaultAssetPaths.docxZip, documentBaseUrl)

/** The files of the PDF kit. `assetBaseUrl` names the folder that holds `vendor/pdf/`. */
export const resolvePdfAssetUrls = (section: PdfOptions | undefined, documentBaseUrl?: string) => {
  const base = section?.assetBaseUrl
    ? resolveAssetUrl(section.assetBaseUrl.replace(/\/?$/, '/'), '', { documentBaseUrl })
    : documentBaseUrl
  const resolve = (value: string | undefined, defaultPath: string) =>
    resolveAssetUrl(value, defaultPath, { documentBaseUrl: base })
  return {
    workerUrl: resolve(section?.workerUrl, defaultAssetPaths.pdfWorker),
    cMapUrl: resolve(section?.cMapUrl, defaultAssetPaths.pdfCMaps),
    wasmUrl: resolve(section?.wasmUrl, defaultAssetPaths.pdfWasm),
    standardFontDataUrl: resolve(section?.standardFontDataUrl, defaultAssetPaths.pdfStandardFonts),
    cjkFontFallbackPath: resolve(section?.cjkFontFallbackPath, defaultAssetPaths.pdfCjkFonts),
    imagesUrl: resolve(undefined, defaultAssetPaths.pdfImages),
  }
}

/**
 * The address of an asset that a copying step has put beside the page, or undefined when no report confirms it.
 * Never rejects.
 */
export const resolveViewerAssetUrl = async (
  page: Document,
  rendererId: string,
  assetId: string,
  signal?: AbortSignal,
) => (await import('./copied-assets')).findCopiedAsset(resolveAssetBase(page), page, rendererId, assetId, signal)
