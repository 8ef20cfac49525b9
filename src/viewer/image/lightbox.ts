import type { Translator } from '../../locales'

/** Shows a picture over everything else, until Escape, the close button or a click beside it. */
export const createImageLightbox = (page: Document, source: string, t: Translator) => {
  const overlay = page.createElement('div')
  overlay.className = 'image-lightbox'
  overlay.setAttribute('role', 'dialog')
  overlay.setAttribute('aria-modal', 'true')
  overlay.setAttribute('aria-label', t('image.lightbox.alt'))
  const picture = overlay.appendChild(page.createElement('img'))
  picture.alt = t('image.lightbox.alt')
  picture.src = source
  const button = overlay.appendChild(page.createElement('button'))
  button.type = 'button'
  button.textContent = '×'
  button.setAttribute('aria-label', t('image.lightbox.close'))
  let isOpen = false
  let trigger: HTMLElement | undefined

  const setOpen = (open: boolean) => {
    isOpen = open
    overlay.dataset.open = String(open)
    overlay.setAttribute('aria-hidden', String(!open))
  }
  const close = () => {
    if (!isOpen) return
    setOpen(false)
    if (trigger?.isConnected) trigger.focus({ preventScroll: true })
    trigger = undefined
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (!isOpen || (event.key !== 'Escape' && event.key !== 'Tab')) return
    // Nothing but the close button takes the focus as long as the picture covers the rest.
    event.preventDefault()
    if (event.key === 'Escape') close()
  }

  setOpen(false)
  button.addEventListener('click', close)
  overlay.addEventListener('click', ({ target }) => {
    if (target === overlay) close()
  })
  page.addEventListener('keydown', onKeyDown)
  return {
    element: overlay,
    /** The focus returns to the trigger afterwards. */
    open(from?: HTMLElement) {
      trigger = from ?? (page.activeElement instanceof HTMLElement ? page.activeElement : undefined)
      setOpen(true)
      button.focus({ preventScroll: true })
    },
    destroy() {
      button.removeEventListener('click', close)
      page.removeEventListener('keydown', onKeyDown)
      overlay.remove()
    },
  }
}
