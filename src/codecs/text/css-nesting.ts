/** A letter of a name, which may be written as its code. */
const letter = (plain: string, code: string) => String.raw`(?:\\?${plain}|\\0{0,4}${code}\s?)`
const url = letter('u', '[57]5') + letter('r', '[57]2') + letter('l', '[46]c')

/** What encloses something, and the strings, comments, escapes and addresses in which nothing does. */
const marks = new RegExp(
  [
    String.raw`"[^"\\\n\r\f]*(?:\\[\s\S][^"\\\n\r\f]*)*"?`,
    String.raw`'[^'\\\n\r\f]*(?:\\[\s\S][^'\\\n\r\f]*)*'?`,
    String.raw`\/\*[\s\S]*?(?:\*\/|$)`,
    String.raw`(?<![-\w\u0080-\uffff])${url}\((?!\s*["'])[^)\\]*(?:\\[\s\S][^)\\]*)*\)?`,
    String.raw`\\(?:[\da-f]{1,6}\s?|[\s\S])[-\w\u0080-\uffff]*`,
    String.raw`[{}[\]()]`,
  ].join('|'),
  'gi',
)
const closing: Record<string, string> = { '{': '}', '[': ']', '(': ')' }

/** No program writes rules or values within so many others, and web views crash over thousands. */
const deepest = 50

/** Whether a style sheet, or a single value, nests more than any that is meant to be read. */
export const isEndlesslyNested = (css: string) => {
  if (css.length <= deepest) return false
  const open: string[] = []
  for (const [mark] of css.matchAll(marks)) {
    if (closing[mark]) open.push(closing[mark])
    else if (mark === open[open.length - 1]) open.pop()
    if (open.length > deepest) return true
  }
  return false
}
