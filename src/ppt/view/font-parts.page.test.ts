/*
 * Checks that a web font of the page travels inside the slide's markup, by comparing the measured
 * width of some words with where their ink ends once the markup is decoded as a picture.
 */
import { expect, test } from 'vitest'
import { createFontParts } from './font-parts'
import { decodeSlide } from './slide-picture'

const font = new URL('../../../node_modules/@fontsource/carlito/files/carlito-latin-400-normal.woff2', import.meta.url)
  .href

/** Where the ink on a picture ends. */
const widthOf = (image: CanvasImageSource) => {
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  const { width, height } = canvas
  context.drawImage(image, 0, 0)
  const { data } = context.getImageData(0, 0, width, height)
  let end = 0
  // Four bytes make a pixel, the last its alpha; at byte 1240 that is pixel 310, column 10 of a
  // canvas 300 wide.
  for (let at = 0; at < data.length; at += 4) if (data[at + 3] > 128) end = Math.max(end, (at / 4) % width)
  return end
}

test('words are drawn in the font of the page that they were measured with', async () => {
  const style = document.createElement('style')
  style.textContent = `@font-face{font-family:"Slide Sans";font-weight:400;src:url(${font}) format("woff2")}`
  // The sheet must be in place before createFontParts, which reads the page's font rules at once.
  document.head.append(style)
  const text = 'Illicit filling'
  let width = 0
  const markup = await createFontParts(document)(measurer => {
    // Rendering may happen twice if the font loads late; the last measurement counts.
    width = measurer!.measure(text, { fontFamily: 'Slide Sans', fontSize: 30 }).width
    return `<svg xmlns="http://www.w3.org/2000/svg" width="300" height="150"><text y="40" font-family="'Slide Sans', monospace" font-size="30">${text}</text></svg>`
  })
  const image = await decodeSlide(new Blob([markup], { type: 'image/svg+xml' }), document)
  expect(Math.abs(widthOf(image) - width)).toBeLessThan(4)
  style.remove()
})
