import type { PageFonts } from '../fonts/page-fonts'
import type { PDFDocumentProxy } from '../kit/kit'
import { measurePdfPage, withPagePicture } from '../page-picture'

const width = 46
/** How far outside of the list a page is drawn already. */
const margin = '96px 0px'

interface ThumbnailSettings {
  /** Scrolls the slots. */
  list: HTMLElement
  getDocument(): PDFDocumentProxy | undefined
  getRotation(): number
  fonts: PageFonts
  /** Puts a picture into the slots of a page. */
  onPicture(page: number, url: string): void
}

/** Small pictures of pages, drawn when their slot comes near and kept until the pages are turned. */
export const createPdfThumbnails = ({ list, getDocument, getRotation, fonts, onPicture }: ThumbnailSettings) => {
  const view = list.ownerDocument.defaultView!
  const pictures = new Map<number, string>()
  const drawing = new Set<number>()
  let generation = 0
  let observer: IntersectionObserver | undefined

  const renderPdfThumbnail = async (number: number) => {
    const document = getDocument()
    if (!document || pictures.has(number) || drawing.has(number)) return
    const current = generation
    const isWanted = () => current === generation && document === getDocument()
    drawing.add(number)
    try {
      const page = await document.getPage(number)
      if (!isWanted()) return
      const rotation = getRotation()
      const sharpness = Math.min(Math.max(view.devicePixelRatio || 1, 1), 2)
      const scale = Math.min(1, width / measurePdfPage(page, rotation).width) * sharpness
      const request = { page, scale, rotation, document: list.ownerDocument, fonts }
      const url = await withPagePicture(request, canvas => canvas.toDataURL('image/png'))
      if (!url || !isWanted()) return
      pictures.set(number, url)
      onPicture(number, url)
    } catch (error) {
      if (isWanted()) console.warn('[paxel] PDF 缩略图渲染失败。', error)
    } finally {
      if (current === generation) drawing.delete(number)
    }
  }
  const observe = (slot: Element) => {
    if (typeof IntersectionObserver === 'undefined') return void renderPdfThumbnail(pageOf(slot))
    observer ??= new IntersectionObserver(
      entries => {
        for (const { target, isIntersecting } of entries) {
          if (!isIntersecting) continue
          observer?.unobserve(target)
          void renderPdfThumbnail(pageOf(target))
        }
      },
      { root: list, rootMargin: margin },
    )
    observer.observe(slot)
  }

  return {
    /** Shows a page in a slot as soon as that makes sense. */
    fill(slot: Element, number: number) {
      slot.setAttribute('data-pdf-thumbnail-page', String(number))
      const url = pictures.get(number)
      if (url) onPicture(number, url)
      else observe(slot)
    },
    /** The slots that were filled are gone. */
    leaveSlots: () => observer?.disconnect(),
    forget() {
      generation++
      pictures.clear()
      drawing.clear()
    },
  }
}

const pageOf = (slot: Element) => Number(slot.getAttribute('data-pdf-thumbnail-page'))

export type PdfThumbnails = ReturnType<typeof createPdfThumbnails>
