import type { IdentityFontRepair } from '../../../viewer'
import { collectIdentityFontFamilies, isSuspiciousText } from '../fonts/identity-fonts'
import { readPdfText } from '../fonts/page-fonts'
import { allowBrokenForm } from './form-fields'
import { InvalidPDFException, type PDFDocumentProxy } from './kit'
import { limitPages, type PageWatch } from './limited-pages'
import { destroyPdfResource, type OpenRequest, openPdfResource, type PdfResource } from './pdf-resource'

export interface LoadedPdf {
  resource: PdfResource
  document: PDFDocumentProxy
  /** How many pages at the end are left out. */
  missingPages: number
}

interface LoadRequest extends OpenRequest {
  repairFonts?: IdentityFontRepair
  watch: PageWatch
}

const open = async (request: LoadRequest): Promise<LoadedPdf | undefined> => {
  const resource = await openPdfResource(request)
  if (!resource) return undefined
  try {
    const document = await resource.task.promise
    if (document.numPages < 1) throw new InvalidPDFException('The document has no pages.')
    const missingPages = limitPages(document, request.watch)
    allowBrokenForm(document)
    // The kit waits for ever for a first page that can't be read; here it is an error.
    await document.getPage(1)
    return { resource, document, missingPages }
  } catch (error) {
    await destroyPdfResource(resource, request.view)
    throw error
  }
}

/** The Chinese fonts of the first page whose text reads as control characters. */
export const findDamagedFonts = async (document: PDFDocumentProxy) => {
  const page = await document.getPage(1)
  const { items } = await readPdfText(page)
  if (!items.some(({ str }) => str && isSuspiciousText(str))) return []
  await page.getOperatorList() // Only then are the page's fonts known.
  const nameOf = (loadedName: string) => {
    const { commonObjs } = page
    return commonObjs.has(loadedName) ? (commonObjs.get(loadedName) as { name?: string } | null)?.name : undefined
  }
  return collectIdentityFontFamilies(await readPdfText(page), nameOf)
}

/** The same document with its damaged fonts repaired; undefined where there is nothing to repair. */
const openRepaired = async ({ document }: LoadedPdf, request: LoadRequest, repair: IdentityFontRepair) => {
  const families = await findDamagedFonts(document)
  if (!families.length) return undefined
  const { repairedFonts, bytes } = await repair(await document.getData(), families)
  if (!(repairedFonts > 0)) return undefined
  const repaired = await open({ ...request, source: { data: bytes.slice().buffer } })
  if (repaired) console.info(`[paxel] Repaired ${repairedFonts} malformed PDF Identity CJK font mapping(s).`)
  return repaired
}

/** Undefined when the signal aborts; nothing of the document is left then, nor when this rejects. */
export const loadPdfDocument = async (request: LoadRequest): Promise<LoadedPdf | undefined> => {
  const { signal, view, repairFonts } = request
  const original = await open(request)
  if (!original) return undefined
  let loaded = original
  try {
    if (repairFonts) loaded = (await openRepaired(original, request, repairFonts)) ?? original
  } catch (error) {
    if (!signal.aborted) {
      console.warn('[paxel] Repairing a malformed Identity CJK font failed; the PDF is shown as it is.', error)
    }
  }
  if (loaded !== original) await destroyPdfResource(original.resource, view)
  if (!signal.aborted) return loaded
  await destroyPdfResource(loaded.resource, view)
  return undefined
}
