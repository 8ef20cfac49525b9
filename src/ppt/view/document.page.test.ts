/*
 * Draws one-colour slides on real canvases and checks what is left on them: pixel size, colour,
 * the state in the data attribute, and the document's counters. The tests turn on timing, since a
 * draw waits for its picture while newer requests, releases or closing may change what its canvas
 * is meant to show.
 */
import { expect, test } from 'vitest'
import type { PptSlide } from '../model/types'
import { colouredShape, makeModel } from '../test-model'
import { createPptDocument } from './document'

/**
 * Builds a new model for each call, because closing a document empties the model it was given.
 */
const open = (...slides: Partial<PptSlide>[]) => createPptDocument(makeModel(...slides), 'direct', () => {})
const red = { shapes: [colouredShape(2, '#ff0000')] }
const blue = { shapes: [colouredShape(2, '#0000ff')] }

const stateOf = ({ width, height, dataset }: HTMLCanvasElement) => `${dataset.renderState} ${width} × ${height}`
const colourOf = (canvas: HTMLCanvasElement) =>
  [...canvas.getContext('2d')!.getImageData(canvas.width / 2, canvas.height / 2, 1, 1).data].slice(0, 3).join()

test('a slide gets as many pixels as scale and screen call for', async () => {
  const slides = open(red)
  const canvas = document.createElement('canvas')
  // Pixels are 960 × 1.5 × 2 = 2880 across; the CSS width leaves out the pixel ratio, 960 × 1.5 =
  // 1440.
  await slides.renderSlide(0, canvas, { scale: 1.5, pixelRatio: 2 })
  expect(stateOf(canvas)).toBe('rendered 2880 × 1620')
  expect([canvas.style.width, canvas.style.height]).toEqual(['1440px', '810px'])
  expect(colourOf(canvas)).toBe('255,0,0')
})

test('what is refused leaves the canvas alone', async () => {
  const canvas = document.createElement('canvas')
  // The index must be refused before the request is recorded, as a failure while drawing would set
  // the state to "error".
  await expect(open(red).renderSlide(1, canvas)).rejects.toMatchObject({ code: 'SLIDE_INDEX' })
  expect(canvas.dataset.renderState).toBeUndefined()
})

test('of two draws on one canvas the newer shows, and a release wins over both', async () => {
  const slides = open(red, blue)
  const canvas = document.createElement('canvas')
  // Neither draw is awaited here: the second replaces the canvas's request before the first has
  // its picture, so the first finds itself stale.
  const draws = [slides.renderSlide(0, canvas), slides.renderSlide(1, canvas)]
  expect((await Promise.all(draws)).map(({ cancelled }) => cancelled)).toEqual([true, undefined])
  expect(colourOf(canvas)).toBe('0,0,255')
  const third = slides.renderSlide(1, canvas)
  // Runs before the third draw resumes, even though that one reuses the finished picture of slide
  // 1.
  expect(await slides.releaseSlide(1)).toBe(true)
  expect((await third).cancelled).toBe(true)
  expect(stateOf(canvas)).toBe('released 1 × 1')
  // Only the second draw was painted; the first and third count as cancelled.
  expect(await slides.cacheStats()).toMatchObject({ svgRenders: 1, cancellations: 2, attachedCanvases: 0 })
})

test('closing frees canvases and the parsed file', async () => {
  const slides = open(red)
  const canvas = document.createElement('canvas')
  await slides.renderSlide(0, canvas)
  await slides.close()
  expect(stateOf(canvas)).toBe('closed 1 × 1')
  // The slide count was taken at creation, so it outlives the emptied list.
  expect(slides).toMatchObject({ closed: true, slideCount: 1, model: { slides: [], assets: [] } })
  await expect(slides.renderSlide(0, canvas)).rejects.toMatchObject({ code: 'DOCUMENT_CLOSED' })
})
