// Turns Word 97–2003 documents into markup portion by portion, so that the beginning shows before the rest exists.

import { portionsOf } from '../markup'
import type { MarkupPortion, ReviewOptions } from '../model'
import type { Asset } from './assets'
import { openWordDocument } from './parse-document'
import { renderBlocks } from './write-document'
import { createWriterContext } from './writer-context'

/** Larger pictures and files travel beside the markup, which would take long to check with them in it. */
const largestInMarkup = 64 * 1024

/** Throws when the document is damaged, or an `UnreadableDocumentError`. */
export function* readDocPortions(bytes: ArrayBuffer, options: ReviewOptions): Generator<MarkupPortion> {
  const document = openWordDocument(bytes)
  const ids = new Map<Asset, number>()
  let files: [number, Blob][] = []
  const keepFile = (asset: Asset) => {
    if (asset.bytes.length <= largestInMarkup) return undefined
    if (!ids.has(asset)) {
      ids.set(asset, ids.size)
      files.push([ids.get(asset)!, new Blob([asset.bytes as BlobPart], { type: asset.mime })])
    }
    return ids.get(asset)
  }
  const context = createWriterContext(document.fonts, options, keepFile)
  for (const portion of portionsOf(renderBlocks(document.readBlocks(), context))) {
    yield { ...portion, files }
    if (portion.isCut) return
    files = []
  }
  if (document.isCut) yield { html: '', isCut: true }
}
