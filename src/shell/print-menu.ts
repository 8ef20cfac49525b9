/*
 * Builds a print button and the two-item menu that opens from it. Whether the menu is open lives
 * only in the wrapper's `data-open`: the shell's stylesheet shows the panel by it, and the click
 * and key handlers read it back. Each change goes through `setOpen`, which keeps the button's
 * `aria-expanded` in step. What the two items run comes from the caller's `actions`.
 */
import type { Translator } from '../locales'
import { createPart } from './elements'
import { createControl } from './toolbar-control'

interface PrintActions {
  print(): unknown
  printWithMask(): unknown
}

/** The print button and its menu, which closes when the focus leaves it. */
export const createPrintMenu = (page: Document, t: Translator, disabled: boolean, actions: PrintActions) => {
  const menu = createPart(page, 'paxel-web-print-menu', 'toolbar-group')
  // `opener` is declared further down, which works because this only runs from event handlers,
  // after the menu is built. Until the first call `data-open` is absent, which counts as closed,
  // so the first click opens the menu.
  const setOpen = (open: boolean) => {
    menu.dataset.open = String(open)
    opener.setAttribute('aria-expanded', String(open))
  }
  const opener = createControl(
    page,
    { key: 'print', text: t('toolbar.print'), title: t('toolbar.printTitle'), disabled },
    () => setOpen(menu.dataset.open !== 'true'),
  )
  opener.setAttribute('aria-haspopup', 'menu')

  const panel = page.createElement('div')
  panel.className = 'paxel-web-print-menu-panel'
  panel.setAttribute('role', 'menu')
  const addItem = (key: string, text: string, title: string, action: () => unknown) => {
    const item = createControl(page, { key, text, label: text, title, disabled }, () => {
      // The focus would go with the item.
      opener.focus({ preventScroll: true })
      setOpen(false)
      return action()
    })
    item.setAttribute('role', 'menuitem')
    panel.append(item)
  }
  addItem('print-direct', t('toolbar.printDirect'), t('toolbar.printTitle'), actions.print)
  addItem('print-mask', t('toolbar.printMask'), t('toolbar.printMaskTitle'), actions.printWithMask)

  // `focusout` bubbles, so this also hears moves between the button and its items; those stay
  // inside and leave the menu open. When the focus goes nowhere, `relatedTarget` is null,
  // `contains(null)` is false and the menu closes.
  menu.addEventListener('focusout', ({ relatedTarget }) => {
    if (!menu.contains(relatedTarget as Node | null)) setOpen(false)
  })
  menu.addEventListener('keydown', event => {
    const { key, target } = event
    const items = [...panel.querySelectorAll('button')]
    const step = { ArrowDown: 1, ArrowUp: -1 }[key]
    // Keys the menu has no use for, such as Tab and Enter, return before `preventDefault` and keep
    // their usual effect. So do arrows and Escape while the menu is closed.
    if (menu.dataset.open !== 'true' || (!step && key !== 'Escape')) return
    event.preventDefault()
    if (step) {
      const from = items.indexOf(target as HTMLButtonElement)
      // Adding the length keeps the index from going negative, so the focus wraps around. With two
      // items, ArrowUp on the first gives (0 - 1 + 2) % 2 = 1, the last. On the opener `indexOf`
      // gives -1, and ArrowDown gives (-1 + 1 + 2) % 2 = 0, the first.
      items[(from + step + items.length) % items.length]?.focus()
    } else {
      opener.focus()
      setOpen(false)
    }
  })
  menu.append(opener, panel)
  return menu
}
