import '../../compatibility'
import type { PresetShapes } from '../../codecs/drawing/shape-geometry'
import type { ConversionOptions } from '../model'
import { convertDocx } from './convert-docx'

interface Request {
  type: 'convert'
  payload: { bytes: ArrayBuffer; options: ConversionOptions }
}

declare const importScripts: (url: string) => void
declare const paxelPresetShapes: { presetShapes: PresetShapes }

let shapes: PresetShapes | undefined

/** Few documents need the table, and it is as large as half of this script: it stands in one of its own beside it. */
const loadPresetShapes = () => {
  if (shapes) return shapes
  try {
    importScripts('preset-shapes.js')
    shapes = paxelPresetShapes.presetShapes
  } catch (error) {
    console.warn('[paxel] The table of shapes is missing; they are drawn as rectangles.', error)
    shapes = {}
  }
  return shapes
}

addEventListener('message', ({ data }: MessageEvent<Request>) => {
  const answer = (type: string, payload?: unknown) => postMessage({ type, payload })
  answer('started')
  try {
    const { bytes, options } = data.payload
    for (const batch of convertDocx(new Uint8Array(bytes), options, loadPresetShapes)) answer('batch', batch)
    answer('done')
  } catch (error) {
    answer('failed', error instanceof Error ? error.message : String(error))
  }
})
