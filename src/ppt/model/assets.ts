// A presentation's pictures, sounds and embedded objects, and the budget that they share.

import { PptError } from '../../codecs/binary/errors'
import type { PptAsset } from './types'

export interface AssetStore {
  readonly list: readonly PptAsset[]
  has(id: string): boolean
  /** Throws a PptError "LIMIT_ASSETS" when they are too large together. */
  add(assets: readonly PptAsset[]): void
  /**
   * The id of an asset as `change` makes it, which happens once for each `newId`. Where it makes nothing, or the budget has
   * no room for that, the asset keeps its own.
   */
  addChanged(id: string, newId: string, change: (asset: PptAsset) => Uint8Array | undefined): string
  /** Bytes that the budget has left. */
  remaining(): number
}

export const createAssetStore = (maxAssetBytes: number): AssetStore => {
  const list: PptAsset[] = []
  const ids = new Set<string>()
  let remaining = maxAssetBytes
  const add = (assets: readonly PptAsset[]) => {
    for (const asset of assets) {
      list.push(asset)
      ids.add(asset.id)
      remaining -= asset.bytes.length
    }
    if (remaining < 0) throw new PptError('LIMIT_ASSETS', 'Presentation exceeds the aggregate asset limit')
  }
  return {
    list,
    has: id => ids.has(id),
    add,
    addChanged(id, newId, change) {
      if (ids.has(newId)) return newId
      const asset = list.find(each => each.id === id)
      const bytes = asset && asset.bytes.length <= remaining ? change(asset) : undefined
      if (!asset || !bytes || bytes.length > remaining) return id
      add([{ ...asset, id: newId, bytes }])
      return newId
    },
    remaining: () => remaining,
  }
}
