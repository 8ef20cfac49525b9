/*
 * Checks `clearPngColor` by its effect: the browser decodes the changed file and a canvas gives
 * back its pixels, so the added chunk must be one that a real decoder accepts.
 */
import { expect, test } from 'vitest'
import { clearPngColor } from './png-transparency'

test.each([
  ['its colours', 'CAIAAAB7QOjdAAAAD0lEQVQI12P4z8DAwPAfAAcAAf921adgAAAAAElFTkSuQmCC'],
  ['a palette', 'CAMAAADD/I+4AAAABlBMVEX/AAAAAP9sof2OAAAAC0lEQVQI12NgYAQAAAQAAicCke4AAAAASUVORK5CYII='],
])('a colour of a picture with %s becomes transparent', async (_, data) => {
  // A red pixel and a blue one.
  const red = Uint8Array.from(atob(`iVBORw0KGgoAAAANSUhEUgAAAAIAAAAB${data}`), character => character.charCodeAt(0))
  // The result now holds a tRNS chunk, so the second call below gives undefined although blue is
  // in the picture.
  const cleared = clearPngColor(red, [255, 0, 0])!
  const picture = await createImageBitmap(new Blob([cleared as Uint8Array<ArrayBuffer>], { type: 'image/png' }))
  const context = document.createElement('canvas').getContext('2d')!
  context.drawImage(picture, 0, 0)
  expect([...context.getImageData(0, 0, 2, 1).data]).toEqual([0, 0, 0, 0, 0, 0, 255, 255])
  expect(clearPngColor(cleared, [0, 0, 255])).toBeUndefined()
})

test('damaged pictures are looked at no further than sound ones need', () => {
  const countless = new Uint8Array(12_000_000)
  countless.set([8, 3], 24)
  // A palette of millions of colours, and then as many empty parts.
  new DataView(countless.buffer).setUint32(8, 6_000_000)
  // The search goes on at 8 + 12 + 6,000,000, where zeros read as nearly 500,000 empty parts of 12
  // bytes.
  countless.set([0x50, 0x4c, 0x54, 0x45], 12)
  // Without a limit, this takes minutes.
  for (let shape = 0; shape < 1000; shape++) expect(clearPngColor(countless, [255, 0, 0])).toBeUndefined()
})
