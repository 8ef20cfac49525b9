import { normalizeExtension } from '../source/source'

const ownNames = 'avif bmp gif heic heif jpeg jxl png tiff webp'.split(' ')
const otherNames = new Map([
  ['ico', 'x-icon'],
  ['jpg', 'jpeg'],
  ['svg', 'svg+xml'],
  ['tif', 'tiff'],
])

export const imageMimeType = (extension: string) => {
  const type = normalizeExtension(extension)
  return `image/${otherNames.get(type) ?? (ownNames.includes(type) ? type : '*')}`
}

const unreadable = 'Unable to read image data URL.'

export const readImageDataUrl = (blob: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () =>
      typeof reader.result === 'string' && reader.result ? resolve(reader.result) : reject(new Error(unreadable))
    reader.onerror = () => reject(reader.error ?? new Error(unreadable))
    reader.readAsDataURL(blob)
  })

/** The picture as a data URL. Rejects formats that web views don't show and that need a renderer of their own. */
export const loadImageDataUrl = async (bytes: ArrayBuffer, extension: string) => {
  if (/^hei[cf]$/.test(normalizeExtension(extension))) {
    throw new Error(
      'HEIC/HEIF image conversion has moved out of @paxel/core. Install and pass @paxel/renderer-image, or use ' +
        '@paxel/preset-all.',
    )
  }
  return readImageDataUrl(new Blob([bytes], { type: imageMimeType(extension) }))
}

/** Resolves once the web view has the picture; rejects when it can make none of the bytes. */
export const showPicture = (picture: HTMLImageElement, source: string) =>
  new Promise<void>((resolve, reject) => {
    picture.addEventListener('load', () => resolve(), { once: true })
    picture.addEventListener('error', () => reject(new Error(unreadable)), { once: true })
    picture.src = source
  })
