import type { PlacedImage } from '../protocol'
import type { ViewElements } from './elements'

/** Shows one picture over the whole view, and gives the focus back when it closes. */
export const createLightbox = ({ element, image, close }: ViewElements['lightbox']) => {
  const page = element.ownerDocument
  let focused: HTMLElement | undefined

  const isOpen = () => element.dataset.open === 'true'
  const setOpen = (open: boolean) => {
    element.dataset.open = String(open)
    element.setAttribute('aria-hidden', String(!open))
  }
  const closeLightbox = () => {
    if (!isOpen()) return
    setOpen(false)
    delete element.dataset.imageId
    if (focused?.isConnected) focused.focus({ preventScroll: true })
    focused = undefined
  }
  const onClick = (event: Event) => {
    if (event.target === element || event.target === close) closeLightbox()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || !isOpen()) return
    event.preventDefault()
    closeLightbox()
  }
  element.addEventListener('click', onClick)
  page.addEventListener('keydown', onKeyDown)

  return {
    open({ id, src }: PlacedImage) {
      // Inside a shadow root the page only knows the root's host as focused.
      const active = (element.getRootNode() as Document | ShadowRoot).activeElement
      focused = active instanceof HTMLElement ? active : undefined
      image.src = src
      element.dataset.imageId = id
      setOpen(true)
      // It must be visible at once, and not fade in, to take the focus.
      close.focus({ preventScroll: true })
    },
    destroy() {
      closeLightbox()
      element.removeEventListener('click', onClick)
      page.removeEventListener('keydown', onKeyDown)
    },
  }
}
