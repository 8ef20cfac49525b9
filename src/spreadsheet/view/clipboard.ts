/** Rows of texts as other spreadsheets take them: tabs between fields, quotes around what would break a line. */
export const toTabSeparated = (rows: readonly (readonly string[])[]) =>
  rows
    .map(row => row.map(text => (/[\t\r\n"]/.test(text) ? `"${text.replace(/"/g, '""')}"` : text)).join('\t'))
    .join('\n')

/** The element that has the focus. Of one in a shadow root, the page only knows the root's host. */
const findFocused = (page: Document) => {
  let focused = page.activeElement
  while (focused?.shadowRoot?.activeElement) focused = focused.shadowRoot.activeElement
  return focused
}

/** The way of pages that may not use the clipboard directly. */
const copyWithTextArea = (page: Document, text: string) => {
  if (!page.body || typeof page.execCommand !== 'function') return false
  const focused = findFocused(page)
  const area = page.createElement('textarea')
  area.value = text
  area.readOnly = true
  area.setAttribute('aria-hidden', 'true')
  area.style.cssText =
    'position:fixed;left:0;top:0;width:1px;height:1px;padding:0;border:0;opacity:0;pointer-events:none'
  page.body.appendChild(area)
  try {
    area.focus({ preventScroll: true })
    area.select()
    return page.execCommand('copy')
  } finally {
    area.remove()
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true })
  }
}

/** Answers whether the text is in the clipboard now. */
export const copyTextToClipboard = async (page: Document, text: string) => {
  const view = page.defaultView
  if (view?.isSecureContext && typeof view.navigator.clipboard?.writeText === 'function') {
    try {
      await view.navigator.clipboard.writeText(text)
      return true
    } catch {
      // Not allowed here; the other way may be.
    }
  }
  return copyWithTextArea(page, text)
}
