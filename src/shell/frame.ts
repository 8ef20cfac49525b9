import { injectStyleText, isShadowRoot, type ViewerOptions } from '../viewer'
import { createPart } from './elements'
import { createMountRoot } from './mount-root'
import { createSourceStatus } from './source-status'
import { shellStyle } from './style'

/** Builds the elements of the shell in a container: the toolbar, the area of the document, and a word on its state. */
export const createFrame = (container: HTMLElement, options: ViewerOptions | undefined) => {
  const page = container.ownerDocument
  const { root, boundary } = createMountRoot(container, options)
  root.replaceChildren()
  const style = injectStyleText(root, shellStyle, { adoptedStyleSheet: isShadowRoot(root) })
  const shell = createPart(page, 'paxel-web-shell', 'shell')
  const toolbar = createPart(page, 'paxel-web-toolbar', 'toolbar')
  const content = createPart(page, 'paxel-web-content', 'content')
  content.dataset.viewerScrollContainer = 'true'
  shell.append(toolbar, content)
  root.appendChild(shell)
  return {
    page,
    shell,
    toolbar,
    content,
    updateStatus: createSourceStatus(shell, content),
    destroy() {
      style.remove()
      // Another shell may have been built in its place.
      if (shell.parentNode === root) root.replaceChildren()
      boundary?.remove()
    },
  }
}
