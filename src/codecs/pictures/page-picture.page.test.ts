/*
 * Paints a canvas in the browser, sends it through encodePagePicture and draws the resulting file
 * back, to learn which format was chosen, how large the file is and whether any byte of the pixels
 * changed. The tests cover three ways through the encoder: few colours, noisy photos, and many
 * colours that still compress well.
 */
import { expect, test } from 'vitest'
import { encodePagePicture } from './page-picture'

const width = 300
const height = 200

/** Whether a canvas holds the same after it went through a file, whose size is compared with the browser's own. */
const encode = async (paint: (context: CanvasRenderingContext2D) => void) => {
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width, height })
  const context = canvas.getContext('2d', { alpha: false })!
  context.fillStyle = '#fff'
  context.fillRect(0, 0, width, height)
  paint(context)
  const read = () => context.getImageData(0, 0, width, height).data
  const before = read()
  // Only 'export' weighs formats against each other; 'print' returns the PNG as the browser writes
  // it, which serves here as the measure of size.
  const file = (await encodePagePicture(canvas, 'export'))!
  const plain = await encodePagePicture(canvas, 'print')
  context.clearRect(0, 0, width, height)
  context.drawImage(await createImageBitmap(file), 0, 0)
  const after = read()
  const isExact = before.every((value, index) => value === after[index])
  return { isExact, type: file.type, share: file.size / plain!.size }
}

test('a page of text loses nothing and takes less than the browser makes of it', async () => {
  const page = await encode(context => {
    context.font = '9px serif'
    context.fillStyle = '#000'
    for (let y = 10; y < height; y += 10)
      context.fillText('The quick brown fox jumps over the lazy dog, again and again', 5, y)
  })
  expect(page.type).toBe('image/png')
  expect(page.share).toBeLessThan(0.6)
  expect(page.isExact).toBe(true)
})

test('photos become a JPEG, drawings with many colours stay as they are', async () => {
  const photo = await encode(context => {
    const image = context.createImageData(width, height)
    let noise = 1
    for (let at = 0; at < image.data.length; at++) {
      noise = (noise * 16807) % 2147483647
      // Every fourth byte is alpha; the others stay between 60 and 179, a ramp below 100 plus
      // noise below 20.
      image.data[at] = at % 4 === 3 ? 255 : 60 + ((at / 8) % 100) + (noise % 20)
    }
    context.putImageData(image, 0, 0)
  })
  expect(photo.type).toBe('image/jpeg')
  const drawing = await encode(context => {
    // 300 columns give 300 colours, more than the 256 that a palette holds, so this takes the
    // browser's own PNG.
    for (let x = 0; x < width; x++) {
      context.fillStyle = `rgb(${x % 256} ${x >> 1} 9)`
      context.fillRect(x, 0, 1, height)
    }
  })
  expect(drawing).toMatchObject({ type: 'image/png', isExact: true })
})
