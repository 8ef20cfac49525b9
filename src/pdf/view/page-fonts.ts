import type { CjkFontFallback } from './cjk-fonts'
import type { PDFDocumentProxy } from './kit'
import type { PdfTextContent } from './pdf-text'

interface PageFontsSettings {
  fallback: CjkFontFallback
  getDocument(): PDFDocumentProxy | undefined
  /** Fonts came after the page was drawn. */
  onLate(page: number): void
}

/** Sees to it that the fonts which pages need and the document lacks are there, reading each page's text once. */
export const createPageFonts = ({ fallback, getDocument, onLate }: PageFontsSettings) => {
  const ensured = new Map<number, Promise<boolean>>()
  const inspected = new Set<number>()

  const read = async (number: number) => {
    const page = await getDocument()?.getPage(number)
    return page ? fallback.ensurePage(page) : false
  }
  /** Whether fonts came for this page, whose text is read unless it is given. */
  const ensure = (number: number, text?: PdfTextContent) => {
    const known = ensured.get(number)
    if (known) return known
    const loading = text ? fallback.ensureTextContent(text) : read(number)
    ensured.set(number, loading)
    // Where nothing came the reason may pass, so the page is looked at again next time.
    const forget = () => ensured.delete(number)
    loading.then(came => came || forget(), forget)
    return loading
  }

  return {
    ensure,
    /** A page was drawn before anybody saw to its fonts. */
    async inspect(number: number) {
      if (inspected.has(number) || ensured.has(number)) return
      inspected.add(number)
      const document = getDocument()
      try {
        if ((await ensure(number)) && document && document === getDocument()) onLate(number)
      } catch (error) {
        if (document === getDocument()) {
          console.warn('[paxel] Unable to inspect a PDF page for CJK font fallback.', error)
        }
      }
    },
  }
}
