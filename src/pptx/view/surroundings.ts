// What stands around the slides: a notice while they load, and the button that starts the slideshow.

import type { Translator } from '../../locales'
import { createElement } from './elements'
import type { SlideshowState } from './slideshow'

/** The elements around the slides, and what they show. */
export const createSurroundings = (page: Document, translate: Translator) => {
  const loading = createElement(
    page,
    'div',
    'pptx-loading',
    createElement(page, 'span', 'pptx-loading-dot'),
    createElement(page, 'span', '', translate('presentation.state.loading')),
  )
  loading.setAttribute('aria-live', 'polite')
  const label = createElement(page, 'span', '', translate('presentation.slideshow.start'))
  const button = createElement(
    page,
    'button',
    'pptx-slideshow-button',
    createElement(page, 'span', 'pptx-slideshow-button-glyph', '▶'),
    label,
    createElement(page, 'span', 'pptx-slideshow-button-key', 'F5 / P'),
  )
  button.type = 'button'
  button.setAttribute('aria-pressed', 'false')
  button.hidden = true
  const surface = createElement(page, 'div', 'pptx-render-surface is-loading')
  const shell = createElement(page, 'div', 'pptx-viewer-shell', loading, button, surface)
  shell.dataset.viewerZoomProvider = 'pptx'
  return {
    shell,
    surface,
    button,
    showReady() {
      // It stays among the elements: by their order a reader's place is found again.
      loading.hidden = true
      surface.classList.remove('is-loading')
      button.hidden = false
    },
    showSlideshow({ active }: SlideshowState) {
      button.setAttribute('aria-pressed', String(active))
      label.textContent = translate(active ? 'presentation.slideshow.exit' : 'presentation.slideshow.start')
    },
  }
}
