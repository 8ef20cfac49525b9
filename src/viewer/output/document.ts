// Builds a document that stands alone out of whatever the viewer shows.

import { type LocaleOptions, translate } from '../../locales'
import type { ExportAdapter, ExportContext, ViewerOptions } from '../contract'
import { elementsAround } from '../surface/composed-tree'
import { snapshotCanvases } from './canvas-snapshot'
import { exportStyle } from './export-style'
import { escapeMarkup } from './markup'
import { normalizePrintMask, type PrintMask } from './mask'
import { injectPrintMaskOverlays, printMaskCss, renderPrintMaskOverlay } from './mask-overlay'
import { sanitizePaxelExportDocumentDom } from './sanitize'
import { sharePictures } from './shared-pictures'
import { inlineBlobUrls, prepareExportSnapshot } from './snapshot'
import { watermarkOverlayStyle } from './watermark'
import { carryWatermarkImage } from './watermark-image'

/** What a copy is made of. */
export interface CopyRequest {
  mode: ExportContext['mode']
  /** Holds the drawn document. */
  source: HTMLElement
  adapter?: ExportAdapter | null
  title: string
  watermark?: ViewerOptions['watermark']
  /** In place of the watermark. */
  watermarkInlineStyle?: string
  mask?: unknown
  options?: LocaleOptions
}

interface ExportParts {
  contentHtml: string
  /** What the content takes over from around the view. */
  contentStyle: string
  contentLanguage: string
  documentStyles: string
  printStyle: string
  title: string
  watermarkInlineStyle: string
  mask: PrintMask | undefined
}

// --- What goes into the document ---

/** The sanitizer takes styles that seem to hold tags for a trap, and some spell out drawings in their addresses. */
const withoutTags = (css: string) => css.replace(/<(?=[\w/!])/g, '%3C')

const readRules = (link: HTMLLinkElement) => {
  try {
    return [...link.sheet!.cssRules].map(rule => rule.cssText).join('\n')
  } catch {
    return '' // A sheet of another origin tells nobody its rules.
  }
}

/** The page's own style sheets as markup. */
export const collectDocumentStyles = (page: Document) =>
  [...page.querySelectorAll<HTMLElement>('style, link[rel~="stylesheet"]')]
    .map(element => {
      if (element.localName === 'style') return `<style>${withoutTags(element.textContent!)}</style>`
      const rules = readRules(element as HTMLLinkElement)
      return rules && `<style data-viewer-inlined-stylesheet>${withoutTags(rules)}</style>`
    })
    .filter(Boolean)
    .join('\n')

/** Lets what scrolls on screen take all its room: paper would show what is seen of it now and nothing else. */
const unroll = (source: HTMLElement, copy: HTMLElement) => {
  const copies = copy.querySelectorAll<HTMLElement>('*')
  for (const [index, element] of source.querySelectorAll('*').entries()) {
    const { overflowX, overflowY, contentVisibility } = getComputedStyle(element) as CSSStyleDeclaration &
      Record<string, string>
    if (/auto|scroll/.test(overflowX + overflowY))
      copies[index].style.cssText += ';overflow:visible;height:auto;max-height:none'
    if (contentVisibility === 'auto') copies[index].style.setProperty('content-visibility', 'visible')
  }
}

/** A copy of the drawn elements, for documents that don't say how they are copied. */
const copyView = (source: HTMLElement) => {
  // Elements of another document load nothing while they are copied.
  const copy = source.ownerDocument.implementation.createHTMLDocument().importNode(source, true)
  unroll(source, copy)
  for (const watermark of copy.querySelectorAll('.viewer-watermark')) watermark.remove()
  snapshotCanvases(source, copy)
  return copy.innerHTML
}

const inheritedStyle = (source: Element) => {
  const { fontFamily, fontSize, lineHeight } = getComputedStyle(source)
  // Lines grow with their letters, but a computed height doesn't.
  const factor = Number.parseFloat(lineHeight) / Number.parseFloat(fontSize)
  return `font-family:${fontFamily};font-size:${fontSize};line-height:${factor || 'normal'}`
}

/** Browsers choose the fonts of unnamed families by it, and lines break where their letters end. */
const inheritedLanguage = (source: Element) =>
  elementsAround(source)
    .map(element => element.getAttribute('lang'))
    .find(language => language !== null) ?? ''

const prepareExportParts = async (
  request: CopyRequest,
  createUrl: ExportContext['createUrl'],
): Promise<ExportParts> => {
  const { source, adapter, mode, title, watermark, watermarkInlineStyle } = request
  const page = source.ownerDocument
  const context: ExportContext = { mode, title, createUrl }
  await prepareExportSnapshot(source, adapter)
  const contentHtml = adapter?.toHtml ? await adapter.toHtml(context) : copyView(source)
  const bringsStyles = adapter?.toHtml && adapter.includeDocumentStyles === false
  const printStyle = mode === 'print' ? adapter?.printStyle : ''
  return {
    contentHtml,
    contentStyle: inheritedStyle(source),
    contentLanguage: inheritedLanguage(source),
    documentStyles: bringsStyles ? '' : collectDocumentStyles(page),
    printStyle: (typeof printStyle === 'function' ? await printStyle(context) : printStyle) ?? '',
    title,
    watermarkInlineStyle: watermarkInlineStyle ?? watermarkOverlayStyle(await carryWatermarkImage(watermark, page)),
    mask: normalizePrintMask(request.mask),
  }
}

// --- The document ---

const onWholeDocument = ({ regions, stamps, color }: PrintMask): PrintMask => ({
  regions: regions?.filter(({ pageIndex }) => pageIndex === undefined),
  stamps: stamps?.filter(({ pageIndex }) => pageIndex === undefined),
  color,
})

const renderExportTemplate = (parts: ExportParts) => {
  const { mask, printStyle, watermarkInlineStyle } = parts
  const watermark = `<div class="viewer-export-watermark" style="${escapeMarkup(watermarkInlineStyle)}"></div>`
  return `<!doctype html>
<html lang="zh-CN">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width,initial-scale=1">
<title>${escapeMarkup(parts.title)}</title>
${parts.documentStyles}
<style>${exportStyle}</style>
${mask ? `<style data-viewer-print-mask-style>${printMaskCss}</style>` : ''}
</head>
<body>
<main class="viewer-export-shell">
<div class="viewer-export-content" lang="${escapeMarkup(parts.contentLanguage)}" style="${escapeMarkup(parts.contentStyle)}">${injectPrintMaskOverlays(parts.contentHtml, mask)}</div>
${mask ? renderPrintMaskOverlay(onWholeDocument(mask)) : ''}
${watermarkInlineStyle && watermark}
</main>
${printStyle && `<style data-viewer-print-style>${printStyle}</style>`}
</body>
</html>`
}

/** Addresses of pictures that live as long as a copy needs them. */
const createPictureUrls = () => {
  const urls = new Set<string>()
  return {
    createUrl(picture: Blob) {
      const url = URL.createObjectURL(picture)
      urls.add(url)
      return url
    },
    /** Gives back one address, if it is ours, or all that are left. */
    release(url?: string) {
      for (const each of url === undefined ? [...urls] : [url]) if (urls.delete(each)) URL.revokeObjectURL(each)
    },
  }
}

/**
 * What the viewer shows as the root element of a document, which needs the page only for its `blob:` addresses. `release`
 * gives back those that were made for it. Rejects when the document is gone before it is copied.
 */
export const buildPaxelRenderedDomDocument = async (request: CopyRequest) => {
  const { source, options } = request
  const pictures = createPictureUrls()
  try {
    const parts = await prepareExportParts(request, pictures.createUrl)
    if (!source.isConnected) throw new Error(translate(options, 'error.noExportContent'))
    const root = await sanitizePaxelExportDocumentDom(
      renderExportTemplate(parts),
      source.ownerDocument,
      pictures.createUrl,
    )
    // What the reader searched for is marked on screen only.
    for (const mark of root.querySelectorAll('mark[data-search-match-id]')) mark.replaceWith(...mark.childNodes)
    return { root, release: pictures.release }
  } catch (error) {
    pictures.release()
    throw error
  }
}

/** What the viewer shows as the text of one file that needs nothing else. It comes in pieces. */
export const buildPaxelRenderedHtmlDocument = async (request: CopyRequest) => {
  const { root, release } = await buildPaxelRenderedDomDocument(request)
  try {
    sharePictures(root)
    return ['<!doctype html>\n', ...(await inlineBlobUrls(root))]
  } finally {
    release()
  }
}
