import type { SheetListEntry } from '../protocol'

/** The strip of sheet tabs. Hidden sheets have none, unless all are hidden. */
export const createTabs = (strip: HTMLElement, onSelect: (sheet: number) => void) => {
  const page = strip.ownerDocument
  let buttons = new Map<number, HTMLButtonElement>()

  /** Scrolls the strip until a tab is in its middle; the page around it stays where it is. */
  const bringIntoView = (sheet: number) =>
    // Once the strip is laid out anyway.
    requestAnimationFrame(() => {
      const tab = buttons.get(sheet)
      if (!tab) return
      const left = tab.offsetLeft - strip.offsetLeft - (strip.clientWidth - tab.offsetWidth) / 2
      strip.scrollTo({ left, behavior: 'smooth' })
    })
  const createTab = ({ id, name }: SheetListEntry) => {
    const tab = page.createElement('button')
    tab.type = 'button'
    tab.className = 'sheet-tab'
    tab.title = tab.textContent = name
    tab.addEventListener('click', () => {
      onSelect(id)
      // Its sheet may show already, and then nobody else does.
      bringIntoView(id)
    })
    return tab
  }
  return {
    setSheets(sheets: readonly SheetListEntry[]) {
      const visible = sheets.filter(({ hidden }) => !hidden)
      buttons = new Map((visible.length ? visible : sheets).map(sheet => [sheet.id, createTab(sheet)]))
      strip.replaceChildren(...buttons.values())
    },
    setCurrent(sheet: number) {
      for (const [id, tab] of buttons) {
        tab.classList.toggle('active', id === sheet)
        tab.setAttribute('aria-pressed', String(id === sheet))
      }
      bringIntoView(sheet)
    },
  }
}
