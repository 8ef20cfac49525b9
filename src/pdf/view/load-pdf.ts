// From a source to a document whose first page can be drawn with the right fonts.

import { collectIdentityFontFamilies, hasSuspiciousText, type IdentityFontRepair } from './identity-fonts'
import type { PDFDocumentProxy, PDFPageProxy } from './kit'
import { destroyPdfResource, type OpenRequest, openPdfResource, type PdfResource } from './pdf-resource'
import type { PdfTextContent } from './pdf-text'

export interface LoadedPdf {
  resource: PdfResource
  document: PDFDocumentProxy
  /** The page on which the reader will begin. */
  firstPage: number
  /** Its text; undefined where it can't be read, and unless font details were asked for. */
  text?: PdfTextContent
}

interface LoadRequest extends OpenRequest {
  firstPage: number
  /** False: damaged fonts are not looked for; a function repairs them. */
  identityFontRepair: boolean | IdentityFontRepair
}

/** A page that can't be read is no reason to show none. */
const readText = async (document: PDFDocumentProxy, number: number) => {
  try {
    return (await (await document.getPage(number)).getTextContent()) as PdfTextContent
  } catch (error) {
    console.warn(`[paxel] Page ${number} of this PDF can't be read.`, error)
    return undefined
  }
}

const open = async (request: LoadRequest): Promise<LoadedPdf | undefined> => {
  const resource = await openPdfResource(request)
  if (!resource) return undefined
  try {
    const document = await resource.task.promise
    // The kit waits for ever for a first page that can't be read; here it is an error.
    await document.getPage(1)
    const firstPage = Math.min(request.firstPage, document.numPages)
    const text = request.fontDetails ? await readText(document, firstPage) : undefined
    return { resource, document, firstPage, text }
  } catch (error) {
    await destroyPdfResource(resource, request.view)
    throw error
  }
}

const findDamagedFonts = async (page: PDFPageProxy, text: PdfTextContent) => {
  if (!hasSuspiciousText(text)) return []
  await page.getOperatorList() // Only then are the page's fonts known.
  const nameOf = (loadedName: string) => {
    const { commonObjs } = page
    return commonObjs.has(loadedName) ? (commonObjs.get(loadedName) as { name?: string } | null)?.name : undefined
  }
  return collectIdentityFontFamilies(text, nameOf)
}

/** The same document with its damaged fonts repaired; undefined where nothing is to be repaired or can be. */
const repairFonts = async ({ document, firstPage, text }: LoadedPdf, request: LoadRequest) => {
  const { identityFontRepair: repair } = request
  if (!repair || !text) return undefined
  const families = await findDamagedFonts(await document.getPage(firstPage), text)
  if (!families.length) return undefined
  if (repair === true) {
    const advice = 'pass a function that repairs them as the option pdf.identityFontRepair'
    console.warn(`[paxel] This PDF needs the optional pdf-identity-font-repair capability: ${advice}.`, families)
    return undefined
  }
  const { repairedFonts, bytes } = await repair(await document.getData(), families)
  if (!(repairedFonts > 0)) return undefined
  const repaired = await open({ ...request, source: { data: bytes.slice().buffer } })
  if (repaired) console.info(`[paxel] Repaired ${repairedFonts} malformed PDF Identity CJK font mapping(s).`)
  return repaired
}

/** Undefined when the signal aborts; nothing of the document is left then, nor when this rejects. */
export const loadPdfDocument = async (request: LoadRequest): Promise<LoadedPdf | undefined> => {
  const { signal, view } = request
  const original = await open(request)
  if (!original) return undefined
  let loaded = original
  try {
    loaded = (await repairFonts(original, request)) ?? original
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
