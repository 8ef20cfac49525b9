// Pictures and files that a Word 97–2003 document carries.

interface Asset {
  id: string
  mime: string
  bytes: Uint8Array
  /** The bytes as an address, made when it is asked for. */
  readonly dataUrl: string
}

export interface ImageAsset extends Asset {
  type: 'image'
}

export interface AttachmentAsset extends Asset {
  type: 'attachment'
  name: string
}
