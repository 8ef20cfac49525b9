// Lets styles out of the viewer that load only what they carry along.

const dataPicture = /^data:image\/(?:avif|bmp|gif|jpeg|png|webp|x-icon);/i
const dataFont =
  /^data:(?:font\/(?:collection|otf|sfnt|ttf|woff2?)|application\/(?:font-(?:sfnt|woff)|vnd\.ms-fontobject|x-font-(?:opentype|ttf|woff)));/i
const drawing = /^data:image\/svg\+xml(?:;charset=[\w.-]+)?,/i
const largestDrawing = 1_048_576

/** An address without the blanks and control characters that browsers overlook in it. */
export const withoutBlanks = (address: string) => address.replace(/[\0-\x20\x7f-\x9f]/g, '').trim()

/** Whether an address names a part of the same document and nothing else. */
export const isFragment = (address: string) => /^#[\w.:-]+$/.test(address)

const isCarried = (address: string) => dataPicture.test(address) || dataFont.test(address)

const activeDrawing =
  /<\/?\s*(?:script|style|foreignObject|iframe|object|embed|form|link)\b|<!(?:doctype|entity)|\son[\w-]+\s*=|@import|url\(\s*["']?(?!["'\s#])/i
const references = /\b(?:xlink:href|href|src)\s*=\s*(?:"([^"]*)"|'([^']*)')/gi

/** Whether a drawing that an address spells out is nothing but a picture. */
const isPlainDrawing = (address: string) => {
  const [start] = drawing.exec(address) ?? []
  if (!start || address.length - start.length > largestDrawing) return false
  try {
    const text = decodeURIComponent(address.slice(start.length))
    return (
      /^\s*<svg[\s>]/i.test(text) &&
      !activeDrawing.test(text) &&
      [...text.matchAll(references)].every(([, double, single]) => {
        const reference = withoutBlanks(double ?? single ?? '')
        return isFragment(reference) || isCarried(reference)
      })
    )
  } catch {
    return false
  }
}

const isAllowed = (written: string) => {
  const address = withoutBlanks(written)
  return /^(?:#|blob:)/i.test(address) || isCarried(address) || isPlainDrawing(address)
}

// As browsers read them: a line break ends a string, and the end of the text ends whatever is open.
const string = /"[^"\\\n\r\f]*(?:\\[\s\S][^"\\\n\r\f]*)*"?|'[^'\\\n\r\f]*(?:\\[\s\S][^'\\\n\r\f]*)*'?/.source
const comment = /\/\*[\s\S]*?(?:\*\/|$)/.source
const escaped = /\\(?:([\da-f]{1,6})(?:\r\n|\s)?|(\r\n|[\s\S]|$))/.source
const anyComment = new RegExp(comment, 'g')
const anyEscape = new RegExp(escaped, 'gi')

/** A string, or a name with its escapes and the comments that touch it. */
const token = new RegExp(`${string}|@?(?:[\\w-]+|[^\\0-\\x7f]+|${escaped}|${comment})+`, 'gi')

/** A name as it is meant. */
const plainName = (written: string) =>
  written
    .replace(anyEscape, (_, hex, sign) => {
      const code = Number.parseInt(hex, 16)
      return hex ? (code <= 0x10ffff ? String.fromCodePoint(code) : '') : sign.trim()
    })
    .toLowerCase()

const loads = /^(?:url|src|(?:-webkit-)?(?:image|image-set|cross-fade))$/

const matchAt = (pattern: RegExp, text: string, at: number) => {
  pattern.lastIndex = at
  return pattern.exec(text)
}

const opening = /\s*\(/y
const quotedAddress = new RegExp(`\\s*(${string})\\s*\\)`, 'y')
const plainAddress = /(?!\s*["'])([^\\)]*(?:\\[\s\S][^\\)]*)*)\)/y
const parenthesis = new RegExp(`${string}|${comment}|\\\\[\\s\\S]|([()])`, 'g')

/** Where the parenthesis that was opened before `from` is closed. */
const findClosing = (css: string, from: number) => {
  parenthesis.lastIndex = from
  let depth = 1
  for (let found = parenthesis.exec(css); found; found = parenthesis.exec(css)) {
    if (found[1]) depth += found[1] === '(' ? 1 : -1
    if (!depth) return parenthesis.lastIndex
  }
  return undefined
}

/** The address that a function is given, and the function's end. */
const readArgument = (css: string, name: string, from: number) => {
  // The others take pictures in many forms, and nothing that leaves the viewer needs them.
  const quoted = name === 'url' ? matchAt(quotedAddress, css, from) : null
  if (quoted) return { address: quoted[1].slice(1, -1), end: quotedAddress.lastIndex }
  const plain = name === 'url' ? matchAt(plainAddress, css, from) : null
  if (plain) return { address: plain[1], end: plainAddress.lastIndex }
  return { end: findClosing(css, from) }
}

/**
 * Rules or declarations in which "none" stands for all that would have to be fetched. Empty when they import others, or
 * write the name of what loads something so that it isn't seen at once.
 */
export const sanitizeExportCss = (css: string) => {
  let cleaned = ''
  let copied = 0
  token.lastIndex = 0
  for (let found = token.exec(css); found; found = token.exec(css)) {
    const [written] = found
    if (/^["']/.test(written)) continue
    const names = written.split(anyComment)
    const name = names[names.length - 1].toLowerCase()
    const meant = plainName(names.join(''))
    if (/^@import$/.test(meant)) return ''
    const start = matchAt(opening, css, token.lastIndex)
    if (!start) continue
    if (!loads.test(name)) {
      if (loads.test(meant) || loads.test(plainName(name))) return ''
      continue
    }
    const { address, end } = readArgument(css, name, opening.lastIndex)
    if (end === undefined) return ''
    token.lastIndex = end
    if (address !== undefined && isAllowed(address)) continue
    cleaned += `${css.slice(copied, found.index + written.length - name.length)}none`
    copied = end
  }
  return cleaned + css.slice(copied)
}
