// Brings the bytes of a picture into the page.

import { isBearableSvg } from '../../codecs/pictures/svg-size'
import type { Translator } from '../../locales'
import { normalizeExtension } from '../source/source'
import { attachErrorMessage } from '../surface/error-text'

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

const drawingType = 'image/svg+xml'

const unreadable = 'Unable to read image data URL.'

export const readImageDataUrl = (blob: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () =>
      typeof reader.result === 'string' && reader.result ? resolve(reader.result) : reject(new Error(unreadable))
    reader.onerror = () => reject(reader.error ?? new Error(unreadable))
    reader.readAsDataURL(blob)
  })

/** Puts a picture into the page. Resolves once the web view has it; rejects when it can make none of it. */
const load = (picture: HTMLImageElement, source: string) =>
  new Promise<void>((resolve, reject) => {
    picture.addEventListener('load', () => resolve(), { once: true })
    picture.addEventListener('error', () => reject(new Error(unreadable)), { once: true })
    picture.src = source
  })

/**
 * Shows a picture and answers how to let go of it. Rejects what web views can't show, and formats that need a renderer of
 * their own.
 */
export const showPicture = async (
  picture: HTMLImageElement,
  bytes: ArrayBuffer,
  extension: string,
  translate: Translator,
) => {
  if (/^hei[cf]$/.test(normalizeExtension(extension))) {
    const advice =
      'HEIC/HEIF image conversion has moved out of @paxel/core. Install and pass @paxel/renderer-image, or use ' +
      '@paxel/preset-all.'
    throw attachErrorMessage(new Error(advice), translate('image.error.heic'))
  }
  const type = imageMimeType(extension)
  if (type === drawingType && !isBearableSvg(new Uint8Array(bytes))) throw new Error(unreadable)
  const blob = new Blob([bytes], { type })
  // A drawing that is opened by itself runs its scripts, and at an address of the page it could do so in its name.
  if (type === drawingType || type === 'image/*') {
    await load(picture, await readImageDataUrl(blob))
    return () => {}
  }
  // Large photos take many times longer as data.
  const url = URL.createObjectURL(blob)
  const release = () => URL.revokeObjectURL(url)
  try {
    await load(picture, url)
    return release
  } catch (error) {
    release()
    throw error
  }
}
