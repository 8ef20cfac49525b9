// Texts whose letters differ in their looks, as markup of a few harmless tags.
import { escapeHtml } from '../../codecs/text/escape'

/** A run of text; its font says in short names what the file says of it. */
interface HtmlRun {
  v?: string
  s?: {
    u?: boolean
    uval?: string
    /** In points. */
    sz?: number | string
    outline?: boolean
    shadow?: boolean
    b?: boolean
    i?: boolean
    strike?: boolean
    valign?: string
  }
}

export const underlineStyles = ['single', 'double', 'single-accounting', 'double-accounting']
export const maxFontSize = 409

const verticalTags = new Map([
  ['superscript', 'sup'],
  ['super', 'sup'],
  ['subscript', 'sub'],
])

const runToHtml = ({ v: text, s: font }: HtmlRun) => {
  if (!text) return ''
  if (!font) return escapeHtml(text)
  const size = Number(font.sz)
  const style = [
    font.u && 'text-decoration: underline;',
    underlineStyles.includes(font.uval ?? '') && `text-underline-style:${font.uval};`,
    size > 0 && Number.isFinite(size) && `font-size:${Math.min(size, maxFontSize)}pt;`,
    font.outline && 'text-effect: outline;',
    font.shadow && 'text-shadow: auto;',
  ]
  const tags = [font.b && 'b', font.i && 'i', font.strike && 's', verticalTags.get(font.valign ?? '')].filter(
    tag => tag,
  )
  const open = tags.map(tag => `<${tag}>`).join('')
  const close = tags.map(tag => `</${tag}>`).reverse()
  return `<span style="${style.filter(part => part).join('')}">${open}${escapeHtml(text)}${close.join('')}</span>`
}

/** The markup of runs. Nothing of the file's own choosing gets into it but text. */
export const richTextToHtml = (runs: readonly HtmlRun[]) => runs.map(runToHtml).join('')

const allowedStyles = [
  /^text-decoration:underline$/,
  new RegExp(`^text-underline-style:(?:${underlineStyles.join('|')})$`),
  /^font-size:\d+(?:\.\d+)?pt$/,
  /^text-effect:outline$/,
  /^text-shadow:auto$/,
]

const filterTag = (inside: string) => {
  const name = inside.trim().toLowerCase()
  if (/^\/?(?:b|i|s|sup|sub)$|^\/span$/.test(name)) return `<${name}>`
  if (/^br\s*\/?$/.test(name)) return '<br/>'
  const style = /^span style="([^"]*)"$/.exec(name)?.[1]
  if (style === undefined) return escapeHtml(`<${inside}>`)
  const declarations = style.split(';').map(declaration =>
    declaration
      .split(':')
      .map(part => part.trim())
      .join(':'),
  )
  const kept = declarations.filter(declaration => allowedStyles.some(allowed => allowed.test(declaration)))
  return `<span style="${kept.map(declaration => `${declaration};`).join('')}">`
}

/** Leaves of a text's markup what `richTextToHtml` writes; other tags become text. */
export const filterRichText = (html: string) =>
  html.replace(/<([^>]*)>|</g, (_, inside: string | undefined) => (inside === undefined ? '&lt;' : filterTag(inside)))
