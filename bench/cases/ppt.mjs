/*
 * Builds binary PPT presentations record by record and pairs each with a PPTX of the same make-up
 * from pptx.mjs. The record helpers are TypeScript, so they are loaded through Vite before
 * anything else here can run. Text and shapes are made once and shared by the slides, while the
 * pictures are made for each deck. Slides refer to pictures by number, so the order of the picture
 * store matters.
 */
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { runnerImport } from 'vite'
import { deck, noise } from './pptx.mjs'

/** @param {string} path @returns {Promise<any>} */
const load = async path =>
  (await runnerImport(join(fileURLToPath(new URL('../..', import.meta.url)), path), { configFile: false })).module

/** @type {typeof import('../../src/ppt/test-presentation')} */
const { atom, container, drawing, presentation, propertyTable, shape, text, textBox, u16, u32 } =
  await load('src/ppt/test-presentation.ts')
/** @type {typeof import('../../src/ppt/model/constants')} */
const { RT } = await load('src/ppt/model/constants.ts')

/**
 * Each line has 20 plain and 16 bold characters, counting its \r, so twelve lines make 432. The
 * character runs in the style below add up to 433, as its paragraph run does: the last run covers
 * one character past the text.
 */
const line = ['A line of text with ', 'some of it bold\r']
const lines = Array.from({ length: 12 }, () => line)
  .flat()
  .join('')
/** 16 points, and the second half of each line bold. */
const style = atom(RT.StyleTextPropAtom, [
  [u32(lines.length + 1), u16(0), u32(0)],
  Array.from({ length: 12 }, () => line.map((part, bold) => [u32(part.length, 0x20001), u16(bold, 16)])).flat(),
  [u32(1, 0)],
])
const textShape = shape({ id: 1025, preset: 202, box: [40, 60, 420, 560], children: textBox(text(lines, 4, style)) })
/**
 * 0xc47244 is the 4472C4 that fills the shapes in pptx.mjs, with its bytes reversed.
 */
const shapes = [2, 3, 13, 9, 12, 106].map((preset, index) =>
  shape({ id: 1030 + index, preset, box: [500 + index * 70, 600, 60, 60], properties: { 385: 0xc47244 } }),
)
/** @param {number} number @param {[number, number, number, number]} box */
const picture = (number, box) => shape({ id: 1050 + number, preset: 75, box, properties: { 260: number } })

/** Slides with text, shapes and a picture each, and a logo from the master. @param {number} count @param {number} side */
export const oldDeck = (count, side) => {
  // The logo comes first and so is picture 1, which the master uses. The slide at index 0
  // therefore shows picture 2.
  const pictures = [noise(200), ...Array.from({ length: count }, () => noise(side))].map(png =>
    atom(0xf01e, [new Uint8Array(17), png], { instance: 0x6e0 }),
  )
  // Each entry stores the length of its picture and where it starts among the joined pictures: the
  // first at 0, the second at the length of the first. Both lists must keep the same order.
  let offset = 0
  const entries = pictures.map(({ length }) => {
    const entry = atom(RT.OfficeArtFBSE, [new Uint8Array(20), u32(length, 1, offset), new Uint8Array(4)], {
      version: 2,
    })
    offset += length
    return entry
  })
  const store = container(RT.OfficeArtBStoreContainer, entries)
  return presentation({
    document: container(RT.PPDrawingGroup, container(RT.OfficeArtDggContainer, [propertyTable({}), store])),
    pictures: new Uint8Array(Buffer.concat(pictures)),
    masters: [{ children: drawing(picture(1, [860, 20, 80, 80])) }],
    slides: Array.from({ length: count }, (_, index) => ({
      children: drawing(textShape, ...shapes, picture(index + 2, [500, 120, 400, 400])),
    })),
  })
}

const first = 'canvas[data-render-state="rendered"]'

/**
 * Both sizes give about 10 MB of pictures: 10 times 580 × 580 × 3 bytes, or 200 times 130 × 130 ×
 * 3.
 */
export const cases = [
  {
    name: 'PPT, 10 MB on 10 slides, beside the same as PPTX',
    document: { name: 'short.ppt', bytes: oldDeck(10, 580) },
    other: { name: 'short.pptx', bytes: deck(10, 580) },
    first,
  },
  {
    name: 'PPT, 10 MB on 200 slides, beside the same as PPTX',
    document: { name: 'long.ppt', bytes: oldDeck(200, 130) },
    other: { name: 'long.pptx', bytes: deck(200, 130) },
    first,
  },
]
