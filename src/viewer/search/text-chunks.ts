/*
 * Slides a window over the text of each anchor separately, so no chunk mixes the text of two
 * anchors.
 */
import type { DocumentAnchor, TextChunk, TextChunkOptions } from '../contract'

const smallestChunk = 200

/** Cuts the text of anchors into pieces that overlap, each with the anchor that it comes from. */
export const buildTextChunks = (anchors: readonly DocumentAnchor[], options: TextChunkOptions = {}): TextChunk[] => {
  const { enabled, collectText, chunkSize, chunkOverlap = 160, maxTextLength } = options
  if (enabled === false || collectText === false) return []
  const size = Math.max(smallestChunk, chunkSize || 1200)
  // Staying below the size keeps the step at one or more; an overlap equal to the size would never
  // advance.
  const overlap = Math.min(Math.max(chunkOverlap, 0), size - 1)
  return anchors.flatMap(anchor => {
    const text = maxTextLength && maxTextLength > 0 ? anchor.text.slice(0, maxTextLength) : anchor.text
    const chunks: TextChunk[] = []
    for (let start = 0; start < text.length; start += size - overlap) {
      const id = `${anchor.id}-chunk-${chunks.length + 1}`
      chunks.push({ id, text: text.slice(start, start + size), anchor, startLine: anchor.line, endLine: anchor.line })
      // With size 1200 and overlap 160, 2000 characters give 0–1200 and 1040–2000, then stop;
      // going on could add a chunk that lies wholly in the overlap.
      if (start + size >= text.length) break
    }
    return chunks
  })
}
