// DOCX packages as pages: a worker reads them, this module puts the pages into an element.

import type { Batch, ConversionOptions, PagePart } from '../model'
import { readBatches } from './batches'
import { docxStyle } from './docx-style'
import { type BuiltTabs, buildElement } from './element-builder'
import { setTabStops } from './tab-stops'

export interface DocxConverterOptions extends Omit<ConversionOptions, 'prefix'> {
  useWorker: boolean
  workerUrl?: string
  /** Longest silence of the worker in milliseconds. */
  workerTimeout: number
  /** "render" tells that the first page can be read, "done" that all of them can. */
  progress?(event: { phase: 'render' | 'done' }): void
}

export const defaultOptions: DocxConverterOptions = {
  useWorker: false,
  workerTimeout: 30_000,
  darkMode: false,
  reviewMode: 'all',
  breakPages: true,
  fixedPageHeight: false,
  ignoreLastRenderedPageBreak: true,
  externalLinkPolicy: 'block',
  externalResourcePolicy: 'block',
}

const renderings = new WeakMap<Element, { dispose(): void }>()
let renderingCount = 0

/** Releases what a document holds outside its elements, and ends its rendering. Never throws. */
export const disposeRenderedDocument = (target: Element) => {
  renderings.get(target)?.dispose()
  renderings.delete(target)
}

const styleElement = (page: Document, css: string) => {
  const style = page.createElement('style')
  style.textContent = css
  return style
}

/** Registers embedded fonts on the document: within a shadow root they would not apply. Answers their removal. */
const addFonts = async (page: Document, fonts: Batch['fonts']) => {
  const faces = fonts.map(({ family, data, weight, style }) => new FontFace(family, data, { weight, style }))
  // A damaged font leaves its text to the next one in the list.
  const loaded = await Promise.all(faces.map(face => face.load().catch(() => undefined)))
  for (const face of loaded) if (face) page.fonts.add(face)
  return () => {
    for (const face of loaded) if (face) page.fonts.delete(face)
  }
}

/**
 * Shows a package in an element, and settles once all pages stand there. Rejects, with nothing left behind, when the
 * package is damaged; with an "AbortError" when it is disposed of before its end.
 */
export const renderAsync = async (
  bytes: ArrayBuffer,
  target: HTMLElement,
  _styleTarget?: HTMLElement,
  given: Partial<DocxConverterOptions> = {},
) => {
  disposeRenderedDocument(target)
  const options = { ...defaultOptions, ...given }
  const page = target.ownerDocument
  const prefix = `docx${++renderingCount}-`
  const urls = new Map<number, string>()
  const releases = [
    () => {
      for (const url of urls.values()) URL.revokeObjectURL(url)
    },
  ]
  const abort = new AbortController()
  const rendering = {
    dispose() {
      abort.abort()
      for (const release of releases.splice(0)) release()
    },
  }
  renderings.set(target, rendering)

  const wrapper = page.createElement('div')
  wrapper.className = 'docx-wrapper'
  const places: Record<PagePart['to'], Element> = { document: wrapper, page: wrapper, text: wrapper }
  const measured: BuiltTabs[] = []

  const appendBatch = async ({ parts, css, pictures, fonts }: Batch) => {
    if (fonts.length) releases.push(await addFonts(page, fonts))
    if (abort.signal.aborted) return
    for (const [id, data] of pictures) urls.set(id, URL.createObjectURL(data))
    if (css) wrapper.before(styleElement(page, css))
    for (const { to, nodes } of parts) {
      for (const node of nodes) {
        const element = typeof node === 'string' ? node : buildElement(node, page, id => urls.get(id), measured)
        places[to].append(element)
        if (typeof element === 'string' || to === 'text') continue
        if (to === 'document') places.page = element
        else if (element.localName === 'article') places.text = element
      }
    }
    if (!measured.length) return
    const sheet = places.page as HTMLElement
    setTabStops(measured.splice(0), sheet.getBoundingClientRect().width / sheet.offsetWidth || 1)
  }

  try {
    target.append(styleElement(page, docxStyle), wrapper)
    let isFirst = true
    await readBatches(bytes, { ...options, prefix }, abort.signal, async batch => {
      await appendBatch(batch)
      if (isFirst) options.progress?.({ phase: 'render' })
      isFirst = false
    })
    const sheets = String(wrapper.querySelectorAll('section.docx').length)
    for (const count of wrapper.querySelectorAll('.docx-page-count')) count.textContent = sheets
    options.progress?.({ phase: 'done' })
  } catch (error) {
    disposeRenderedDocument(target)
    target.replaceChildren()
    throw error
  }
}
