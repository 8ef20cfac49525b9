// What stands around the slides: a notice while they load, and the button that starts the slideshow.

import type { Translator } from '../../locales'
import type { SlideshowState } from './slideshow'

/** The elements around the slides, and what they show. */
export const createSurroundings = (page: Document, translate: Translator) => {
  const create = <Tag extends keyof HTMLElementTagNameMap>(
    tag: Tag,
    className: string,
    ...children: (Node | string)[]
  ) => {
    const element = page.createElement(tag)
    element.className = className
    element.append(...children)
    return element
  }
  const loading = create(
    'div',
    'pptx-loading',
    create('span', 'pptx-loading-dot'),
    create('span', '', translate('presentation.state.loading')),
  )
  loading.setAttribute('aria-live', 'polite')
  const label = create('span', '', translate('presentation.slideshow.start'))
  const button = create(
    'button',
    'pptx-slideshow-button',
    create('span', 'pptx-slideshow-button-glyph', '▶'),
    label,
    create('span', 'pptx-slideshow-button-key', 'F5 / P'),
  )
  button.type = 'button'
  button.hidden = true
  const surface = create('div', 'pptx-render-surface is-loading')
  const shell = create('div', 'pptx-viewer-shell', loading, button, surface)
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
