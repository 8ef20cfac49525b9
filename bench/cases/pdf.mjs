/*
 * Defines PDF cases of one page, 500 pages and 100 MB of ballast, each with the bare module to
 * compare with.
 */
import { samplePdf, textPages } from '../../host/sample-pdf.mjs'

const bare = 'bench/bare/pdf.ts'

/** Scrolls to the end, slowly enough for pages to be drawn on the way. */
const scrollThrough = async () => {
  // The viewer page keeps its content in a shadow tree; without one, the document itself is
  // searched.
  const root = document.querySelector('#viewer')?.shadowRoot ?? document
  const wrapper = /** @type {HTMLElement} */ (root.querySelector('.pdf-wrapper'))
  // The pixel of slack ends the loop when a fractional scroll position stops just short of the
  // end.
  while (wrapper.scrollTop + wrapper.clientHeight < wrapper.scrollHeight - 1) {
    wrapper.scrollTop += 4000
    await new Promise(resolve => setTimeout(resolve, 50))
  }
  await new Promise(resolve => setTimeout(resolve, 1000))
}

const heavy = samplePdf(textPages(20), { ballast: 100 * 2 ** 20 })

export const cases = [
  { name: 'PDF, one page', document: { name: 'one.pdf', bytes: samplePdf(textPages(1)) }, bare },
  {
    name: 'PDF, 500 pages, read to the end',
    document: { name: 'long.pdf', bytes: samplePdf(textPages(500)) },
    bare,
    use: scrollThrough,
  },
  { name: 'PDF, 100 MB', document: { name: 'heavy.pdf', bytes: heavy }, bare },
]
