// Form fields, shown as the document draws them and not to be filled in. The kit would put controls in their place, without
// frames and with the browser's fonts. Those stay where they are, for screen readers, and show only what the document
// doesn't draw.

import { AnnotationMode, type PDFDocumentProxy, type PDFPageProxy } from './kit'
import type { KitViewer } from './kit-viewer'

interface KitPageView {
  pdfPage?: PDFPageProxy
  annotationLayer?: { div?: HTMLElement }
  _getRenderingContext(...settings: unknown[]): Record<string, unknown>
}

interface FieldData {
  id: string
  subtype: string
  hasAppearance?: boolean
}

const drawFields = (pageView: KitPageView) => {
  const getContext = pageView._getRenderingContext
  pageView._getRenderingContext = (...settings) => ({
    ...getContext.apply(pageView, settings),
    annotationMode: AnnotationMode.ENABLE,
  })
}

/** Boxes to tick have no picture while they are off, and would only hide the frames that the page draws for them. */
const isOff = (section: HTMLElement) =>
  section.querySelector('[type="checkbox"]:not(:checked), [type="radio"]:not(:checked)') !== null

/** Lets the controls of fields be seen that have no picture. */
const showControls = async ({ pdfPage, annotationLayer }: KitPageView) => {
  const sections = annotationLayer?.div?.querySelectorAll<HTMLElement>('section[data-annotation-id]')
  if (!sections?.length) return
  const annotations = (await pdfPage?.getAnnotations({ intent: 'display' })) as FieldData[] | undefined
  const undrawn = new Set(
    annotations?.filter(({ subtype, hasAppearance }) => subtype === 'Widget' && !hasAppearance).map(({ id }) => id),
  )
  for (const section of sections) {
    const isUndrawn = undrawn.has(section.dataset.annotationId!) && !isOff(section)
    section.classList.toggle('pdf-undrawn-field', isUndrawn)
    for (const control of section.querySelectorAll<HTMLElement>('input, textarea, select')) {
      control.tabIndex = -1
      // The kit hides those that can't be changed behind pictures of their own.
      if (isUndrawn) control.hidden = false
    }
  }
}

/**
 * Lets a document's form be broken. The kit asks for it long before it waits for the answers, and until then a failure
 * would count as an error of the page.
 */
export const allowBrokenForm = (document: PDFDocumentProxy) => {
  for (const name of ['getFieldObjects', 'hasJSActions'] as const) {
    const ask: () => Promise<unknown> = document[name].bind(document)
    const value = () => {
      const answer = ask()
      answer.catch(() => {})
      return answer
    }
    Object.defineProperty(document, name, { value })
  }
}

export const drawFormFields = ({ eventBus, viewer }: KitViewer) => {
  eventBus.on('pagesinit', () => {
    for (let index = 0; index < viewer.pagesCount; index++) drawFields(viewer.getPageView(index))
  })
  eventBus.on('annotationlayerrendered', ({ source }: { source: KitPageView }) => void showControls(source))
}
