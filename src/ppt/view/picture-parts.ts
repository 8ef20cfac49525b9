// A slide's markup is shown as a picture, which may load nothing: the pictures on it travel within, as text. Each becomes
// text once for all slides that show it, and one that is much heavier than any slide needs is made lighter before, because
// reading it would block the page.

import { bytesToBase64 } from '../../codecs/text/base64'
import type { PptAsset, PptSize } from '../model/types'

/** Bytes of a picture that need no relief. */
const light = 256 * 1024
const quality = 0.9

const toBlob = ({ bytes, mimeType }: PptAsset) => new Blob([bytes as Uint8Array<ArrayBuffer>], { type: mimeType })

/** Whether a picture gets lighter with no more pixels than `longestSide`. */
const isHeavy = ({ bytes, mimeType, width = 0, height = 0 }: PptAsset, longestSide: number) => {
  if (bytes.length <= light) return false
  return mimeType === 'image/png' ? Math.max(width, height) > longestSide : /jpeg|bmp/.test(mimeType)
}

/** The picture with no more pixels than `longestSide`, if that is lighter. It is decoded off the page's thread. */
const lighten = async (picture: Blob, longestSide: number, page: Document) => {
  const pixels = await createImageBitmap(picture)
  const scale = Math.min(1, longestSide / Math.max(pixels.width, pixels.height))
  const canvas = page.createElement('canvas')
  canvas.width = Math.ceil(pixels.width * scale)
  canvas.height = Math.ceil(pixels.height * scale)
  const context = canvas.getContext('2d')!
  context.imageSmoothingQuality = 'high'
  context.drawImage(pixels, 0, 0, canvas.width, canvas.height)
  pixels.close()
  // Drawings and letters keep their sharp edges.
  const type = picture.type === 'image/jpeg' ? picture.type : 'image/png'
  const lighter = await new Promise<Blob | null>(resolve => canvas.toBlob(resolve, type, quality))
  canvas.width = canvas.height = 1
  return lighter && lighter.size < picture.size ? lighter : picture
}

/** The pictures of a presentation whose slides have this size. */
export const createPictureParts = ({ width, height }: PptSize, page: Document | undefined) => {
  const assets = new Map<string, PptAsset>()
  const parts = new Map<string, Promise<Blob>>()

  const makePart = async (asset: PptAsset) => {
    const longestSide = 2 * Math.max(width, height)
    const own = toBlob(asset)
    // One that can't be read stays as it is, and the slide shows without it.
    const picture = page && isHeavy(asset, longestSide) ? await lighten(own, longestSide, page).catch(() => own) : own
    const bytes = picture === own ? asset.bytes : await picture.arrayBuffer()
    return new Blob([`data:${picture.type};base64,`, bytesToBase64(bytes)])
  }
  const partOf = (id: string) => {
    const asset = assets.get(id)
    if (!asset) return `blob:slidor/${id}`
    const part = parts.get(id) ?? makePart(asset)
    parts.set(id, part)
    return part
  }

  return {
    /** What stands for a picture in markup until `assemble`. */
    placeholderOf(asset: PptAsset) {
      if (!asset.mimeType.startsWith('image/')) return undefined
      assets.set(asset.id, asset)
      return `blob:slidor/${asset.id}`
    },
    /** The markup with its pictures. */
    async assemble(markup: string) {
      const pieces = markup.split(/blob:slidor\/([\w-]+)/)
      const whole = await Promise.all(pieces.map((piece, index) => (index % 2 ? partOf(piece) : piece)))
      return new Blob(whole, { type: 'image/svg+xml' })
    },
    clear() {
      assets.clear()
      parts.clear()
    },
  }
}
