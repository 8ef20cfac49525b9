/*
 * Mounts the viewer with the Word renderer alone and leaves the viewer and a way to its scroller
 * on window, for scripts that drive the page.
 */
import { mountViewer } from '../../src/shell'
import { findScrollContainer } from '../../src/viewer'
import { wordRendererPackage } from '../../src/word/package'

// An embedding page, whose reader searches and scrolls.
const container = document.body.appendChild(document.createElement('div'))
container.style.cssText = 'position:fixed;top:0;right:0;bottom:0;left:0'
const viewer = mountViewer(container, {
  url: '/document/content',
  filename: 'long.docx',
  options: { renderers: wordRendererPackage, locale: 'en' },
  onStateChange({ ready }) {
    if (ready) document.title = 'office-ready'
  },
})
/**
 * Searches at each call, since the rendered content may not be there yet when the page starts.
 */
const getScroller = () => findScrollContainer(container.shadowRoot!.querySelector('.file-render'))
Object.assign(window, { viewer, getScroller })
