import { codePoint } from 'dingbat-to-unicode'

const symbolFont = /^(?:symbol|wingdings(?: [23])?|webdings)$/i

const dingbatFont = /^(?:monotype sorts|(?:itc )?zapf ?dingbats)$/i

/** Characters of the oldest dingbat font that have a home outside the block that was made of it. */
const dingbatExtras: Readonly<Record<number, string>> = {
  ...Object.fromEntries([...'①②③④⑤⑥⑦⑧⑨⑩'].map((digit, index) => [0xac + index, digit])),
  37: '☎',
  42: '☛',
  43: '☞',
  72: '★',
  108: '●',
  110: '■',
  115: '▲',
  116: '▼',
  117: '◆',
  119: '◗',
  168: '♣',
  169: '♦',
  170: '♥',
  171: '♠',
  213: '→',
  214: '↔',
  215: '↕',
}

const dingbat = (code: number) => {
  if (code <= 0x20) return ' '
  if (code > 0x7e && code < 0xa1) return undefined
  return dingbatExtras[code] ?? String.fromCharCode(0x2700 + code - (code < 0x80 ? 0x20 : 0x40))
}

/**
 * Characters that phones have in place of exact ones that they lack, or would draw as coloured pictures: those of bullets,
 * arrows and boxes to tick.
 */
const commonForms: Readonly<Record<string, string>> = {
  '⚫': '●',
  '◼': '■',
  '◾': '▪',
  '⬛': '■',
  '⬜': '□',
  '⬩': '◆',
  '⧫': '◆',
  '🔾': '○',
  '⭘': '○',
  '🞏': '□',
  '🞎': '□',
  '🞐': '❑',
  '⮚': '➢',
  '🡨': '←',
  '🡪': '→',
  '🡩': '↑',
  '🡫': '↓',
  '🡸': '⬅',
  '🡺': '➔',
  '🗶': '✗',
  '🗷': '☒',
  '🗹': '☑',
}

const symbol = (font: string, code: number) => {
  const exact = codePoint(font, code)?.string
  return exact && (commonForms[exact] ?? exact)
}

/** What equations take from a font of their own: accents, dots in a row, and signs that the symbol font lacks. */
const equationExtras: Readonly<Record<string, string>> = {
  ...{ $: 'ˆ', '%': '˜', '&': '˙', K: '…', L: '⋯', M: '⋮', N: '⋰', O: '⋱' },
  ...{ C: '∐', I: '∩', Q: '∵', U: '∪', a: '↦', h: 'ℏ', l: 'ℓ', m: '∓', o: '∘' },
}

/** A character of a symbol font as one that any font may have; undefined when the font holds letters. */
export const symbolCharacter = (font: string | undefined, code: number) => {
  const name = font?.trim() ?? ''
  const isDingbats = dingbatFont.test(name)
  if (!isDingbats && !symbolFont.test(name)) return undefined
  // Documents move these characters into a private area.
  const own = code >= 0xf000 && code <= 0xf0ff ? code - 0xf000 : code
  if (own > 0xff) return undefined
  // For a character that it lacks, such a font draws a box; forms use it as one to tick.
  return (isDingbats ? dingbat(own) : symbol(name, own)) ?? (own === code ? undefined : '□')
}

/**
 * What a letter of an equation's font of brackets stands for, and how large another font has to draw it in proportion.
 * Each bracket has five letters, from the smallest on; taller ones are built from pieces.
 */
export const drawnBracket = (font: string, letter: string) => {
  if (!/^fences$/i.test(font)) return undefined
  if (letter === 'z') return { text: '∫', scale: 0.5 }
  const size = 'abcdefghijklmnopqrst'.indexOf(letter)
  if (size >= 0) return { text: '(){}'[Math.floor(size / 5)], scale: 0.62 + 0.07 * (size % 5) }
  const piece = 'FGHIJKLMNOPQRSTUVW|'.indexOf(letter)
  return piece >= 0 ? { text: '⎛⎜⎝⎞⎟⎠⎡⎢⎣⎤⎥⎦⎧⎨⎩⎫⎬⎭⎪'[piece], scale: 0.48 } : undefined
}

/** The same for a font of a drawing, which may be one that came with an equation editor. */
export const drawnSymbol = (font: string, character: string) =>
  /^mt extra$/i.test(font)
    ? equationExtras[character]
    : (drawnBracket(font, character)?.text ??
      symbolCharacter(font.replace(/^(?:mt|euclid) (?=symbol$)/i, ''), character.charCodeAt(0)))

/** Text with the characters of its symbol font replaced; undefined when the font is none or lacks one of them. */
export const symbolText = (font: string | undefined, text: string) => {
  let shown = ''
  for (const character of text) {
    const symbol = symbolCharacter(font, character.codePointAt(0)!)
    if (symbol === undefined) return undefined
    shown += symbol
  }
  return shown
}
