// Drawings such as equations that take their colours from the slide, so that they can be read on any background.

import { childrenOf, type PptRecord } from '../../codecs/office-art/records'
import { colorRefToCss } from '../../codecs/pictures/metafiles/vector-svg'
import { RT } from './constants'
import { type DrawingContext, nested } from './drawing-context'

const ENTRY_BYTES = 44

/** A colour of 16 bits for each channel. */
const readWideColor = (view: DataView, at: number) =>
  colorRefToCss(view.getUint8(at + 1) | (view.getUint8(at + 3) << 8) | (view.getUint8(at + 5) << 16))

/** What a shape's record puts in place of colours of its picture. */
const readChanges = (record: PptRecord, { bytes, colors, records }: DrawingContext) => {
  const data = childrenOf(record, RT.OfficeArtClientData).flatMap(each => nested(each, records))
  const found = data.find(({ type, length }) => type === RT.RecolorInfoAtom && length >= 12)
  const changes = new Map<string, string>()
  if (!found) return changes
  const view = new DataView(bytes.buffer, bytes.byteOffset + found.dataOffset, found.length)
  const isOn = (at: number) => view.getUint8(at) & 1
  const end = isOn(0) ? Math.min(found.length, 12 + view.getUint16(2, true) * ENTRY_BYTES) : 0
  for (let at = 12; at + ENTRY_BYTES <= end; at += ENTRY_BYTES) {
    const index = view.getUint8(at + 8)
    const color = index in colors ? colorRefToCss(colors[index]) : readWideColor(view, at + 2)
    if (isOn(at)) changes.set(readWideColor(view, at + 12), color)
  }
  return changes
}

/** The asset of a picture in the colours that its shape gives it. */
export const recolored = (assetId: string, record: PptRecord, context: DrawingContext) => {
  const changes = readChanges(record, context)
  if (!changes.size) return assetId
  const newId = [assetId, ...[...changes].flat()].join('-').replace(/#/g, '')
  return context.assets.addChanged(assetId, newId, ({ mimeType, bytes }) => {
    if (mimeType !== 'image/svg+xml') return undefined
    const svg = new TextDecoder().decode(bytes)
    const shown = svg.replace(/"(#[\da-f]{6})"/g, (quoted, color) =>
      changes.has(color) ? `"${changes.get(color)}"` : quoted,
    )
    return new TextEncoder().encode(shown)
  })
}
