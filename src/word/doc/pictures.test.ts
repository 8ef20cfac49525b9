/*
 * Builds the bytes of pictures by hand, sets each into a document of one character, and checks the
 * HTML that comes out after parsing and rendering. The helpers nest: picture data goes into a
 * record, perhaps into a store entry around it, then behind a picture header, and `markupOf` takes
 * the result through the whole reader and writer.
 */
import { deflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { atom, concat, container, type Part, u8, u16, u32 } from '../../codecs/office-art/test-records'
import { emf, emfEnd, emfRecord } from '../../codecs/pictures/metafiles/test-metafiles'
import { parseWordBinaryDocument } from './parse-document'
import { docOf, sprm, text } from './test-doc'
import { renderWordBinaryHtml } from './write-document'

const png = u8(0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10, 1)
/**
 * Two bytes follow the end marker ff d9, so a reader that stopped there would fail the test of the
 * whole photo.
 */
const jpeg = u8(0xff, 0xd8, 0xff, 0xe1, 1, 0xff, 0xd9, 2, 3)
const tiff = u8(0x49, 0x49, 0x2a, 0, 1)
const rectangle = emf([emfRecord(43, 10, 10, 60, 40), emfEnd])

const raster = (type: number, data: Uint8Array) => atom(type, [new Uint8Array(17), data])
const metafile = (data: Uint8Array) => {
  // Packed first, because the sizes that stand before the data hold both the plain and the packed
  // length.
  const packed = deflateSync(data)
  const sizes = u32(data.length, 0, 0, 0, 0, 952_500, 952_500, packed.length)
  return atom(0xf01a, [new Uint8Array(16), sizes, u8(0, 254), packed])
}
const stored = (blip: Uint8Array) => atom(0xf007, [new Uint8Array(36), blip])

/** A picture of 100 by 50 pixels as the Data stream holds it. */
const pictureOf = (content: Part, { mapping = 100 } = {}) => {
  const records = concat(content)
  // The four numbers start at byte 28: goals of 1500 twips each, then scales of 1000 and 500 per
  // mille. That makes 1500 by 750 twips, or 100 by 50 pixels at 15 twips each.
  const sizes = [new Uint8Array(20), u16(1500, 1500, 1000, 500), new Uint8Array(32)]
  return concat([u32(68 + records.length), u16(68, mapping), sizes, records])
}

const markupOf = (data: Uint8Array, resources: 'allow' | 'block' = 'block') => {
  // The four zero bytes are the picture's offset, the very start of `data`.
  const place = text('\x01', [sprm(0x6a03, 0, 0, 0, 0), sprm(0x0855, 1)])
  const document = parseWordBinaryDocument(docOf([place], { data }))
  return renderWordBinaryHtml(document, { externalResourcePolicy: resources }).replace(/^<p[^>]*>|<\/p>$/g, '')
}

const shape = container(0xf004, [atom(0xf00a, u32(1, 0))])

test('the best of several formats shows, at its size on the page', () => {
  // The metafile stands first, yet the PNG must win: rank decides, not order.
  const markup = markupOf(pictureOf([shape, stored(metafile(rectangle)), stored(raster(0xf01e, png))]))
  expect(markup).toContain(`src="data:image/png;base64,${btoa(String.fromCharCode(...png))}"`)
  expect(markup).toContain('width:100px;height:50px;max-width:none')
})

test('packed drawings show, a photo is whole, and what no web view shows can be saved', () => {
  expect(markupOf(pictureOf([shape, metafile(rectangle)]))).toContain(
    '<img class="zelvo-image" src="data:image/svg+xml',
  )
  const photo = `data:image/jpeg;base64,${btoa(String.fromCharCode(...jpeg))}`
  // No record surrounds these bytes, so only the search by signature can find them.
  expect(markupOf(pictureOf(jpeg))).toContain(photo)
  expect(markupOf(pictureOf(raster(0xf029, tiff)))).toMatch(/^<a class="zelvo-attachment[^>]*href="data:image\/tiff/)
})

test('a picture elsewhere loads only where the app allows it, one on the author’s disk never', () => {
  // A length byte precedes the name, and 102 marks the header as naming a file. The byte counts
  // characters, so names here must be ASCII and at most 255 long.
  const linked = (name: string) => pictureOf([u8(name.length), new TextEncoder().encode(name)], { mapping: 102 })
  const address = 'https://a.example/1.png'
  expect(markupOf(linked(address))).toBe(`<span class="zelvo-image-fallback">🖼 ${address}</span>`)
  expect(markupOf(linked(address), 'allow')).toContain(`<img class="zelvo-image" src="${address}"`)
  expect(markupOf(linked('C:\\a.png'), 'allow')).not.toContain('<img')
})

test('a damaged picture can be saved, an empty one leaves its room, a drawn line nothing', () => {
  expect(markupOf(pictureOf([shape, metafile(emf([emfEnd]))]))).toMatch(/^<img/)
  // The shape ends at byte 92 of 122, so the 30 bytes left over keep it from passing as a mere
  // drawing. In the next case it ends exactly with the picture, and nothing is shown.
  expect(markupOf(pictureOf([shape, new Uint8Array(30)]))).toMatch(/^<a class="zelvo-attachment/)
  expect(markupOf(pictureOf(shape))).toBe('<br>')
})
