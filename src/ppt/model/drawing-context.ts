// What the readers of a page's shapes share, and how they reach records that were not read at first.

import { PptError } from '../../codecs/binary/errors'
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
  /** What has been done for shapes that inherit from others, which a small file can ask for without end. */
  work: { value: number }
}

export interface DrawingContext extends SharedDrawingContext, PptTextContext {
  limits: PptLimits
  /** What the list of slides holds of this page's text. */
  slideTexts: readonly PptTextFrame[]
  /** The shapes of the page's master. */
  master?: MasterShapes
  /** Where the properties of the shapes are noted, when other pages may inherit them. */
  inheritable?: Map<PptShape, OfficeArtProperties>
}

/** The shapes of a master as its pages look for them. */
export interface MasterShapes {
  byId: ReadonlyMap<number, PptShape>
  /** By the type of a placeholder, and by type and position. */
  byPlaceholder: ReadonlyMap<string, PptShape>
  properties: ReadonlyMap<PptShape, OfficeArtProperties>
}

/** How much of such work each record of the budget allows. */
const workPerRecord = 16

/** Throws a PptError when shapes inherit more than any real presentation asks for. */
export const spendWork = ({ work, limits }: SharedDrawingContext, amount: number, offset: number) => {
  work.value += amount
  if (work.value > limits.maxRecords * workPerRecord) {
    throw new PptError('LIMIT_RECORDS', 'Shapes inherit more than the configured limit', offset)
  }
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
