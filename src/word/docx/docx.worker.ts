import '../../compatibility'
import type { PresetShapes } from '../../codecs/drawing/shape-geometry'
import type { WordRequest } from '../model'
import { readOdfBlocks } from '../odf/read-blocks'
import { convertDocx } from './convert-docx'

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

const read = ({ type, payload }: WordRequest) =>
  type === 'read-odf'
    ? readOdfBlocks(payload.bytes, payload.kind)
    : convertDocx(new Uint8Array(payload.bytes), payload.options, loadPresetShapes)

addEventListener('message', ({ data }: MessageEvent<WordRequest>) => {
  const answer = (type: string, payload?: unknown) => postMessage({ type, payload })
  answer('started')
  try {
    for (const batch of read(data)) answer('batch', batch)
    answer('done')
  } catch (error) {
    answer('failed', error instanceof Error ? error.message : String(error))
  }
})
