// A slide's markup is shown as a picture, which may load nothing: the pictures on it travel within, as text. Each becomes
// text once for all slides that show it, and one that is much heavier than any slide needs is made lighter before, because
// reading it would block the page.

import type { BinaryInput } from '../../codecs/binary/binary'
import { encodeCanvas } from '../../codecs/pictures/page-picture'
import { bytesFromBase64, bytesToBase64, dataUrlFromBytes } from '../../codecs/text/base64'
import type { PptAsset, PptSize } from '../model/types'

/** Bytes of a picture that need no relief, and letters of one within a drawing. */
const light = 256 * 1024
const lightPart = 32 * 1024
const quality = 0.9

const drawingType = 'image/svg+xml'

const toBlob = ({ bytes, mimeType }: PptAsset) => new Blob([bytes as Uint8Array<ArrayBuffer>], { type: mimeType })

/** Whether a picture gets lighter with no more pixels than `longestSide`. */
const isHeavy = ({ bytes, mimeType, width = 0, height = 0 }: PptAsset, longestSide: number) => {
  if (bytes.length <= light) return false
  if (mimeType === drawingType) return true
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
  const lighter = await encodeCanvas(canvas, type, quality)
  canvas.width = canvas.height = 1
  return lighter && lighter.size < picture.size ? lighter : picture
}

const lightenUrl = async (url: string, longestSide: number, page: Document) => {
  const [, type, data] = /^data:(.+);base64,(.+)$/.exec(url)!
  const picture = await lighten(new Blob([bytesFromBase64(data)], { type }), longestSide, page)
  return dataUrlFromBytes(await picture.arrayBuffer(), picture.type)
}

/** A drawing with lighter pictures in it. Those of converted drawings aren't packed. */
const lightenDrawing = async (drawing: Blob, longestSide: number, page: Document) => {
  const pieces = (await drawing.text()).split(/(data:image\/\w+;base64,[\w+/=]+)/)
  const lighter = pieces.map((piece, index) =>
    index % 2 && piece.length > lightPart ? lightenUrl(piece, longestSide, page).catch(() => piece) : piece,
  )
  return new Blob(await Promise.all(lighter), { type: drawing.type })
}

/** The pictures of a presentation whose slides have this size. */
export const createPictureParts = ({ width, height }: PptSize, page: Document | undefined) => {
  const assets = new Map<string, PptAsset>()
  const parts = new Map<string, Promise<Blob>>()

  const makePart = async (asset: PptAsset) => {
    const longestSide = 2 * Math.max(width, height)
    let { bytes, mimeType }: { bytes: BinaryInput; mimeType: string } = asset
    if (page && isHeavy(asset, longestSide)) {
      const lightenAny = mimeType === drawingType ? lightenDrawing : lighten
      // One that can't be read stays as it is, and the slide shows without it.
      const lighter = await lightenAny(toBlob(asset), longestSide, page).catch(() => undefined)
      if (lighter) [bytes, mimeType] = [await lighter.arrayBuffer(), lighter.type]
    }
    return new Blob([`data:${mimeType};base64,`, bytesToBase64(bytes)])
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
