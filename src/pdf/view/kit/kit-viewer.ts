import type { PdfElements } from '../elements'
import {
  AnnotationEditorType,
  EventBus,
  LinkTarget,
  type PDFDocumentProxy,
  PDFFindController,
  PDFLinkService,
  PDFViewer,
  ScrollMode,
} from './kit'

type ViewerOptions = ConstructorParameters<typeof PDFViewer>[0]

interface KitViewerSettings {
  elements: PdfElements
  l10n: ViewerOptions['l10n']
  /** The folder of the icons that notes are shown as. */
  imageResourcesPath: string
  /** Ends what the viewer listens to. */
  signal: AbortSignal
}

/** The kit's page viewer in our elements, with the parts that it needs around it. */
export const createKitViewer = ({ elements, l10n, imageResourcesPath, signal }: KitViewerSettings) => {
  const eventBus = new EventBus()
  // A link moves the reader; how large the pages are is up to them. What leads elsewhere never replaces this page.
  const linkService = new PDFLinkService({
    eventBus,
    externalLinkTarget: LinkTarget.BLANK,
    ignoreDestinationZoom: true,
  })
  const findController = new PDFFindController({ eventBus, linkService, updateMatchesCountOnProgress: false })
  const options: ViewerOptions & { abortSignal: AbortSignal; annotationEditorMode: number } = {
    container: elements.wrapper,
    viewer: elements.pages,
    eventBus,
    linkService,
    findController,
    l10n,
    imageResourcesPath,
    enableAutoLinking: false,
    annotationEditorMode: AnnotationEditorType.DISABLE,
    abortSignal: signal,
  }
  const viewer = new PDFViewer(options)
  linkService.setViewer(viewer)
  // Of more than 10,000 pages the kit would show one at a time, with no way to the next but by a toolbar.
  eventBus.on('scrollmodechanged', () => {
    viewer._scrollMode = ScrollMode.VERTICAL
  })
  return {
    eventBus,
    linkService,
    findController,
    viewer,
    /** Shows a document, or none. */
    setDocument(document: PDFDocumentProxy | null) {
      // The kit's types know no viewer without a document.
      viewer.setDocument(document as PDFDocumentProxy)
      linkService.setDocument(document as PDFDocumentProxy)
    },
  }
}

export type KitViewer = ReturnType<typeof createKitViewer>
