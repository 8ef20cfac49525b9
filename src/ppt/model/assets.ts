// A presentation's pictures, sounds and embedded objects, and the budget that they share.

import { PptError } from '../../codecs/binary/errors'
import type { PptAsset } from './types'

export interface AssetStore {
  readonly list: readonly PptAsset[]
  has(id: string): boolean
  /** Throws a PptError "LIMIT_ASSETS" when they are too large together. */
  add(assets: readonly PptAsset[]): void
  /** Bytes that the budget has left. */
  remaining(): number
}

export const createAssetStore = (maxAssetBytes: number): AssetStore => {
  const list: PptAsset[] = []
  const ids = new Set<string>()
  let remaining = maxAssetBytes
  return {
    list,
    has: id => ids.has(id),
    add(assets) {
      for (const asset of assets) {
        list.push(asset)
        ids.add(asset.id)
        remaining -= asset.bytes.length
      }
      if (remaining < 0) throw new PptError('LIMIT_ASSETS', 'Presentation exceeds the aggregate asset limit')
    },
    remaining: () => remaining,
  }
}
