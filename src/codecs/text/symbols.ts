import { codePoint } from 'dingbat-to-unicode'

const symbolFont = /^(?:symbol|wingdings(?: [23])?|webdings)$/i

/** What equations take from a font of their own: an accent, and dots in a row. */
const equationExtras: Readonly<Record<string, string>> = { $: 'ˆ', K: '…', L: '⋯', M: '⋮', O: '⋱' }

/** A character of a symbol font as one that any font may have; undefined when the font holds letters. */
export const symbolCharacter = (font: string | undefined, code: number) => {
  if (!font || !symbolFont.test(font.trim())) return undefined
  // Documents move these characters into a private area.
  const own = code >= 0xf000 && code <= 0xf0ff ? code - 0xf000 : code
  return own <= 0xff ? codePoint(font.trim(), own)?.string : undefined
}

/** The same for a font of a drawing, which may be one that came with an equation editor. */
export const drawnSymbol = (font: string, character: string) =>
  /^mt extra$/i.test(font)
    ? equationExtras[character]
    : symbolCharacter(font.replace(/^(?:mt|euclid) (?=symbol$)/i, ''), character.charCodeAt(0))

/** Text with the characters of its symbol font replaced; undefined when the font is none or lacks one of them. */
export const symbolText = (font: string | undefined, text: string) => {
  if (!font || !symbolFont.test(font.trim())) return undefined
  const characters = [...text].map(character => symbolCharacter(font, character.codePointAt(0)!))
  return characters.includes(undefined) ? undefined : characters.join('')
}
