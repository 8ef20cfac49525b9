import '../../compatibility'
import type { PresetShapes } from '../../codecs/drawing/shape-geometry'
import { readOdfBlocks } from '../odf/read-blocks'
import { serveRequests } from '../serve-requests'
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

serveRequests(request => {
  if (request.type === 'read-odf') return readOdfBlocks(request.payload.bytes, request.payload.kind)
  if (request.type === 'convert') {
    return convertDocx(new Uint8Array(request.payload.bytes), request.payload.options, loadPresetShapes)
  }
  throw new Error('Another worker reads such documents.')
})
