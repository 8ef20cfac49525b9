/*
 * Mounts the viewer with the Word and PDF renderers for bench/output.mjs, which gives the file
 * name in the address, waits for the title and then exports or prints.
 */
import { pdfRendererPackage } from '../../src/pdf/package'
import { mountViewer } from '../../src/shell'
import { wordRendererPackage } from '../../src/word/package'

// An embedding page, whose reader takes documents along.
const container = document.body.appendChild(document.createElement('div'))
container.style.cssText = 'position:fixed;top:0;right:0;bottom:0;left:0'
const viewer = mountViewer(container, {
  url: '/document/content',
  filename: new URLSearchParams(location.search).get('name') ?? '',
  options: {
    renderers: [wordRendererPackage, pdfRendererPackage],
    docx: { workerUrl: '/office/vendor/docx/docx.worker.js' },
  },
  onStateChange({ ready }) {
    if (ready) document.title = 'office-ready'
  },
})
// The measuring function runs in the page and finds the viewer here.
Object.assign(window, { viewer })
