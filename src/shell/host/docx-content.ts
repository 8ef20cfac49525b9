// Tells an empty Word document from one whose content was lost on the way to the page.

import { readAsArrayBuffer } from '../../viewer'

const embedded = 'img, svg, canvas, table, math, hr, object, embed'

/**
 * Whether the pages that the Word view drew show anything. Plain text and web pages don't count: under this name they are
 * mostly what a server says in place of the document.
 */
export const hasVisibleDocxContent = (root: ParentNode) =>
  [...root.querySelectorAll('section.docx, .zelvo-page')].some(
    page =>
      !page.querySelector('[data-word-text]') &&
      (page.textContent!.trim() !== '' || page.querySelector(embedded) !== null),
  )

const meaningfulTags = new Set('drawing pict object tbl oMath oMathPara sym altChunk contentPart'.split(' '))

const characterReference = /&#(?:x([\da-fA-F]+)|(\d+));/g

const isBlank = (text: string) =>
  text
    .replace(characterReference, (whole, hex, decimal) => {
      const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
      return code <= 0x10ffff ? String.fromCodePoint(code) : whole
    })
    .trim() === ''

/** Whether the XML of a document part holds text or an object. Scans without building a tree. */
export const hasMeaningfulDocxContent = (xml: unknown) => {
  if (typeof xml !== 'string') return false
  let position = 0
  while (position < xml.length) {
    const start = xml.indexOf('<', position)
    if (!isBlank(start < 0 ? xml.slice(position) : xml.slice(position, start))) return true
    if (start < 0) return false
    const section = xml.startsWith('<!--', start)
      ? { opening: '<!--', closing: '-->' }
      : xml.startsWith('<![CDATA[', start)
        ? { opening: '<![CDATA[', closing: ']]>' }
        : { opening: '<', closing: '>' }
    const from = start + section.opening.length
    const end = xml.indexOf(section.closing, from)
    if (end < 0) return false
    const inside = xml.slice(from, end)
    if (section.closing === ']]>' && !isBlank(inside)) return true
    const name = section.opening === '<' ? /^\s*([^\s/!?][^\s/]*)/.exec(inside)?.[1] : undefined
    if (name && meaningfulTags.has(name.slice(name.indexOf(':') + 1))) return true
    position = end + section.closing.length
  }
  return false
}

interface ZipReader {
  loadAsync(bytes: ArrayBuffer): Promise<{ file(path: string): { async(type: 'string'): Promise<string> } | null }>
}

const knownReader = () => (window as { JSZip?: ZipReader }).JSZip

let attempt: Promise<ZipReader> | undefined

/** The ZIP reader that lies beside the Word worker. One attempt serves every caller. */
export const loadZipReader = (): Promise<ZipReader> => {
  const known = knownReader()
  if (known) return Promise.resolve(known)
  return (attempt ??= new Promise((resolve, reject) => {
    const script = document.createElement('script')
    const finish = () => {
      const reader = knownReader()
      if (reader) resolve(reader)
      else reject(new Error('Zip library unavailable'))
    }
    script.onload = script.onerror = finish
    script.src = '/office/vendor/docx/jszip.min.js'
    document.head.appendChild(script)
  }))
}

/** The XML of a package's main part; undefined where there is none. */
export const readDocxDocumentPart = async (file?: Blob, loadReader?: () => Promise<ZipReader>) => {
  if (!file || !loadReader) return undefined
  const archive = await (await loadReader()).loadAsync(await readAsArrayBuffer(file))
  return archive.file('word/document.xml')?.async('string')
}

const beginsWith = async (file: Blob, ...signature: number[]) => {
  const bytes = new Uint8Array(await readAsArrayBuffer(file.slice(0, signature.length)))
  return signature.every((byte, index) => bytes[index] === byte)
}

/**
 * Whether a document whose pages look empty holds content that should have shown. An older Word document was opened as
 * what it is, so nothing was lost; one that can't be read counts as lost.
 */
export const hasLostDocxContent = async (file: Blob) => {
  try {
    if (await beginsWith(file, 0xd0, 0xcf, 0x11, 0xe0)) return false
    const part = await readDocxDocumentPart(file, loadZipReader)
    return part === undefined || hasMeaningfulDocxContent(part)
  } catch {
    return true
  }
}
