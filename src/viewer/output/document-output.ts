// The ways out of the viewer: one HTML file, paper, and paper with covers.

import type { ExportAdapter, OperationAvailability, OperationName, SourceDescriptor, ViewerOptions } from '../contract'
import { descriptorFileName } from '../source/source'
import { saveBlobAs } from './download'
import { type PrintWindowRequest, printRenderedView } from './print'

interface CopyOptions {
  title?: string
  /** In place of the viewer's own watermark; an empty text leaves it out. */
  watermarkInlineStyle?: string
}

interface ExportHtmlRequest extends CopyOptions {
  /** False: the text is only answered. */
  download?: boolean
  filename?: string
}

export interface PrintRequest extends CopyOptions, PrintWindowRequest {
  /** Covers and stamps; in the designer, those that the reader begins with. */
  mask?: unknown
}

export interface OutputSettings {
  /** Holds the shown document. */
  root(): HTMLElement
  getOptions(): ViewerOptions
  getShown(): { source?: SourceDescriptor; exportAdapter?: ExportAdapter | null }
  getCapabilities(): OperationAvailability
  guard(operation: OperationName): boolean | Promise<boolean>
}

export const createDocumentOutput = (settings: OutputSettings) => {
  const { root, getOptions, getShown, getCapabilities, guard } = settings
  let closing = new AbortController()

  const describeCopy = ({ title, watermarkInlineStyle }: CopyOptions) => ({
    source: root(),
    adapter: getShown().exportAdapter,
    title: title || descriptorFileName(getShown().source),
    watermark: getOptions().watermark,
    watermarkInlineStyle,
    options: getOptions(),
  })

  const print = async ({ mask, ...request }: PrintRequest = {}) => {
    await printRenderedView({
      ...request,
      copy: { ...describeCopy(request), mask },
      printAvailable: getCapabilities().print,
      guard: () => guard('print'),
      options: getOptions(),
    })
  }

  return {
    /** The shown document as one file that needs nothing else; empty when the operation is refused. */
    async exportHtml(request: ExportHtmlRequest = {}) {
      const filename = request.filename || descriptorFileName(getShown().source)
      const copy = describeCopy({ ...request, title: request.title || filename })
      if (!(await guard('export-html'))) return ''
      const { buildPaxelRenderedHtmlDocument } = await import('./document')
      const pieces = await buildPaxelRenderedHtmlDocument({ ...copy, mode: 'export' })
      if (request.download !== false) {
        saveBlobAs(new Blob(pieces, { type: 'text/html;charset=utf-8' }), `${filename}.rendered.html`)
      }
      // Put together so, the text takes no room of its own until somebody reads it.
      return pieces.reduce((text, piece) => text + piece)
    },
    print,
    /** Lets the reader cover parts of the pages, and prints them unless the reader cancels. */
    async printWithMask(request: PrintRequest = {}) {
      const { signal } = closing
      const adapter = getShown().exportAdapter
      await adapter?.beforeSnapshot?.()
      const { openPaxelPrintMaskDesigner } = await import('./mask-designer')
      const { color, regions, stamps } = (request.mask ?? {}) as Record<string, unknown>
      const result = await openPaxelPrintMaskDesigner({
        root: root(),
        pages: await adapter?.getPrintMaskPages?.(),
        i18n: getOptions(),
        color,
        initialRegions: regions,
        initialStamps: stamps,
        signal,
      })
      if (result) await print({ ...request, mask: result.mask })
    },
    /** Ends what can't go on without the document. */
    detach() {
      closing.abort()
      closing = new AbortController()
    },
  }
}
