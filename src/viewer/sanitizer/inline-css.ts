const character = (hex: string) => {
  const code = Number.parseInt(hex, 16)
  return code >= 1 && code <= 0x10ffff ? String.fromCodePoint(code) : ''
}

const withoutEscapes = (css: string) =>
  css.replace(/\\([\da-f]{1,6})\s?/gi, (_, hex) => character(hex)).replace(/\\(?=[^\n\r\f])/g, '')

const unsafe = /expression\s*\(|(?:url|src|image|image-set|cross-fade)\s*\(|@import|behavior\s*:|-moz-binding/i

/** Whether an inline style neither loads anything nor runs anything, however it is spelt. */
export const isSafeInlineCss = (css: string) =>
  // What looks like a comment may stand between two strings and be none, so the text counts with and without it.
  !unsafe.test(withoutEscapes(css)) && !unsafe.test(withoutEscapes(css.replace(/\/\*[\s\S]*?(?:\*\/|$)/g, '')))
