import { createToolbarButton } from './elements'
import { setToolbarKey } from './toolbar-focus'

export const iconButton = 'paxel-web-icon-button'

interface ControlLook {
  /** What the control is known by when the toolbar is drawn again. */
  key: string
  title: string
  /** What it shows, where that is not its title. */
  text?: string
  /** What a screen reader calls it, where that is not its title. */
  label?: string
  className?: string
  disabled: boolean
}

export const createControl = (page: Document, look: ControlLook, action: () => unknown) => {
  const { key, title, text = title, label = title, className = '', disabled } = look
  const button = createToolbarButton(page, text, className, action)
  button.title = title
  button.setAttribute('aria-label', label)
  button.disabled = disabled
  setToolbarKey(button, key)
  return button
}
