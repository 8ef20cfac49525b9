// Small DOCX packages for tests.

import { strToU8, zipSync } from 'fflate'

const main = 'http://schemas.openxmlformats.org/wordprocessingml/2006/main'
/**
 * Serves twice: as the namespace behind `r:`, and as the beginning of relationship types, so that
 * "image" becomes this address followed by "/image".
 */
const relations = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'
const namespaces =
  `xmlns:w="${main}" xmlns:r="${relations}" xmlns:v="urn:schemas-microsoft-com:vml" ` +
  'xmlns:m="http://schemas.openxmlformats.org/officeDocument/2006/math" ' +
  'xmlns:wp="http://schemas.openxmlformats.org/drawingml/2006/wordprocessingDrawing" ' +
  'xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" ' +
  'xmlns:wps="http://schemas.microsoft.com/office/word/2010/wordprocessingShape" ' +
  'xmlns:pic="http://schemas.openxmlformats.org/drawingml/2006/picture" ' +
  'xmlns:c="http://schemas.openxmlformats.org/drawingml/2006/chart"'

/**
 * The root element of each part by its type. `docxOf` looks it up without a fallback, so a new
 * type of part needs a row here first.
 */
const roots: Record<string, string> = {
  styles: 'w:styles',
  numbering: 'w:numbering',
  settings: 'w:settings',
  footnotes: 'w:footnotes',
  header: 'w:hdr',
  footer: 'w:ftr',
  fontTable: 'w:fonts',
}

/**
 * The keys of all three end up as ids in the relationships of the one document, so they must
 * differ from each other. File names are relative to the folder "word": "media/logo.png" is stored
 * as "word/media/logo.png", while the relationship keeps the short form.
 */
interface TestParts {
  /** Content of other parts by their type, such as "styles"; the id of their relationship is the type. */
  parts?: Record<string, string>
  /** Other files, by their relationship's id and type: `{ logo: ['image', 'media/logo.png', bytes] }`. */
  files?: Record<string, [type: string, name: string, data: Uint8Array]>
  /** Addresses outside the package by the id of their relationship. */
  links?: Record<string, string>
}

/**
 * Values go into the markup as they are, so an ampersand in an address must come escaped. `mode`
 * is a whole attribute with its leading space, which only links need.
 */
const relationship = (id: string, type: string, target: string, mode = '') =>
  `<Relationship Id="${id}" Type="${relations}/${type}" Target="${target}"${mode}/>`

/**
 * Used for both relationship files: that of the package, which leads to the document, and that of
 * the document, which leads to its parts, files and links.
 */
const list = (rows: string[]) =>
  strToU8(
    `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${rows.join('')}</Relationships>`,
  )

/**
 * Parts are declared one by one, other files by their extension. Only "png" is declared here, so a
 * file of another kind needs a line of its own.
 */
const contentTypes = (parts: string[]) =>
  '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">' +
  '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
  '<Default Extension="png" ContentType="image/png"/>' +
  ['document.main', ...parts]
    .map(type => {
      // Only the content type keeps the suffix: "document.main" is stored as "/word/document.xml"
      // but declared as "document.main+xml". For "styles" both are the same.
      const name = type.replace('.main', '')
      return `<Override PartName="/word/${name}.xml" ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.${type}+xml"/>`
    })
    .join('') +
  '</Types>'

/** A package whose document has this body. */
export const docxOf = (body: string, { parts = {}, files = {}, links = {} }: TestParts = {}) =>
  zipSync({
    '[Content_Types].xml': strToU8(contentTypes(Object.keys(parts))),
    '_rels/.rels': list([relationship('r', 'officeDocument', 'word/document.xml')]),
    'word/_rels/document.xml.rels': list([
      ...Object.keys(parts).map(type => relationship(type, type, `${type}.xml`)),
      ...Object.entries(files).map(([id, [type, name]]) => relationship(id, type, name)),
      ...Object.entries(links).map(([id, url]) => relationship(id, 'hyperlink', url, ' TargetMode="External"')),
    ]),
    'word/document.xml': strToU8(`<w:document ${namespaces}><w:body>${body}</w:body></w:document>`),
    ...Object.fromEntries(
      Object.entries(parts).map(([type, content]) => [
        `word/${type}.xml`,
        strToU8(`<${roots[type]} ${namespaces}>${content}</${roots[type]}>`),
      ]),
    ),
    ...Object.fromEntries(Object.values(files).map(([, name, data]) => [`word/${name}`, data])),
  })

/** A paragraph with one run of text. */
export const paragraph = (text: string, properties = '', runProperties = '') =>
  `<w:p><w:pPr>${properties}</w:pPr><w:r><w:rPr>${runProperties}</w:rPr><w:t xml:space="preserve">${text}</w:t></w:r></w:p>`
