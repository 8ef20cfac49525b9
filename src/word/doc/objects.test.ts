import { expect, test } from 'vitest'
import { concat, u8, u16, u32, utf16 } from '../../codecs/office-art/test-records'
import { parseWordBinaryDocument } from './parse-document'
import { docOf, sprm, text } from './test-doc'
import { renderWordBinaryHtml } from './write-document'

const letters = (value: string) => new TextEncoder().encode(`${value}\0`)
const file = u8(...Array.from({ length: 70 }, (_, index) => index))

/** A packed file as programs write it: with the path that it was unpacked to, and newer ones with names in Unicode. */
const packed = (name: string, isNew = false) => {
  const temporary = letters(`C:\\Temp\\${name}`)
  const names = [letters(name), letters(`C:\\${name}`), u32(0x30000, temporary.length), temporary]
  const wide = isNew ? [`C:\\Temp\\${name}`, name].map(text => [u32(text.length), utf16(text)]) : []
  const body = concat([u16(2), names, u32(file.length), file, wide, new Uint8Array(300)])
  return concat([u32(body.length), body])
}

test('files show where they lie in the text, all others at the end', () => {
  const streams = {
    'ObjectPool/_7/\x01Ole10Native': packed('a & b.pdf'),
    'ObjectPool/_9/\x01Ole10Native': packed('c.html'),
    'ObjectPool/_10/CONTENTS': u8(1),
    'ObjectPool/_11/Equation Native': u8(1),
  }
  const place = text('\x01', [sprm(0x6a03, 7, 0, 0, 0), sprm(0x080a, 1)])
  const document = parseWordBinaryDocument(docOf([place], { streams }))
  expect(document.assets).toMatchObject([
    { name: 'a & b.pdf', mime: 'application/pdf', bytes: file },
    { name: 'c.html', mime: 'application/octet-stream', bytes: file },
    { name: '10.bin', bytes: u8(1) },
  ])
  const [inText, atEnd] = renderWordBinaryHtml(document).split('<section')
  expect(inText).toContain('download="a &amp; b.pdf">📎 a &amp; b.pdf</a>')
  expect(atEnd.match(/download="[^"]*"/g)).toEqual(['download="c.html"', 'download="10.bin"'])
})

test('files keep names that only Unicode has', () => {
  const streams = { 'ObjectPool/_7/\x01Ole10Native': packed('新建.txt', true) }
  expect(parseWordBinaryDocument(docOf([text('a')], { streams })).assets).toMatchObject([{ name: '新建.txt' }])
})
