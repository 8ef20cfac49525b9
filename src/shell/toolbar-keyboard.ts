import { isElement } from './elements'
import { toolbarKeyOf } from './toolbar-focus'

const isSpaceKey = ({ code, key }: KeyboardEvent) => code === 'Space' || key === ' ' || key === 'Spacebar'

/**
 * Lets Space press the toolbar's buttons although the button under the key may be another one when it is released: what
 * counts is its key. Tab, Escape, a pointer press or leaving the window take the press back. Answers how to stop.
 */
export const bindToolbarKeyboard = (toolbar: HTMLElement) => {
  const page = toolbar.ownerDocument
  let armed: { key: string } | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  const disarm = () => {
    armed = undefined
  }

  /** The key of the button that an event of the Space key means. */
  const pressedKey = (event: KeyboardEvent) => {
    const { target, defaultPrevented, isComposing, altKey, ctrlKey, metaKey } = event
    if (!isSpaceKey(event) || defaultPrevented || isComposing || altKey || ctrlKey || metaKey) return undefined
    return isElement(target, 'button') && !target.disabled ? toolbarKeyOf(target) : undefined
  }
  const onDocumentKeyDown = (event: KeyboardEvent) => {
    if (isSpaceKey(event) || event.key === 'Tab' || event.key === 'Escape') disarm()
  }
  const onDocumentKeyUp = (event: KeyboardEvent) => {
    if (!isSpaceKey(event)) return
    const released = armed
    clearTimeout(timer)
    timer = setTimeout(() => {
      if (armed === released) disarm()
    }, 0)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    const key = pressedKey(event)
    if (key === undefined) return
    event.preventDefault()
    armed = { key }
  }
  const onKeyUp = (event: KeyboardEvent) => {
    if (!isSpaceKey(event)) return
    const released = armed
    disarm()
    if (!released || pressedKey(event) !== released.key) return
    event.preventDefault()
    ;(event.target as HTMLButtonElement).click()
  }

  page.addEventListener('keydown', onDocumentKeyDown, true)
  page.addEventListener('keyup', onDocumentKeyUp, true)
  page.addEventListener('pointerdown', disarm, true)
  page.defaultView?.addEventListener('blur', disarm)
  toolbar.addEventListener('keydown', onKeyDown)
  toolbar.addEventListener('keyup', onKeyUp)
  return () => {
    disarm()
    clearTimeout(timer)
    page.removeEventListener('keydown', onDocumentKeyDown, true)
    page.removeEventListener('keyup', onDocumentKeyUp, true)
    page.removeEventListener('pointerdown', disarm, true)
    page.defaultView?.removeEventListener('blur', disarm)
    toolbar.removeEventListener('keydown', onKeyDown)
    toolbar.removeEventListener('keyup', onKeyUp)
  }
}
