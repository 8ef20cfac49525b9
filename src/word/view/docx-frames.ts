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

  const addFrame = (page: HTMLElement): FramedPage => {
    const frame = page.ownerDocument.createElement('div')
    frame.className = hasFixedPages ? 'docx-page-frame' : 'docx-flow-frame'
    frame.setAttribute(frameAttribute, 'true')
    frame.style.setProperty('--paxel-docx-page-background', getComputedStyle(page).backgroundColor)
    page.before(frame)
    frame.append(page)
    return { frame, page }
  }

  const synchronize = () => {
    if (busyAttributes.some(name => wrapper.getAttribute(name) === 'true')) return
    const pages = [...wrapper.children].flatMap((child): FramedPage[] => {
      const element = child as HTMLElement
      if (element.matches('section.docx')) return [addFrame(element)]
      const page = element.getAttribute(frameAttribute) === 'true' ? element.firstElementChild : null
      return page ? [{ frame: element, page: page as HTMLElement }] : []
    })
    if (pages.length === known.length && pages.every(({ frame }, index) => frame === known[index]!.frame)) return
    known = pages
    onChange(pages)
  }

  const observer = new MutationObserver(synchronize)
  observer.observe(wrapper, { childList: true, attributeFilter: [...busyAttributes, 'data-docx-paginated'] })
  synchronize()
  return () => observer.disconnect()
}
