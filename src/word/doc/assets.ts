// Pictures and files that a Word 97–2003 document carries.

import { dataUrlFromBytes } from '../../codecs/text/base64'
import { nextId } from './identifiers'

/** What elements can show or offer. */
export interface Asset {
  id: string
  mime: string
  bytes: Uint8Array
  /** The bytes as an address, made when it is read. */
  readonly dataUrl: string
}

export interface ImageAsset extends Asset {
  type: 'image'
  /** Where the picture lies, when the document only names it. */
  sourceUrl?: string
  /** Whether web views show such a picture. */
  displayable: boolean
  meta: PictureMeta
}

export interface PictureMeta {
  linkedPath?: string
  /** The size on the page in twips. */
  displayWidthTwips?: number
  displayHeightTwips?: number
  /** The bytes are a drawing that we made of a metafile. */
  vectorConverted?: boolean
}

export interface AttachmentAsset extends Asset {
  type: 'attachment'
  name: string
}

const addressable = (bytes: Uint8Array, mime: string) => ({
  mime,
  bytes,
  get dataUrl() {
    return bytes.length ? dataUrlFromBytes(bytes, mime) : ''
  },
})

export const createImage = (
  bytes: Uint8Array,
  mime: string,
  rest: Pick<ImageAsset, 'displayable' | 'meta' | 'sourceUrl'>,
): ImageAsset => Object.assign(addressable(bytes, mime), { id: nextId('asset-img'), type: 'image' as const, ...rest })

export const createAttachment = (bytes: Uint8Array, mime: string, name: string, prefix: string): AttachmentAsset =>
  Object.assign(addressable(bytes, mime), { id: nextId(prefix), type: 'attachment' as const, name })
