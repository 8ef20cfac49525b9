/** What encloses something, and the strings, comments, escapes and addresses in which nothing does. */
const marks =
  /"[^"\\\n\r\f]*(?:\\[\s\S][^"\\\n\r\f]*)*"?|'[^'\\\n\r\f]*(?:\\[\s\S][^'\\\n\r\f]*)*'?|\/\*[\s\S]*?(?:\*\/|$)|\\[\s\S]|url\((?!\s*["'])[^)\\]*(?:\\[\s\S][^)\\]*)*\)?|[{}[\]()]/gi
const closing: Record<string, string> = { '{': '}', '[': ']', '(': ')' }

/** No program writes rules or values within so many others, and web views crash over thousands. */
const deepest = 50

/** Whether a style sheet, or a single value, nests more than any that is meant to be read. */
export const isEndlesslyNested = (css: string) => {
  const open: string[] = []
  for (const [mark] of css.matchAll(marks)) {
    if (closing[mark]) open.push(closing[mark])
    else if (mark === open[open.length - 1]) open.pop()
    if (open.length > deepest) return true
  }
  return false
}
