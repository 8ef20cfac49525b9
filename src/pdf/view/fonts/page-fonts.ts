// Which fonts the document lacks is known once a page was drawn. So every page is drawn at once, and those that lacked a
// Chinese font once more when it has come; documents that carry their fonts lose no time.

import type { PDFPageProxy } from '../kit/kit'
import type { CjkFontFallback } from './cjk-fonts'
import type { PdfTextContent } from './pdf-text'

/** What the kit knows of a font. */
interface KitFont {
  /** The document does not carry it. */
  missingFile?: boolean
  /** The families in place of a missing font, unless the kit can't make anything of its name. */
  systemFontInfo?: { css: string } | null
  /** Such a font is then asked for by this name; Chinese ones often have names in an encoding of their own. */
  loadedName?: string
  fallbackName?: string
}

const fontsOf = (page: PDFPageProxy) => page.commonObjs as unknown as Iterable<[name: string, font: KitFont | null]>

/** The families that the kit draws a missing font's text with; undefined for a font that the document carries. */
const substituteOf = (font: KitFont | null) =>
  font?.systemFontInfo?.css ?? (font?.missingFile ? `"${font.loadedName}", ${font.fallbackName}` : undefined)

/** A page's text, with the families that stand in for missing fonts. */
export const readPdfText = async (page: PDFPageProxy): Promise<PdfTextContent> => {
  const { items } = (await page.getTextContent()) as unknown as PdfTextContent
  const styles = [...fontsOf(page)].map(([name, font]) => [name, { fontSubstitution: substituteOf(font) }])
  return { items, styles: Object.fromEntries(styles) }
}

/** Sees to the fonts that drawn pages lacked. */
export const createPageFonts = (fallback: CjkFontFallback | undefined) => {
  const complete = new Set<number>()
  const isComplete = (page: PDFPageProxy) =>
    !fallback || complete.has(page.pageNumber) || ![...fontsOf(page)].some(([, font]) => substituteOf(font))
  return {
    isComplete,
    /** Whether fonts came for a page, so that it is to be drawn again. */
    async complete(page: PDFPageProxy) {
      if (!fallback || isComplete(page)) return false
      complete.add(page.pageNumber)
      const came = await fallback.ensureTextContent(await readPdfText(page))
      // Where nothing came the reason may pass, so the page is looked at again when it is drawn again.
      if (!came) complete.delete(page.pageNumber)
      return came
    },
  }
}

export type PageFonts = ReturnType<typeof createPageFonts>
