import type { ExportAdapter, ExportContext } from '../../viewer'

/** How a document leaves the viewer, loaded when a reader asks for it. */
export interface DocumentCopies {
  getPrintMaskPages(): Promise<Element[]> | Element[]
  toHtml(context: ExportContext): Promise<string> | string
  /** Called after `toHtml`. */
  printStyle(): string
}

export const createCopyAdapter = (load: () => Promise<DocumentCopies>): ExportAdapter => {
  let loading: Promise<DocumentCopies> | undefined
  const getCopies = () => (loading ??= load())
  return {
    // The markup brings its styles along.
    includeDocumentStyles: false,
    getPrintMaskPages: async () => (await getCopies()).getPrintMaskPages(),
    toHtml: async context => (await getCopies()).toHtml(context),
    printStyle: async () => (await getCopies()).printStyle(),
  }
}
