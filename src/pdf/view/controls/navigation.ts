/*
 * Builds the pane with its two tabs and keeps it in step with the view's state. Both modes share
 * one list element, which is rebuilt only when the mode, the page count or the content has
 * changed. Clicks leave through the callbacks and come back as state in the next refresh; opening
 * an outline entry is the exception and redraws the list by itself. setOutline and
 * forgetThumbnails merely mark the list as outdated, so a refresh has to follow them.
 */
import type { Translator } from '../../../locales'
import { createElement } from '../elements'
import type { PdfState } from '../place/state'
import { countOutlineItems, type OutlineItem, visibleOutlineRows } from './outline'
import type { PdfThumbnails } from './thumbnails'

type Mode = PdfState['navigationMode']

interface NavigationSettings {
  document: Document
  translate: Translator
  /** Makes the pictures of the page list, if it shows any. */
  createThumbnails?(list: HTMLElement, onPicture: (page: number, url: string) => void): PdfThumbnails
  onMode(mode: Mode): void
  onPage(page: number): void
  onOutlineItem(item: OutlineItem): void
}

/**
 * What differs between the modes: the class of the list and the translation keys. The order of the
 * keys is the order of the tabs.
 */
const modes = {
  pages: { list: 'pdf-page-list', title: 'pdf.nav.pagesTitle', tab: 'pdf.nav.pagesTab' },
  outline: { list: 'pdf-outline-list', title: 'pdf.nav.outlineTitle', tab: 'pdf.nav.outlineTab' },
} as const

/** The pane beside the pages: a list of them, or the document's table of contents. */
export const createPdfNavigation = (settings: NavigationSettings) => {
  const { document, translate, onMode, onPage, onOutlineItem } = settings
  const create = <Name extends keyof HTMLElementTagNameMap>(
    name: Name,
    className = '',
    attributes: Record<string, string> = {},
    ...children: (Node | string)[]
  ) => createElement(document, name, className, attributes, ...children)

  const title = create('span')
  const count = create('strong')
  const tabs = (Object.keys(modes) as Mode[]).map(mode => {
    const text = translate(modes[mode].tab)
    const tab = create('button', '', { type: 'button', role: 'tab', title: text, 'aria-label': text }, text)
    tab.addEventListener('click', () => onMode(mode))
    return { mode, tab }
  })
  const tabList = create(
    'div',
    'pdf-nav-tabs',
    { role: 'tablist', 'aria-label': translate('pdf.nav.typeLabel') },
    ...tabs.map(({ tab }) => tab),
  )
  const list = create('div')
  const element = create('aside', 'pdf-nav-pane', {}, create('div', 'pdf-nav-head', {}, title, count), tabList, list)

  const showPicture = (page: number, url: string) => {
    const alt = translate('pdf.thumbnail.alt', { page })
    // Looks the slots up when the picture arrives. If the list shows the outline by then, nothing
    // matches and the picture is not shown.
    for (const slot of list.querySelectorAll(`[data-pdf-thumbnail-page="${page}"]`)) {
      slot.replaceChildren(create('img', '', { src: url, alt, loading: 'lazy' }))
    }
  }
  // Undefined when no pictures are wanted; the page buttons then keep their plain numbers.
  const thumbnails = settings.createThumbnails?.(list, showPicture)

  let outline: OutlineItem[] = []
  /** What the list was last built from: page changes only move the mark in it. */
  let built: { mode: Mode; pageCount: number } | undefined
  // Set when the content changed although mode and page count may be the same, which the
  // comparison with the last build would miss.
  let outdated = false
  // Where each mode was scrolled to, so that changing tabs and back returns to the same place.
  const positions: Record<Mode, number> = { pages: 0, outline: 0 }

  const createPageButton = (page: number) => {
    const thumb = create('span', 'pdf-page-thumb', {}, String(page))
    const label = create('span', 'pdf-page-label', {}, translate('pdf.nav.pageLabel', { page }))
    const button = create('button', 'pdf-page-button', { type: 'button' }, thumb, label)
    button.classList.toggle('pdf-page-button--with-thumbnail', thumbnails !== undefined)
    thumb.classList.toggle('pdf-page-thumb--thumbnail', thumbnails !== undefined)
    button.addEventListener('click', () => onPage(page))
    return button
  }
  const createOutlineButton = ({ item, depth }: { item: OutlineItem; depth: number }) => {
    // An entry without children gets no arrow; one with children gets an arrow that is turned
    // while it is open.
    const state = item.items.length ? (item.expanded ? ' pdf-outline-toggle--open' : '') : ' pdf-outline-toggle--empty'
    const toggle = create('span', `pdf-outline-toggle${state}`, { 'aria-hidden': 'true' })
    const name = create('span', 'pdf-outline-title', {}, item.title)
    const button = create('button', 'pdf-outline-button', { type: 'button' }, toggle, name)
    button.style.setProperty('--outline-depth', String(depth))
    toggle.addEventListener('click', event => {
      if (!item.items.length) return
      // Keeps the click from the button around it, which would jump to the entry's destination. An
      // entry without children returns earlier, so there the click does reach the button.
      event.stopPropagation()
      // Kept on the item itself, so it stays open or closed when the list is built again.
      item.expanded = !item.expanded
      // Called directly, because refresh sees the same mode and page count and would leave the
      // list as it is.
      renderPdfNavList('outline', built?.pageCount ?? 0)
    })
    button.addEventListener('click', () => onOutlineItem(item))
    return button
  }
  const renderPdfNavList = (mode: Mode, pageCount: number) => {
    // Read before the list is replaced, and stored for the mode that is leaving, not for the new
    // one.
    if (built) positions[built.mode] = list.scrollTop
    built = { mode, pageCount }
    outdated = false
    // The old slots are about to go, so the observer must let go of them before new ones are
    // filled.
    thumbnails?.leaveSlots()
    list.className = modes[mode].list
    if (mode === 'pages') {
      list.replaceChildren(...Array.from({ length: pageCount }, (_, index) => createPageButton(index + 1)))
      if (thumbnails) {
        // The slots come in page order, so index 0 is page 1.
        for (const [index, slot] of list.querySelectorAll('.pdf-page-thumb').entries()) thumbnails.fill(slot, index + 1)
      }
    } else {
      const rows = visibleOutlineRows(outline).map(createOutlineButton)
      const empty = create('div', 'pdf-outline-empty', {}, translate('pdf.nav.outlineEmpty'))
      list.replaceChildren(...(rows.length ? rows : [empty]))
    }
    // Only possible once the rows are there: an empty list has no height to scroll through.
    list.scrollTop = positions[mode]
  }
  const markPage = (page: number) => {
    list.querySelector('.pdf-page-button--active')?.classList.remove('pdf-page-button--active')
    // Relies on the list holding exactly one button per page, in order: page 3 is child 2. A page
    // outside the list marks nothing.
    list.children[page - 1]?.classList.add('pdf-page-button--active')
  }

  return {
    element,
    refresh({ navigationVisible, navigationMode: mode, page, pageCount }: PdfState) {
      element.hidden = !navigationVisible
      // A hidden pane builds nothing; an outdated list stays so until the pane is shown.
      if (!navigationVisible) return
      title.textContent = translate(modes[mode].title)
      count.textContent =
        mode === 'pages'
          ? translate('pdf.nav.pageCount', { count: pageCount })
          : translate('pdf.nav.itemCount', { count: countOutlineItems(outline) })
      for (const { mode: ofTab, tab } of tabs) {
        tab.classList.toggle('active', ofTab === mode)
        tab.setAttribute('aria-selected', String(ofTab === mode))
      }
      if (outdated || built?.mode !== mode || built.pageCount !== pageCount) renderPdfNavList(mode, pageCount)
      if (mode === 'pages') markPage(page)
    },
    setOutline(items: OutlineItem[]) {
      outline = items
      outdated = true
    },
    /** The pages were turned: their pictures are drawn anew. */
    forgetThumbnails() {
      thumbnails?.forget()
      // Without pictures the page list does not depend on the rotation and need not be rebuilt.
      outdated = thumbnails !== undefined
    },
    release() {
      // Stops watching first, then drops the pictures; a drawing still under way finds itself
      // unwanted and is discarded.
      thumbnails?.leaveSlots()
      thumbnails?.forget()
    },
  }
}
