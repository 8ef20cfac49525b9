import type { PptAsset } from '../model/types'

/** Addresses of a presentation's pictures, films and sounds; each is made when it is first asked for. */
export const createAssetUrls = () => {
  const urls = new Map<string, string>()
  return {
    urlOf({ id, bytes, mimeType }: PptAsset) {
      const url = urls.get(id) ?? URL.createObjectURL(new Blob([bytes as Uint8Array<ArrayBuffer>], { type: mimeType }))
      urls.set(id, url)
      return url
    },
    revoke() {
      for (const url of urls.values()) URL.revokeObjectURL(url)
      urls.clear()
    },
  }
}
