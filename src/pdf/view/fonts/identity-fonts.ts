// Some programs write Chinese fonts with a character map that is none: the text then reads as control characters.

import { isCjkFamily } from './cjk-families'
import { acceptFontFamily, forEachSubstitutedText, type PdfTextContent } from './pdf-text'

const controls = /[\0-\x08\v\f\x0e-\x1f\x7f]/g
export const isSuspiciousText = (text: string) => (text.match(controls)?.length ?? 0) >= 2

export const repairAdvice =
  'This PDF needs the optional pdf-identity-font-repair capability: a function that repairs fonts, given as the option ' +
  'pdf.identityFontRepair.'

/** The families whose fonts seem damaged in this way; `fontNameOf` knows a loaded font's own name. */
export const collectIdentityFontFamilies = (
  content: PdfTextContent,
  fontNameOf: (loadedName: string) => string | undefined,
) => {
  const families = new Set<string>()
  forEachSubstitutedText(content, (text, substitute, loadedName) => {
    if (!isSuspiciousText(text)) return
    const family = substitute ?? acceptFontFamily(fontNameOf(loadedName))
    if (family && isCjkFamily(family)) families.add(family)
  })
  return [...families]
}
