// Gathers what shapes and texts point to, from the document and from every page, into one list for the presentation.

import { isLimitError, PptError } from '../../codecs/binary/errors'
import type { RecordContext } from '../../codecs/office-art/records'
import type { AssetStore } from './assets'
import type { ExtrasResult } from './extras'
import { resolveSlideLinks } from './interactions'
import { extractOleStorage } from './ole-storage'
import type { PersistedRecords, SlideReference } from './persist-directory'
import type { PptExtras, PptLimits, PptOleObject } from './types'

interface ExtrasSources {
  limits: PptLimits
  /** Of the document stream. */
  records: RecordContext
  assets: AssetStore
  slides: readonly SlideReference[]
  persisted: PersistedRecords
}

/**
 * The collector works on state that its caller shares with it: `records.count`,
 * `records.diagnostics` and the budget in `assets` change as parts come in. What `remainingLimits`
 * returns therefore describes the moment of the call, and is out of date after the next `add`.
 */
export const createExtrasCollector = ({ limits, records, assets, slides, persisted }: ExtrasSources) => {
  const { bytes, diagnostics } = records
  const extras: PptExtras = {
    hyperlinks: [],
    sounds: [],
    media: [],
    oleObjects: [],
    comments: [],
    animationRecordTypes: [],
  }
  const hyperlinkTargets = new Map<number, string>()
  /** What became of each storage, by the number of its record. */
  const storages = new Map<number, string | undefined>()

  const warn = (code: string, message: string, offset: number | undefined, details?: Record<string, unknown>) =>
    diagnostics.push({ code, severity: 'warning', message, offset, ...(details && { details }) })

  const readStorage = (persistId: number, sourceOffset: number) => {
    try {
      const record = persisted.find(persistId)
      if (!record) {
        warn('OLE_STORAGE_MISSING', 'The embedded object storage persist ID is missing', sourceOffset, { persistId })
        return undefined
      }
      // The reader is told what the budget has left at this moment, and `assets.add` takes the
      // size of the storage from it at once, so the next storage finds less room.
      const storage = extractOleStorage(record, bytes, assets.remaining(), diagnostics)
      if (storage) assets.add([storage])
      return storage?.id
    } catch (error) {
      // Slides show a picture of the object, and never what it holds.
      if (!(error instanceof PptError) || isLimitError(error)) throw error
      // Only a PptError that isn't about a limit gets here. A damaged storage costs the object its
      // `assetId`, while the object itself stays in the list.
      warn(error.code, error.message, error.offset)
      return undefined
    }
  }
  // Objects can share a storage, so each ID is read once. `has` decides this and not `get`,
  // because a storage that failed is noted as undefined and would otherwise be read, and warned
  // about, again. An ID of 0 is not read and gives undefined.
  const storageOf = ({ storagePersistId: id, sourceOffset }: PptOleObject) => {
    if (id && !storages.has(id)) storages.set(id, readStorage(id, sourceOffset))
    return storages.get(id)
  }

  return {
    extras,
    hyperlinkTargets,
    /** What the budgets have left for the next reader. */
    remainingLimits: (): PptLimits => ({
      ...limits,
      maxAssetBytes: assets.remaining(),
      maxRecords: Math.max(0, limits.maxRecords - records.count),
    }),
    /** Throws a PptError when a budget is exhausted. */
    add(part: ExtrasResult) {
      // The count may reach `maxRecords` exactly. One record more throws before an item of this
      // part gets into the lists.
      records.count += part.additionalRecordCount
      if (records.count > limits.maxRecords) {
        throw new PptError('LIMIT_RECORDS', 'Presentation exceeds the aggregate record limit')
      }
      assets.add(part.assets)
      resolveSlideLinks(part.hyperlinks, slides, part.hyperlinkTargets, diagnostics)
      // The first part that gives a target for an ID wins, and later ones don't replace it.
      for (const [id, href] of part.hyperlinkTargets) {
        if (!hyperlinkTargets.has(id)) hyperlinkTargets.set(id, href)
      }
      for (const item of part.hyperlinks) extras.hyperlinks.push(item)
      for (const item of part.sounds) extras.sounds.push(item)
      for (const item of part.media) extras.media.push(item)
      for (const item of part.comments) extras.comments.push(item)
      for (const type of part.animationRecordTypes) {
        if (!extras.animationRecordTypes.includes(type)) extras.animationRecordTypes.push(type)
      }
      for (const item of part.oleObjects) {
        const assetId = storageOf(item)
        extras.oleObjects.push(assetId === undefined ? item : { ...item, assetId })
      }
    },
  }
}
