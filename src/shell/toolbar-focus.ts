import { isElement } from './elements'

const keyAttribute = 'data-viewer-toolbar-key'

/** Names a control, so that it is known again when the toolbar was drawn anew. */
export const setToolbarKey = (control: Element, key: string) => control.setAttribute(keyAttribute, key)
export const toolbarKeyOf = (control: Element | null | undefined) => control?.getAttribute(keyAttribute) ?? undefined

const isFocusable = (control: HTMLElement) => !control.matches(':disabled') && control.getClientRects().length > 0

const makeFocused = (element: HTMLElement) => {
  element.tabIndex = -1
  element.focus({ preventScroll: true })
}

/** Notes caret and selection of a text field; the answer puts them into another one. */
const keepSelection = (element: Element) => {
  if (!isElement(element, 'input')) return undefined
  const { selectionStart, selectionEnd, selectionDirection } = element
  if (selectionStart === null) return undefined
  return (field: HTMLElement) =>
    (field as HTMLInputElement).setSelectionRange(selectionStart, selectionEnd, selectionDirection ?? undefined)
}

/**
 * Carries the focus over changes of the toolbar. Call the answer before a change, and what it answers after it: the
 * focus returns to the same control or, unless it has to `stay`, to its nearest neighbour that takes it. Until then the
 * toolbar itself holds it.
 */
export const createToolbarFocusKeeper = (toolbar: HTMLElement, content: HTMLElement) => {
  let parkedKey: string | undefined
  const getControls = () => [...toolbar.querySelectorAll<HTMLElement>(`[${keyAttribute}]`)]
  const getActive = () => (toolbar.getRootNode() as Partial<DocumentOrShadowRoot>).activeElement

  return () => {
    const active = getActive()
    const key = active === toolbar ? parkedKey : toolbar.contains(active ?? null) ? toolbarKeyOf(active) : undefined
    parkedKey = undefined
    if (!active || !key) return () => {}
    const index = getControls().indexOf(active as HTMLElement)
    const restoreSelection = keepSelection(active)

    return (stay: boolean) => {
      if (!toolbar.isConnected) return
      if (toolbar.hidden) return makeFocused(content)
      const controls = getControls()
      const same = controls.find(control => toolbarKeyOf(control) === key)
      if (same && isFocusable(same)) {
        if (same === getActive()) return
        same.focus({ preventScroll: true })
        restoreSelection?.(same)
        return
      }
      const start = same ? controls.indexOf(same) : Math.max(index, 0)
      const neighbours = [...controls.slice(start), ...controls.slice(0, start).reverse()]
      const next = stay ? undefined : neighbours.find(isFocusable)
      if (next) return next.focus({ preventScroll: true })
      parkedKey = key
      makeFocused(toolbar)
    }
  }
}
