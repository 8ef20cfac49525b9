// Some programs store a web page where a Word 97–2003 document has its text. Its paragraphs are shown, with the little of
// their looks that plain text can have; the page itself never runs.

import { decodeWindows1252 } from '../../codecs/binary/binary'
import { decodeText } from '../../viewer'
import type { ParagraphBlock } from './document'
import type { InlineNode } from './inlines'
import { foldCharacterProperties, foldParagraphProperties } from './properties'

const blockNames = new Set('div p h1 h2 h3 h4 h5 h6 li pre blockquote tr'.split(' '))
const lineNames = new Set([...blockNames, 'table'])
/** Nothing in them is text. */
const silentNames = new Set('script style noscript iframe object embed svg'.split(' '))

/** The beginning of a file, without the zeros that stand between its letters in UTF-16. */
const beginning = (bytes: Uint8Array, length: number) => decodeWindows1252(bytes.subarray(0, length).filter(Boolean))

const looksLikeHtml = (bytes: Uint8Array) => /^\s*<(?:!doctype\s+html|html|body)\b/i.test(beginning(bytes, 1024))

/**
 * In little-endian UTF-16 the odd places hold the high bytes, which are zero for plain Latin
 * letters. The UTF-16 page in the tests has 15 letters, one of them Chinese, so 14 zeros stand
 * against a limit of 12.
 */
const isWide = (bytes: Uint8Array) => {
  const high = bytes.subarray(0, 1024).filter((_, index) => index % 2)
  return high.filter(byte => !byte).length > high.length * 0.8
}

const decodeHtmlBytes = (stream: Uint8Array) => {
  let end = stream.length
  while (end && !stream[end - 1]) end--
  // The zeros cut off at the end may include the high byte of the last letter. An odd end shows
  // that, and one byte is given back: 3e 00 is cut to 3e and then restored.
  if (isWide(stream)) return new TextDecoder('utf-16le').decode(stream.subarray(0, end + (end % 2)))
  const bytes = stream.subarray(0, end)
  const label = /charset\s*=\s*["']?([\w.-]+)/i.exec(beginning(bytes, 4096))?.[1].toLowerCase()
  try {
    // TextDecoder throws for a name it does not know, and the text is then decoded as if none were
    // given. Both older Chinese names are read as gb18030, which covers their characters.
    if (label) return new TextDecoder(/^gb(?:2312|k)$/.test(label) ? 'gb18030' : label).decode(bytes)
  } catch {
    // Nobody knows the encoding that the page names.
  }
  return decodeText(bytes).text
}

interface Tag {
  /**
   * Offsets in the page, the end just behind the tag. For a silent element the range runs on past
   * its closing tag.
   */
  start: number
  end: number
  /** Empty for comments, declarations and whatever else shows nothing. */
  name: string
  isClosing: boolean
  attributes: string
}

/** The position of the next ">" that stands in no quoted value. Quotes elsewhere mean nothing: some are never closed. */
const findTagEnd = (html: string, start: number) => {
  // A quote opens a value only when the last visible character before it was an equals sign. In
  // the doctype of the tests the apostrophe follows an N, so it is ignored and the next ">" ends
  // the tag.
  let quote = ''
  let last = ''
  for (let at = start; at < html.length; at++) {
    const character = html[at]
    if (quote) quote = character === quote ? '' : quote
    else if (last === '=' && (character === '"' || character === "'")) quote = character
    else if (character === '>') return at
    if (character > ' ') last = character
  }
  return -1
}

const afterSilentElement = (html: string, name: string, start: number) => {
  const closing = new RegExp(`</${name}(?=[\\s>]|$)`, 'gi')
  closing.lastIndex = start
  const found = closing.exec(html)
  const end = found ? findTagEnd(html, found.index) : -1
  // Without a closing tag all the rest of the page counts as silent.
  return end < 0 ? html.length : end + 1
}

function* readTags(html: string): Generator<Tag> {
  for (let start = html.indexOf('<'); start >= 0; ) {
    let end: number
    let tag = { name: '', isClosing: false, attributes: '' }
    if (html.startsWith('<!--', start)) {
      const last = html.indexOf('-->', start + 4)
      end = last < 0 ? html.length : last + 3
    } else {
      end = findTagEnd(html, start) + 1
      // The -1 of findTagEnd has become 0: this sign begins no whole tag, so it and all that
      // follows stay text, as in the test that expects "b <".
      if (!end) return
      const [, slash, name, attributes] = /^<\s*(\/?)\s*([a-z\d]*)([\s\S]*)>$/i.exec(html.slice(start, end)) ?? []
      tag = { name: (name ?? '').toLowerCase(), isClosing: slash === '/', attributes: attributes ?? '' }
      if (!tag.isClosing && silentNames.has(tag.name)) {
        end = afterSilentElement(html, tag.name, end)
        // Callers then see one nameless tag that covers the whole element, so its content reaches
        // neither the text nor the blocks.
        tag.name = ''
      }
    }
    yield { start, end, ...tag }
    start = html.indexOf('<', end)
  }
}

const entities: Record<string, string> = { amp: '&', apos: "'", gt: '>', lt: '<', nbsp: '\xa0', quot: '"' }

/**
 * A single pass decodes each place once, so "&amp;lt;" gives "&lt;" and goes no further.
 */
const decodeHtmlEntities = (text: string) =>
  text.replace(/&(?:(amp|apos|gt|lt|nbsp|quot)|#x([\da-f]+)|#(\d+));/gi, (whole, name, hex, decimal) => {
    if (name) return entities[name.toLowerCase()]
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
    // String.fromCodePoint would throw above this limit, so such a number stays as it was written.
    return code <= 0x10ffff ? String.fromCodePoint(code) : whole
  })

const separatorOf = ({ name, isClosing }: Tag) => {
  if (name === 'br' || (isClosing && lineNames.has(name))) return '\n'
  // Opening and closing cell tags both give a tab. Runs of tabs become one space later, so
  // neighbouring cells with a and b read "a b".
  return name === 'td' || name === 'th' ? '\t' : ''
}

const htmlFragmentText = (html: string) => {
  let text = ''
  let at = 0
  for (const tag of readTags(html)) {
    text += html.slice(at, tag.start) + separatorOf(tag)
    at = tag.end
  }
  // Entities are decoded only after the tags are gone, so that a decoded "<" cannot start one. A
  // no-break space outlives the merging of blanks, except at the ends, where trim takes it.
  return decodeHtmlEntities((text + html.slice(at)).replace(/\0/g, ''))
    .replace(/\r\n?/g, '\n')
    .replace(/[ \t\f\v]+/g, ' ')
    .replace(/ ?\n ?/g, '\n')
    .trim()
}

interface HtmlBlock {
  attributes: string
  content: string
}

/** The outermost elements that make paragraphs. */
function* readBlocks(html: string): Generator<HtmlBlock> {
  // Only tags named like the open block are counted. For the div within a div of the tests, depth
  // goes from 0 to 1, back to 0 and then to -1, which marks the end of the outer one.
  let open: Tag | undefined
  let depth = 0
  for (const tag of readTags(html)) {
    if (!blockNames.has(tag.name) || /\/\s*$/.test(tag.attributes)) continue
    if (!open) {
      if (!tag.isClosing) open = tag
    } else if (tag.name === open.name) {
      depth += tag.isClosing ? -1 : 1
      if (depth >= 0) continue
      yield { attributes: open.attributes, content: html.slice(open.end, tag.start) }
      open = undefined
      depth = 0
    }
  }
  // A block that is never closed reaches to the end of the page.
  if (open) yield { attributes: open.attributes, content: html.slice(open.end) }
}

const alignments: Record<string, number> = { center: 1, right: 2, justify: 3 }

/**
 * NaN when the property is missing or has another unit than pt. What must stand before the name
 * keeps longer names with the same ending from matching.
 */
const pointsIn = (css: string, property: string) =>
  Number(new RegExp(`(?:^|[;\\s])${property}\\s*:\\s*([\\d.]+)pt`, 'i').exec(css)?.[1] ?? Number.NaN)

/** In twips. Old documents that say nothing of it leave no room between lines and paragraphs; web pages do. */
const roomOfText = { lineSpacing: 384, spacingAfter: 120 }

const paragraphOf = ({ attributes, content }: HtmlBlock, text: string, index: number): ParagraphBlock => {
  const [, , css = ''] = /\bstyle\s*=\s*(["'])([\s\S]*?)\1/i.exec(attributes) ?? []
  const paraState = { ...foldParagraphProperties(), ...roomOfText }
  paraState.alignment = alignments[/text-align\s*:\s*([a-z]+)/i.exec(css)?.[1].toLowerCase() ?? ''] ?? 0
  paraState.firstLineIndent = Math.round((pointsIn(css, 'text-indent') || 0) * 20)
  const style = foldCharacterProperties()
  const size = pointsIn(css, 'font-size')
  // NaN fails the comparison, so without a size in points the default one stays. Others are held
  // between 8 and 96 points.
  if (size >= 0) style.fontSizeHalfPoints = Math.round(Math.min(96, Math.max(8, size)) * 2)
  // One bold element makes the whole paragraph bold, since all its inlines share one style. The
  // character required after the b keeps br from counting.
  style.bold = /font-weight\s*:\s*(?:bold|[6-9]00)/i.test(css) || /<(?:b|strong)[\s>]/i.test(content)
  style.italic = /font-style\s*:\s*italic/i.test(css) || /<(?:i|em)[\s>]/i.test(content)
  // A break goes before every line but the first. An empty line leaves just its break.
  const inlines = text
    .split('\n')
    .flatMap((line, number): InlineNode[] => [
      ...(number ? [{ type: 'lineBreak' as const, style }] : []),
      ...(line ? [{ type: 'text' as const, text: line, style }] : []),
    ])
  const id = `html-word-paragraph-${index + 1}`
  return { type: 'paragraph', id, styleId: 0, styleName: 'Normal', paraState, inlines, text, storyKind: 'main' }
}

/** The paragraphs of a web page in the place of a document; undefined when there is none. */
export const recoverHtmlWordDocument = (stream: Uint8Array) => {
  if (!looksLikeHtml(stream)) return undefined
  const html = decodeHtmlBytes(stream)
  const read = (blocks: Iterable<HtmlBlock>) =>
    [...blocks].map(block => ({ block, text: htmlFragmentText(block.content) })).filter(({ text }) => text)
  const found = read(readBlocks(html))
  // When no block shows text, the page itself becomes a single one, without looks of its own.
  const whole = found.length ? found : read([{ attributes: '', content: html }])
  return whole.length ? whole.map(({ block, text }, index) => paragraphOf(block, text, index)) : undefined
}
