// What the view reads out of a page's text to find out about its fonts.

/** The part of the kit's text content that tells about fonts. */
export interface PdfTextContent {
  items: readonly { str?: string; fontName?: string }[]
  /** By font name. `fontSubstitution` is a list of CSS families, for a font that the document does not carry. */
  styles: Readonly<Record<string, { fontSubstitution?: string } | undefined>>
}

const genericFamilies = new Set(['serif', 'sans-serif', 'monospace', 'cursive', 'fantasy', 'system-ui'])
const longestFamily = 160

/** A family name that can be put into a style; undefined for anything suspicious. */
export const acceptFontFamily = (name: string | undefined) =>
  name && name.length <= longestFamily && !/[\0-\x1f\x7f]/.test(name) ? name : undefined

/** The family that a missing font is drawn with first; undefined for none in particular. */
export const firstSubstituteFamily = (fontSubstitution: string | undefined) => {
  const [, double, single, bare] =
    /^\s*(?:"((?:\\.|[^"\\])*)"|'((?:\\.|[^'\\])*)'|([^,]*))/.exec(fontSubstitution ?? '') ?? []
  const family = (double ?? single ?? bare ?? '').replace(/\\([\\"'])/g, '$1').trim()
  return genericFamilies.has(family.toLowerCase()) ? undefined : acceptFontFamily(family)
}

/** Calls back for every piece of text with the family that stands in for its font. */
export const forEachSubstitutedText = (
  { items, styles }: PdfTextContent,
  visit: (text: string, family: string | undefined, fontName: string) => void,
) => {
  for (const { str, fontName = '' } of items) {
    if (str) visit(str, firstSubstituteFamily(styles[fontName]?.fontSubstitution), fontName)
  }
}
