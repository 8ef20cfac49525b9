// The PDF kit, behind this one door. Its viewer part reads what the first part leaves in the global object, so the order
// of the two matters.

// Embedding pages compile these sources by settings of their own, which don't include the declarations.
/// <reference path="./kit-files.d.ts" />

import {
  AnnotationEditorType,
  AnnotationMode,
  GlobalWorkerOptions,
  getDocument,
  InvalidPDFException,
  OPS,
  PDFDataRangeTransport,
  PDFWorker,
  PixelsPerInch,
  version,
} from 'pdfjs-dist/legacy/build/pdf.mjs'
import {
  EventBus,
  LinkTarget,
  PDFFindController,
  PDFLinkService,
  PDFViewer,
  RenderingStates,
  ScrollMode,
} from 'pdfjs-dist/legacy/web/pdf_viewer.mjs'

export type { PDFDocumentLoadingTask, PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist'
export {
  AnnotationEditorType,
  AnnotationMode,
  EventBus,
  GlobalWorkerOptions,
  getDocument,
  InvalidPDFException,
  LinkTarget,
  OPS,
  PDFDataRangeTransport,
  PDFFindController,
  PDFLinkService,
  PDFViewer,
  PDFWorker,
  RenderingStates,
  ScrollMode,
  version,
}

/** CSS pixels in a point of a PDF. */
export const cssPixelsPerPoint: number = PixelsPerInch.PDF_TO_CSS_UNITS
