// What stands around the pages: a notice while the file is read, and the room that is left for them.

import type { Translator } from '../../locales'

const createElement = (page: Document, className: string, ...children: (Node | string)[]) => {
  const element = page.createElement('div')
  element.className = className
  element.append(...children)
  return element
}

export const createSurroundings = (page: Document, translate: Translator) => {
  const dot = createElement(page, 'ppt-binary-loading-dot')
  const loading = createElement(page, 'ppt-binary-loading', dot, translate('presentation.ppt.state.loading'))
  loading.setAttribute('role', 'status')
  loading.setAttribute('aria-live', 'polite')
  const place = createElement(page, 'ppt-binary-mount')
  const shell = createElement(page, 'ppt-binary-shell', loading, place)
  shell.dataset.viewerZoomProvider = 'ppt'
  shell.setAttribute('aria-busy', 'true')
  return {
    shell,
    /** Where the pages go. */
    place,
    showReady() {
      // It stays among the elements: by their order a reader's place is found again.
      loading.hidden = true
      loading.replaceChildren()
      shell.removeAttribute('aria-busy')
    },
  }
}

/** The room for pages in the target and in what scrolls it, without what the shell leaves free around them. */
export const measureRoom = (shell: HTMLElement, target: HTMLElement, scroller: HTMLElement | undefined) => {
  const view = target.ownerDocument.defaultView!
  const { paddingLeft, paddingRight, paddingTop, paddingBottom } = view.getComputedStyle(shell)
  const without = (length: number, ...spaces: string[]) =>
    Math.max(
      0,
      spaces.reduce((rest, space) => rest - (Number.parseFloat(space) || 0), length),
    )
  return {
    width: without(target.clientWidth, paddingLeft, paddingRight),
    height: without(scroller?.clientHeight ?? view.innerHeight, paddingTop, paddingBottom),
  }
}
