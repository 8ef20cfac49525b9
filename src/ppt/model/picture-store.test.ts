/*
 * Checks how stored pictures become assets, on records built byte by byte. The helpers `picture`,
 * `entry` and `metafile` make single records; `read` puts them into a store inside a drawing
 * group, runs `parsePictures` and gives back the assets, the ids by position and the codes of the
 * diagnostics. `parseInlinePicture` is called directly, since it needs no store.
 */
import { deflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import type { Diagnostic } from '../../codecs/binary/errors'
import { officeArtTypes, readRecord } from '../../codecs/office-art/records'
import { atom, concat, container, u8, u16, u32 } from '../../codecs/office-art/test-records'
import { parseInlinePicture, parsePictures } from './picture-store'

const limits = { maxDepth: 64, maxRecords: 1000, maxAssetBytes: 10_000 }
const identifier = new Uint8Array(16)
const PNG = 0xf01e
const JPEG = 0xf01d
const DIB = 0xf01f
const EMF = 0xf01a

/**
 * An odd instance announces a second identifier before the tag byte, so 0x46b gets 32 bytes of
 * identifiers and 0 gets 16.
 */
const picture = (type: number, data: Uint8Array, { instance = 0 } = {}) =>
  atom(type, [identifier, ...(instance % 2 ? [identifier] : []), u8(255), data], { instance })
/** An entry of the store: a picture of its own, or the place of one in the other stream. */
const entry = (embedded?: Uint8Array, delayedAt = 0xffffffff, references = 1) =>
  atom(officeArtTypes.OfficeArtFBSE, [
    new Uint8Array(24),
    u32(references, delayedAt),
    u8(0, 2, 0, 0, 65, 0),
    embedded ?? [],
  ])
/**
 * The two large numbers are the width and height in EMU; at 9525 to the pixel they make 100 by 1.
 * `size` is the length after unpacking, which has to match the data.
 */
const metafile = (data: Uint8Array, compression: number, size = 100) =>
  atom(EMF, [identifier, u32(size, 0, 0, 0, 0, 952_500, 9525, data.length), u8(compression, 254), data])

const read = (entries: Uint8Array[], pictures = new Uint8Array(), maxAssetBytes = limits.maxAssetBytes) => {
  const bytes = container(0x040b, [container(officeArtTypes.OfficeArtBStoreContainer, entries)])
  const diagnostics: Diagnostic[] = []
  const group = readRecord({ bytes, limits, diagnostics, count: 0 }, 0)
  const { assets, pictureIds } = parsePictures(group, bytes, pictures, diagnostics, { ...limits, maxAssetBytes })
  return { assets, ids: Object.fromEntries(pictureIds), codes: diagnostics.map(({ code }) => code), diagnostics }
}

const png = concat([
  u8(0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10),
  new Uint8Array(8),
  u8(0, 0, 1, 0, 0, 0, 0, 50),
  new Uint8Array(4),
])

test('pictures are found by their place in the store, each decoded once', () => {
  const pictures = concat([new Uint8Array(5), picture(JPEG, u8(0xff, 0xd8), { instance: 0x46b })])
  const unused = entry(picture(PNG, png), undefined, 0)
  const { assets, ids, codes } = read(
    [entry(picture(PNG, png)), unused, entry(undefined, 5), entry(undefined, 5)],
    pictures,
  )
  // The unreferenced second entry gives no asset but still takes position 2. Entries 3 and 4 point
  // to the same place, so they share the asset named after the first of them.
  expect(ids).toEqual({ 1: 'image-1', 3: 'image-3', 4: 'image-3' })
  expect(assets).toMatchObject([
    { id: 'image-1', mimeType: 'image/png', width: 256, height: 50 },
    { id: 'image-3', mimeType: 'image/jpeg', sourceOffset: 5 },
  ])
  expect([assets[1].bytes.length, codes]).toEqual([2, []])
})

test('a bitmap gets the header of a file', () => {
  // A header of 40 bytes, then 256 colours of 4 bytes and one padded row of 4. The pixels
  // therefore start at 14 + 40 + 1024 = 1078 once the file header is in front.
  const dib = concat([u32(40, 1, 1), u16(1, 8), new Uint8Array(24), new Uint8Array(1028)])
  const [{ bytes, mimeType }] = read([picture(DIB, dib)]).assets
  expect([mimeType, String.fromCharCode(bytes[0], bytes[1]), bytes[10] | (bytes[11] << 8)]).toEqual([
    'image/bmp',
    'BM',
    1078,
  ])
})

test.each([
  ['a picture that is nowhere', entry(), ['BLIP_MISSING']],
  ['a place outside the other stream', entry(undefined, 7), ['BLIP_HEADER']],
  ['an entry that is cut', atom(officeArtTypes.OfficeArtFBSE, u8(1)), ['FBSE_HEADER']],
  ['a metafile of another size than it says', metafile(u8(1, 2), 254), ['METAFILE_LENGTH']],
  ['a metafile that can’t be unpacked', metafile(u8(1, 2), 0), ['METAFILE_DEFLATE']],
  ['a metafile packed in an unknown way', metafile(u8(1, 2), 1), ['METAFILE_COMPRESSION']],
])('%s costs only itself', (_what, damaged, codes) => {
  // The damaged entry comes first, so the good one must keep position 2 and the name `image-2`.
  const result = read([damaged, entry(picture(PNG, png))])
  expect(result.codes).toEqual(codes)
  expect(result.diagnostics[0].severity).toBe('warning')
  expect(result.ids).toEqual({ 2: 'image-2' })
})

test('what nobody can show is held, and says so', () => {
  // The second picture unpacks to the promised 100 bytes, but they hold no drawing; its size comes
  // from the header alone.
  const { assets, codes } = read([picture(0xf018, u8(1)), metafile(deflateSync(new Uint8Array(100)), 0)])
  expect(assets).toMatchObject([
    { mimeType: 'application/octet-stream', unsupported: true },
    { mimeType: 'image/emf', width: 100, height: 1, unsupported: true },
  ])
  expect(codes).toEqual(['IMAGE_FORMAT_UNSUPPORTED', 'IMAGE_FORMAT_UNSUPPORTED'])
})

test('all pictures together have one budget, and a shape’s own takes what is left', () => {
  const two = [picture(JPEG, new Uint8Array(60)), picture(JPEG, new Uint8Array(40))]
  expect(read(two, undefined, 100).assets).toHaveLength(2)
  // After the first picture 39 bytes are left, one too few for the second.
  expect(() => read(two, undefined, 99)).toThrow(expect.objectContaining({ code: 'LIMIT_ASSETS' }))
  const [bytes] = two
  expect(parseInlinePicture(bytes, 0, bytes.length, 'own', [], 60)).toMatchObject({ id: 'own', mimeType: 'image/jpeg' })
  expect(() => parseInlinePicture(bytes, 0, bytes.length - 1, 'own', [], 60)).toThrow('exceeds its containing stream')
})
