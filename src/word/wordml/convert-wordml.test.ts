/*
 * Sends small whole documents through the converter and reads the finished package back, so that
 * the expectations cover parsing, renaming, parts and relationships together. A body is wrapped
 * into a document, converted, unzipped and looked up by file name. Relationship ids are compared
 * literally, which ties these tests to the order in which the converter adds parts and links.
 */
import { strFromU8, unzipSync } from 'fflate'
import { expect, test } from 'vitest'
import { convertWordMlToDocx } from './convert-wordml'

const namespaces =
  'xmlns:w="http://schemas.microsoft.com/office/word/2003/wordml" xmlns:v="urn:schemas-microsoft-com:vml" ' +
  'xmlns:wx="http://schemas.microsoft.com/office/word/2003/auxHint" xmlns:aml="http://schemas.microsoft.com/aml/2001/core"'

/**
 * What goes in `before` stands beside the body, where the converter looks for fonts and lists.
 */
const wrap = (body: string, before = '') =>
  `<w:wordDocument ${namespaces}>${before}<w:body>${body}</w:body></w:wordDocument>`

/**
 * Gives a reader of the package's files. A name that the package lacks reads as undefined, which
 * is how the picture test sees that nothing was written.
 */
const convert = (text: string | Uint8Array) => {
  const bytes = typeof text === 'string' ? new TextEncoder().encode(text) : text
  const files = unzipSync(convertWordMlToDocx(bytes))
  return (name: string) => files[name] && strFromU8(files[name])
}

/** Markup without the declarations that the serializer repeats. */
const bare = (xml: string | undefined) =>
  xml?.replace(/ xmlns:\w+="[^"]*"/g, '').replace(/^.*?<w:body>|<\/w:body>.*$/gs, '')

test('text, looks and sections get their new names and places', () => {
  // The first section ends before a table and the second at the end of the body, so one has to
  // move into the paragraph and the other has to stay.
  const body =
    '<wx:sect><w:p><w:r><w:rPr><w:rFonts w:h-ansi="A" w:hint="fareast"/><w:b-cs/></w:rPr><w:fldChar w:fldCharType="start"/></w:r></w:p>' +
    '<w:sectPr><w:hdr w:type="odd"><w:p/></w:hdr><w:hdr w:type="first"><w:p/></w:hdr></w:sectPr><w:tbl/><w:sectPr/></wx:sect>'
  const file = convert(wrap(body, '<w:fonts><w:defaultFonts w:ascii="Song"/></w:fonts>'))
  expect(bare(file('word/document.xml'))).toBe(
    '<w:p><w:pPr><w:sectPr><w:headerReference w:type="default" r:id="rId1"/><w:headerReference w:type="first" r:id="rId2"/></w:sectPr></w:pPr>' +
      '<w:r><w:rPr><w:rFonts w:hAnsi="A" w:hint="eastAsia"/><w:bCs/></w:rPr><w:fldChar w:fldCharType="begin"/></w:r></w:p><w:tbl/><w:sectPr/>',
  )
  // Ids follow the order of work: the two headers are met while the body is converted and take
  // rId1 and rId2, then come styles and fonts.
  expect(file('word/_rels/document.xml.rels')).toMatch(/rId2.*header2\.xml.*rId3.*styles\.xml.*rId4.*fontTable\.xml/)
  // The source has no styles of its own here; the default fonts alone are reason enough for the
  // part.
  expect(file('word/styles.xml')).toContain('<w:rFonts w:ascii="Song"/>')
  expect(file('[Content_Types].xml')).toMatch(/header1\.xml.*header2\.xml.*document\.main\+xml.*styles\+xml/)
})

test('lists become numbering, and text keeps its spaces', () => {
  // Format 4 is the fifth in the list of number formats, counted from 0, and so becomes
  // lowerLetter.
  const level = '<w:lvl w:ilvl="0"><w:nfc w:val="4"/><w:lvlText w:val="%1)"/><w:suff w:val="Space"/></w:lvl>'
  const lists = `<w:lists><w:listDef w:listDefId="3">${level}</w:listDef><w:list w:ilfo="1"><w:ilst w:val="3"/></w:list></w:lists>`
  const body =
    '<w:p><w:pPr><w:listPr><w:ilvl w:val="0"/><w:ilfo w:val="1"/></w:listPr></w:pPr><w:r><w:t>a </w:t></w:r></w:p>'
  const file = convert(wrap(body, lists))
  expect(bare(file('word/document.xml'))).toBe(
    '<w:p><w:pPr><w:numPr><w:ilvl w:val="0"/><w:numId w:val="1"/></w:numPr></w:pPr>' +
      '<w:r><w:t xml:space="preserve">a </w:t></w:r></w:p>',
  )
  expect(bare(file('word/numbering.xml'))).toContain(
    '<w:abstractNum w:abstractNumId="3"><w:lvl w:ilvl="0"><w:numFmt w:val="lowerLetter"/><w:lvlText w:val="%1)"/>' +
      '<w:suff w:val="space"/></w:lvl></w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="3"/></w:num>',
  )
})

test('tables, lines and notes keep what they say', () => {
  // The style id "a-b" looks like a word to be joined but is a name of the author's, so it must
  // come through unchanged, while "bt-lr" and "at-least" must not.
  const cell =
    '<w:tc><w:tcPr><w:vmerge w:val="restart"/><w:textFlow w:val="bt-lr"/></w:tcPr>' +
    '<w:p><w:pPr><w:spacing w:line="300" w:line-rule="at-least"/><w:pStyle w:val="a-b"/></w:pPr>' +
    '<w:r><w:footnote><w:p><w:r><w:footnoteRef/><w:t>note</w:t></w:r></w:p></w:footnote></w:r></w:p></w:tc>'
  const file = convert(wrap(cell))
  expect(bare(file('word/document.xml'))).toBe(
    '<w:tc><w:tcPr><w:vMerge w:val="restart"/><w:textDirection w:val="btLr"/></w:tcPr>' +
      '<w:p><w:pPr><w:spacing w:line="300" w:lineRule="atLeast"/><w:pStyle w:val="a-b"/></w:pPr>' +
      '<w:r><w:footnoteReference w:id="1"/></w:r></w:p></w:tc>',
  )
  expect(bare(file('word/footnotes.xml'))).toContain(
    '<w:footnote w:id="1"><w:p><w:r><w:footnoteRef/><w:t xml:space="preserve">note</w:t></w:r></w:p></w:footnote>',
  )
  expect(file('word/_rels/document.xml.rels')).toContain('/footnotes" Target="footnotes.xml"')
})

test('pictures become files, unless their data is damaged', () => {
  const data = (name: string, text: string) => `<w:binData w:name="${name}">${text}</w:binData>`
  const shape = (name: string) => `<w:pict><v:imagedata src="${name}"/></w:pict>`
  // The line break inside the first picture has to be ignored, the second picture of the same name
  // must not replace the first, and the third has 3 characters where Base64 needs groups of 4.
  const pictures = data('wordml://1.PNG', 'QUJD\nREVG') + data('wordml://1.PNG', 'QUJD') + data('wordml://2.gif', 'QUJ')
  const file = convert(wrap(pictures + shape('wordml://1.PNG') + shape('wordml://2.gif')))
  expect(file('word/media/image1.png')).toBe('ABCDEF')
  expect(file('word/media/image2.gif')).toBeUndefined()
  expect(bare(file('word/document.xml'))).toBe(
    '<w:pict><v:imagedata r:id="rId1"/></w:pict><w:pict><v:imagedata/></w:pict>',
  )
})

test('links, their targets and reviewed text stay what they were, and comments stay out of the text', () => {
  const text = '<w:r><w:t>a</w:t></w:r>'
  // Without content the annotation stays empty, with no `aml:content` in it, as bookmarks are
  // written.
  const note = (type: string, content = '', more = '') =>
    `<aml:annotation aml:id="0" w:type="Word.${type}"${more}>${content && `<aml:content>${content}</aml:content>`}</aml:annotation>`
  const file = convert(
    wrap(
      `<w:hlink w:dest="https://a.example" w:target="_top">${text}</w:hlink><w:hlink w:bookmark="b">${text}</w:hlink>` +
        note('Bookmark.Start', '', ' w:name="b"') +
        note('Bookmark.End') +
        note('Deletion', text) +
        note('Comment', text),
    ),
  )
  const run = '<w:r><w:t xml:space="preserve">a</w:t></w:r>'
  expect(bare(file('word/document.xml'))).toBe(
    `<w:hyperlink r:id="rId1">${run}</w:hyperlink><w:hyperlink w:anchor="b">${run}</w:hyperlink>` +
      `<w:bookmarkStart w:name="b"/><w:del>${run}</w:del>`,
  )
  expect(file('word/_rels/document.xml.rels')).toContain('Target="https://a.example" TargetMode="External"')
})

/**
 * Both the mark and the text are stored in the machine's own byte order, so the signature fits the
 * bytes on either kind of machine. Taking one code unit per character is enough for the plain
 * ASCII used here.
 */
const utf16 = (text: string) => new Uint8Array(Uint16Array.from(`\ufeff${text}`, sign => sign.charCodeAt(0)).buffer)

test('the encoding is the one that the file declares', () => {
  // The bytes are UTF-16 whatever name is declared, so declaring UTF-8 is a contradiction that
  // must be refused.
  const declared = (encoding: string) => utf16(`<?xml version="1.0" encoding="${encoding}"?>${wrap('<w:p/>')}`)
  expect(bare(convert(declared('UTF-16'))('word/document.xml'))).toBe('<w:p/>')
  expect(() => convert(declared('UTF-8'))).toThrow(/^Invalid or unsupported Word 2003 XML encoding: .*conflicts/)
})

// One row for each refusal, in the order in which the converter checks: DTD, root, body and depth.
// The second root has the right name but no namespace, and 300 nested paragraphs exceed the limit
// of 256.
test.each([
  [`<!DOCTYPE a>${wrap('')}`, 'DTD'],
  ['<w:wordDocument/>', 'Invalid Word 2003 XML document.'],
  [`<w:wordDocument ${namespaces}/>`, 'no body'],
  [wrap('<w:p>'.repeat(300) + '</w:p>'.repeat(300)), 'too deep'],
])('%s is refused', (text, message) => {
  expect(() => convert(text)).toThrow(message)
})
