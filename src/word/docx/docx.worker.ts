/*
 * Answers requests in a worker: 'read-odf' goes to the ODF reader, 'convert' to the DOCX
 * converter, and other types throw. The converter receives its heavier helpers as kits, whose
 * scripts are loaded at the first use, so a document that needs none of them loads none.
 */
import '../../compatibility'
import { readOdfBlocks } from '../odf/read-blocks'
import { serveRequests } from '../serve-requests'
import { convertDocx } from './convert-docx'
import type { Kits } from './kits'

declare const importScripts: (url: string) => void
declare const paxelPresetShapes: Pick<typeof import('../../codecs/drawing/preset-shapes'), 'presetShapes'>
declare const paxelPictures: Pick<Kits, 'toShownPicture'>
declare const paxelWordMl: Pick<Kits, 'convertWordMlToDocx'>

/** Runs a script that stands beside this one, at the first call. Throws whenever it can't be had. */
const loadOnce = <T>(script: string, read: () => T) => {
  // Both outcomes are remembered: a loaded kit is reused, and a failed load throws the same error
  // again without another request or warning.
  let kit: T | undefined
  let missing: Error | undefined
  return () => {
    if (missing) throw missing
    if (!kit) {
      try {
        importScripts(script)
      } catch (error) {
        console.warn(`[paxel] ${script} is missing beside the Word worker.`, error)
        missing = Object.assign(new Error(`${script} can’t be loaded.`), { reason: 'missingScript' })
        throw missing
      }
      // The global exists only once the script has run, hence a function to read it and not its
      // value.
      kit = read()
    }
    return kit
  }
}

const loadPictures = loadOnce('pictures.js', () => paxelPictures)
const loadWordMl = loadOnce('wordml.js', () => paxelWordMl)
const loadShapes = loadOnce('preset-shapes.js', () => paxelPresetShapes.presetShapes)

const kits: Kits = {
  // Only this kit has a fallback; the other two pass the loading error on to their caller.
  presetShapes() {
    try {
      return loadShapes()
    } catch {
      return {} // Shapes are drawn as rectangles then.
    }
  },
  toShownPicture: bytes => loadPictures().toShownPicture(bytes),
  convertWordMlToDocx: file => loadWordMl().convertWordMlToDocx(file),
}

serveRequests(request => {
  if (request.type === 'read-odf') return readOdfBlocks(request.payload.bytes, request.payload.kind)
  if (request.type === 'convert') {
    // This returns a generator that hasn't started; the conversion advances as its batches are
    // drawn.
    return convertDocx(new Uint8Array(request.payload.bytes), request.payload.options, kits)
  }
  throw new Error('Another worker reads such documents.')
})
