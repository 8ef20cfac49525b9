/*
 * Creates all elements of the spreadsheet view in one call and hands back those that change later,
 * so callers needn't search the tree for them. Pieces are made from the inside out by two small
 * helpers and end up in one root, which the caller has to put into the page. The loading card,
 * error and badge start with the `hidden` class, which `toggleHidden` sets or takes away.
 */
import type { Translator } from '../../locales'
import type { EffectiveTheme } from '../../viewer'

/** Builds the view's element tree. Class names and attributes are what pages around it style and look for. */
export const createViewElements = (page: Document, translate: Translator, theme: EffectiveTheme) => {
  const create = (className: string, children: Node[] = [], tag = 'div') => {
    const element = page.createElement(tag)
    if (className) element.className = className
    element.append(...children)
    return element
  }
  // Content goes in as a text node, so a translation that holds `<` or `&` shows these as they
  // are.
  const text = (tag: string, content: string, className = '') => create(className, [page.createTextNode(content)], tag)

  const loadingTitle = text('strong', translate('spreadsheet.loading.title'))
  loadingTitle.dataset.loadingTitle = 'true'
  const loading = create('loading hidden', [
    create('loading-card', [
      text('div', 'XLSX', 'loading-brand'),
      create('loading-copy', [
        text('span', translate('spreadsheet.loading.kicker'), 'loading-kicker'),
        loadingTitle,
        text('p', translate('spreadsheet.loading.hint')),
      ]),
      create('loading-spinner', [], 'span'),
    ]),
  ])
  // Empty with its role set, so that a message put in later is announced by screen readers.
  const error = create('error hidden')
  error.setAttribute('role', 'alert')

  const badgeSummary = create('sheet-loading-summary', [], 'span')
  const badge = create('sheet-loading hidden', [
    create('sheet-loading-dot', [], 'span'),
    text('span', translate('spreadsheet.loading.streaming')),
    badgeSummary,
  ])
  const target = create('table-target')
  const layer = create('excel-image-layer')
  const imageViewport = create('excel-image-viewport hidden', [layer])
  const tableHost = create('table-host', [target, imageViewport])
  const wrapper = create('table-wrapper', [badge, tableHost])

  const tabs = create('btn-group')
  tabs.setAttribute('aria-label', translate('spreadsheet.tabs.ariaLabel'))
  const summary = create('summary')
  const toolbar = create('toolbar', [tabs, summary])

  const image = page.createElement('img')
  image.alt = translate('image.lightbox.alt')
  // Images can be dragged by default; pressing and moving the pointer would otherwise start the
  // browser's own drag.
  image.draggable = false
  const close = page.createElement('button')
  // A button without a type submits the form around it, if there is one.
  close.type = 'button'
  close.textContent = '×'
  close.setAttribute('aria-label', translate('image.lightbox.close'))
  const lightbox = create('excel-image-lightbox', [image, close])
  // `data-open` and `aria-hidden` both say that it is closed; code that opens it must change the
  // two together.
  lightbox.dataset.open = 'false'
  lightbox.setAttribute('role', 'dialog')
  lightbox.setAttribute('aria-modal', 'true')
  lightbox.setAttribute('aria-hidden', 'true')

  const root = create('excel-wrapper', [loading, error, wrapper, toolbar, lightbox])
  root.dataset.paxelSpreadsheetRoot = 'true'
  root.dataset.spreadsheetTheme = theme
  root.dataset.viewerSearchProvider = 'spreadsheet'
  root.dataset.viewerZoomProvider = 'xlsx'
  return {
    root,
    loading,
    loadingTitle,
    error,
    wrapper,
    badge,
    badgeSummary,
    tableHost,
    target,
    imageViewport,
    layer,
    tabs,
    summary,
    lightbox: { element: lightbox, image, close },
  }
}

/**
 * Follows from the returned object, so an element added there is in the type as well.
 */
export type ViewElements = ReturnType<typeof createViewElements>

/**
 * `hidden` is passed as the forced state, so repeating a call changes nothing.
 */
export const toggleHidden = (element: Element, hidden: boolean) => void element.classList.toggle('hidden', hidden)
