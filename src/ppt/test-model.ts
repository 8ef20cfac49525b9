// Makes small presentation models for tests of what draws and plays them.

import type { PptPresentation, PptShape, PptSlide } from './model/types'

/** A rectangle of one colour. */
export const colouredShape = (
  id: number,
  color: string,
  bounds = { x: 0, y: 0, width: 960, height: 540 },
): PptShape => ({
  id,
  kind: 'shape',
  bounds,
  rotation: 0,
  flipH: false,
  flipV: false,
  preset: 1,
  fill: { kind: 'solid', color, opacity: 1 },
  hidden: false,
  source: { offset: 0, recordType: 0, shapeType: 1, properties: {} },
})

/** Slides of 960 by 540 pixels, unless they say otherwise. */
export const makeModel = (...slides: Partial<PptSlide>[]): PptPresentation => {
  // The first slide's size becomes that of the whole presentation, and 960 by 540 stands in when
  // there are no slides or the first gives none. A size on a later slide changes that slide alone:
  // with 400 by 300 on the second, the model still says 960 by 540.
  const size = slides[0]?.size ?? { width: 960, height: 540 }
  // Each slide's own fields are spread after the defaults, so they replace them whole, ids and
  // index included. Otherwise two slides get ids 256 and 257 and display numbers 1 and 2.
  return {
    format: 'ppt',
    version: '',
    size,
    slides: slides.map((slide, index) => ({
      id: 256 + index,
      persistId: index,
      index,
      size,
      shapes: [],
      background: { kind: 'solid', color: '#ffffff', opacity: 1 },
      showMasterShapes: false,
      colorScheme: [0, 0, 0, 0, 0, 0, 0, 0],
      displayNumber: index + 1,
      suppressHeaderFooter: false,
      ...slide,
    })),
    masters: [],
    fonts: [],
    assets: [],
    extras: { hyperlinks: [], sounds: [], media: [], oleObjects: [], comments: [], animationRecordTypes: [] },
    diagnostics: [],
    metadata: { firstSlideNumber: 1, omitTitlePlace: false, slideCount: slides.length, source: '' },
    stats: { inputBytes: 0, streamBytes: 0, recordCount: 0, shapeCount: 0, parseTimeMs: 0, assetBytes: 0 },
  }
}
