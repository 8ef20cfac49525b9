// What the readers of a page's shapes share, and how they reach records that were not read at first.

import type { OfficeArtProperties } from '../../codecs/office-art/properties'
import { type PptRecord, type RecordContext, readRecords } from '../../codecs/office-art/records'
import type { AssetStore } from './assets'
import type { PptTextContext } from './text-reader'
import type { PptLimits, PptShape, PptTextFrame } from './types'

/** What the drawings of all pages share. */
export interface SharedDrawingContext {
  limits: PptLimits
  /** Of the document stream. */
  records: RecordContext
  assets: AssetStore
  /** Assets by the position of a picture in the store, counted from 1. */
  pictureIds: ReadonlyMap<number, string>
  /** What was wrong with pictures that properties hold, by the asset that each would have become. */
  inlineProblems: Map<string, string>
  /** Shapes so far. */
  shapeCount: { value: number }
  /** What every shape begins with. */
  drawingDefaults: OfficeArtProperties
  /** The blocks of bytes that a shape ended up with, for those that inherit from it. */
  shapeBlocks: WeakMap<PptShape, ReadonlyMap<number, Uint8Array>>
}

export interface DrawingContext extends SharedDrawingContext, PptTextContext {
  limits: PptLimits
  /** What the list of slides holds of this page's text. */
  slideTexts: readonly PptTextFrame[]
  /** The shapes of the page's master. */
  master?: MasterShapes
}

/** The shapes of a master as its pages look for them. */
export interface MasterShapes {
  byId: ReadonlyMap<number, PptShape>
  /** By the type of a placeholder, and by type and position. */
  byPlaceholder: ReadonlyMap<string, PptShape>
}

/** The records in a record. Some writers don't mark a container as one, so that its records are read only here. */
export const nested = (record: PptRecord, records: RecordContext) => {
  if (!record.children.length && record.length) {
    const context = { ...records, strict: false }
    try {
      record.children = readRecords(context, record.dataOffset, record.end)
    } finally {
      records.count = context.count
    }
  }
  return record.children
}
