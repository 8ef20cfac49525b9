// Puts the pieces of a document into an element, as they arrive.

import type { DocumentLinkPolicy } from '../../viewer'
import type { Batch, PagePart } from '../model'
import { docxStyle } from './docx-style'
import { buildElement, type UnfinishedElements } from './element-builder'
import { createTabSetter } from './tab-stops'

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

/** Longest wait for a font, in milliseconds; what comes later finds the text already there. */
const fontPatience = 300

/** Settles when the fonts have come that the text on the page has just asked for. */
const fontsLoaded = (page: Document) =>
  Promise.race([page.fonts.ready, new Promise(resolve => setTimeout(resolve, fontPatience))])

const visible = 'img, svg, canvas, table, math'

export const createPageWriter = (target: HTMLElement, policy: DocumentLinkPolicy) => {
  const page = target.ownerDocument
  const wrapper = page.createElement('div')
  wrapper.className = 'docx-wrapper'
  wrapper.setAttribute('aria-busy', 'true')
  target.append(styleElement(page, docxStyle), wrapper)

  const urls = new Map<number, string>()
  const releases: (() => void)[] = []
  const tabs = createTabSetter(target)
  const places: Record<PagePart['to'], Element> = { document: wrapper, page: wrapper, text: wrapper }
  let removeFonts = () => {}
  let embedded: Batch['fonts'] = []
  let isReadable = false
  let isReleased = false

  const appendPart = ({ to, nodes }: PagePart, unfinished: UnfinishedElements) => {
    for (const node of nodes) {
      const element = typeof node === 'string' ? node : buildElement(node, page, id => urls.get(id), unfinished)
      places[to].append(element)
      if (typeof element === 'string' || to === 'text') continue
      if (to === 'document') places.page = element
      else if (element.localName === 'article') places.text = element
    }
  }

  /** Web pages that stand in the text. */
  const showWebPages = async (webPages: UnfinishedElements['webPages']) => {
    if (!webPages.length) return
    const { showHeldWebPage } = await import('./held-web-page')
    for (const { holder, bytes } of webPages) {
      const release = await showHeldWebPage(holder, bytes, policy)
      if (isReleased) return release()
      releases.push(release)
    }
  }

  return {
    async append({ parts, css, pictures, fonts }: Batch) {
      if (fonts.length) {
        embedded = fonts
        removeFonts = await addFonts(page, fonts)
      }
      if (isReleased) return removeFonts()
      for (const [id, data] of pictures) urls.set(id, URL.createObjectURL(data))
      if (css) wrapper.before(styleElement(page, css))
      const unfinished: UnfinishedElements = { tabs: [], webPages: [] }
      for (const part of parts) appendPart(part, unfinished)
      await showWebPages(unfinished.webPages)
      if (isReleased) return
      const measured = unfinished.tabs
      // Tabs are measured in the font that the text will have. Asking for a size makes the page look for its fonts.
      if (!isReadable && measured.length && wrapper.offsetHeight && page.fonts.status === 'loading') {
        await fontsLoaded(page)
        if (isReleased) return
      }
      if (isReadable) tabs.setWhenNear(measured)
      else tabs.set(measured)
      isReadable ||= wrapper.textContent!.trim() !== '' || wrapper.querySelector(visible) !== null
    },
    /** Whether there is something to read yet. */
    isReadable: () => isReadable,
    /** Writes what is only known at the end. */
    finish() {
      const count = String(wrapper.querySelectorAll('section.docx').length)
      for (const place of wrapper.querySelectorAll('.docx-page-count')) place.textContent = count
      wrapper.removeAttribute('aria-busy')
    },
    /** Brings every page into its final looks, also those that nobody has seen. */
    complete: tabs.setAll,
    /** The document's own fonts as a style element: those of the page don't go with a copy. */
    writeFonts(createUrl: (font: Blob) => string) {
      const rules = embedded.map(({ family, weight, style, data }) => {
        const name = family.replace(/[^\p{L}\p{N} _-]/gu, sign => `\\${sign.codePointAt(0)!.toString(16)} `)
        const url = createUrl(new Blob([data], { type: 'font/sfnt' }))
        return `@font-face{font-family:"${name}";font-weight:${weight};font-style:${style};src:url("${url}")}`
      })
      return rules.length ? `<style>${rules.join('')}</style>` : ''
    },
    /** Gives back what the document holds outside its elements. */
    release() {
      isReleased = true
      tabs.stop()
      removeFonts()
      for (const end of releases) end()
      for (const url of urls.values()) URL.revokeObjectURL(url)
    },
  }
}
