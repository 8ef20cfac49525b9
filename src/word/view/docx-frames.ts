import type { FramedPage } from './page-scaler'

const frameAttribute = 'data-docx-responsive-frame'
const busyAttributes = ['data-docx-paginating', 'data-docx-pagination-scheduled']

/**
 * Puts a frame around every page of a document, and tells of all of them whenever their list changes. While the document
 * is being paginated, its pages are left alone. Answers how to stop.
 */
export const observeDocxPageFrames = (
  target: HTMLElement,
  hasFixedPages: boolean,
  onChange: (pages: FramedPage[]) => void,
) => {
  const wrapper = target.querySelector('.docx-wrapper')
  if (!wrapper) return () => {}
  let known: FramedPage[] = []

  const addFrame = (page: HTMLElement, background: string) => {
    const frame = page.ownerDocument.createElement('div')
    frame.className = hasFixedPages ? 'docx-page-frame' : 'docx-flow-frame'
    frame.setAttribute(frameAttribute, 'true')
    frame.style.setProperty('--paxel-docx-page-background', background)
    page.before(frame)
    frame.append(page)
  }

  const synchronize = () => {
    if (busyAttributes.some(name => wrapper.getAttribute(name) === 'true')) return
    const children = () => [...wrapper.children] as HTMLElement[]
    const fresh = children().filter(child => child.matches('section.docx'))
    // All are read before the first is moved, which would change the layout.
    const backgrounds = fresh.map(page => getComputedStyle(page).backgroundColor)
    for (const [index, page] of fresh.entries()) addFrame(page, backgrounds[index])
    const frames = children().filter(child => child.getAttribute(frameAttribute) === 'true')
    const pages = frames.map((frame): FramedPage => ({ frame, page: frame.firstElementChild as HTMLElement }))
    if (pages.length === known.length && pages.every(({ frame }, index) => frame === known[index].frame)) return
    known = pages
    onChange(pages)
  }

  const observer = new MutationObserver(synchronize)
  observer.observe(wrapper, { childList: true, attributeFilter: [...busyAttributes, 'data-docx-paginated'] })
  synchronize()
  return () => observer.disconnect()
}
