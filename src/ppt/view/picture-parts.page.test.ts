/*
 * Checks in a real browser that pictures end up in a slide's markup as data URLs, and that heavy
 * ones are made lighter on the way. Assets are made here, from seeded noise, a plain red PNG or
 * zeros. The helper embed registers one through placeholderOf, which has to come before assemble,
 * then decodes the result and looks at its middle. Sizes are measured against slides of 300 × 200,
 * which allow a longest side of 600 pixels.
 */
import { expect, test } from 'vitest'
import { encodeRgbaPng } from '../../codecs/pictures/raster'
import { dataUrlFromBytes } from '../../codecs/text/base64'
import type { PptAsset } from '../model/types'
import { createPictureParts } from './picture-parts'

/** A picture of noise, which can't be packed well, red in its middle. */
const makePhoto = async (side: number, mimeType: string): Promise<PptAsset> => {
  const canvas = new OffscreenCanvas(side, side)
  const context = canvas.getContext('2d')!
  const noise = context.createImageData(side, side)
  // A fixed seed gives the same noise on every run. The products stay far below 2^53, so the
  // remainders are exact; the first byte is 48271 & 255 = 143.
  let seed = 1
  for (let at = 0; at < noise.data.length; at++) {
    seed = (seed * 48_271) % 2_147_483_647
    noise.data[at] = at % 4 === 3 ? 255 : seed & 255
  }
  context.putImageData(noise, 0, 0)
  context.fillStyle = '#f00'
  context.fillRect(side / 4, side / 4, side / 2, side / 2)
  const bytes = new Uint8Array(await (await canvas.convertToBlob({ type: mimeType, quality: 1 })).arrayBuffer())
  // The id has to differ by size and type, because the text of a picture is kept by id: with a
  // shared one, the second photo would come back as the first.
  return { id: `image-${side}-${mimeType.slice(6)}`, mimeType, bytes, width: side, height: side, sourceOffset: 0 }
}

type Pictures = ReturnType<typeof createPictureParts>

/** What a picture becomes within a slide; it still has to be red in its middle. */
const embed = async (pictures: Pictures, asset: PptAsset) => {
  // Two things must come through unchanged: a letter outside ASCII, and a placeholder whose id was
  // never registered.
  const slide = await (await pictures.assemble(`<a>${pictures.placeholderOf(asset)}</a>é blob:slidor/other`)).text()
  const [, url] = /^<a>(data:[^<]*)<\/a>é blob:slidor\/other$/.exec(slide)!
  const image = new Image()
  image.src = url
  await image.decode()
  const pixels = new OffscreenCanvas(1, 1).getContext('2d')!
  // Moves the centre onto the only pixel: a picture 100 wide starts at -50, so its column 50 is
  // what gets read.
  pixels.drawImage(image, -image.width / 2, -image.height / 2)
  const [red, green] = pixels.getImageData(0, 0, 1, 1).data
  expect([red > 240, green < 20]).toEqual([true, true])
  return { width: image.width, url }
}

test('a picture travels within the slide, with no more pixels than slides show', async () => {
  const pictures = createPictureParts({ width: 300, height: 200 }, document)
  const sizeOf = async (asset: PptAsset) => (await embed(pictures, asset)).width
  for (const type of ['image/png', 'image/jpeg']) {
    // The small photo is under the 256 KiB that need no relief and keeps its 100 pixels; the large
    // one is scaled by 600 / 1000.
    expect([await sizeOf(await makePhoto(100, type)), await sizeOf(await makePhoto(1000, type))]).toEqual([100, 600])
  }
  const sound: PptAsset = { id: 'sound-1', mimeType: 'audio/wav', bytes: new Uint8Array(9), sourceOffset: 0 }
  expect(pictures.placeholderOf(sound)).toBeUndefined()
})

test('a drawing holds its pictures packed', async () => {
  const side = 300
  const png = encodeRgbaPng(
    side,
    side,
    new Uint8Array(side * side * 4).map((_, at) => (at % 4 === 0 || at % 4 === 3 ? 255 : 0)),
  )
  const size = `width="${side}" height="${side}"`
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" ${size}><image ${size} href="${dataUrlFromBytes(png, 'image/png')}"/></svg>`
  const asset = { id: 'image-1', mimeType: 'image/svg+xml', bytes: new TextEncoder().encode(drawing), sourceOffset: 0 }
  const { width, url } = await embed(createPictureParts({ width: 300, height: 200 }, document), asset)
  // The side of 300 is within 600, so no pixels are lost. Base64 makes the URL a third longer than
  // the drawing's bytes, so a tenth of the length is only reached if the picture inside was
  // encoded anew.
  expect([width, url.length < drawing.length / 10]).toEqual([side, true])
})

test('a heavy picture that can’t be read stays as it is', async () => {
  const pictures = createPictureParts({ width: 300, height: 200 }, document)
  // More than 262,144 bytes, so lightening is tried, fails on the zeros and is given up. Base64
  // turns every 3 bytes into 4 letters: 300,000 become 400,000 without padding.
  const bytes = new Uint8Array(300_000)
  const url = pictures.placeholderOf({ id: 'image-1', mimeType: 'image/jpeg', bytes, sourceOffset: 0 })
  expect((await pictures.assemble(`${url}`)).size).toBe('data:image/jpeg;base64,'.length + 400_000)
})
