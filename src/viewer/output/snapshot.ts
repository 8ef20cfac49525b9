// Waits until a view can be copied, and puts into the copy what the page made for itself.

import type { ExportAdapter } from '../contract'
import { waitForPaint } from '../surface/paint'

const patience = 5000

/** Resolves when a picture is there or has failed, after so many milliseconds at the latest. */
export const waitForImage = (image: HTMLImageElement, limit = patience) =>
  new Promise<void>(resolve => {
    if (image.complete) return resolve()
    const finish = () => {
      clearTimeout(timer)
      image.removeEventListener('load', finish)
      image.removeEventListener('error', finish)
      resolve()
    }
    const timer = setTimeout(finish, limit)
    image.addEventListener('load', finish)
    image.addEventListener('error', finish)
  })

/** `waitForImage` for every picture below a root. */
export const waitForImages = async (root: ParentNode, limit = patience) => {
  await Promise.all([...root.querySelectorAll('img')].map(image => waitForImage(image, limit)))
}

/** Resolves when the fonts in use are there, after so many milliseconds at the latest. */
export const waitForFonts = ({ fonts }: Document, limit = patience) =>
  new Promise<void>(resolve => {
    const timer = setTimeout(resolve, limit)
    const finish = () => {
      clearTimeout(timer)
      resolve()
    }
    if (fonts) fonts.ready.then(finish, finish)
    else finish()
  })

/** Resolves when a view may be copied. */
export const prepareExportSnapshot = async (source: Element, adapter?: ExportAdapter | null) => {
  await adapter?.beforeSnapshot?.()
  const page = source.ownerDocument
  await Promise.all([waitForImages(source), waitForFonts(page)])
  await waitForPaint(page.defaultView ?? window)
}

const readDataUrl = async (url: string) => {
  const blob = await (await fetch(url)).blob()
  if (!/^(?:image|font|audio|video)\//.test(blob.type)) throw new Error(`Nothing shows ${blob.type}.`)
  return new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })
}

/** Where the sanitizer lets such addresses stand. */
const holders = ['src', '*|href', 'poster', 'background'].map(name => `[${name}^="blob:"]`).join()
const blobUrl = /(\bblob:[^\s"'()\\&<>]+)/g

/** The attributes and style sheets that may name a `blob:` address. */
const findHolders = (root: ParentNode) => [
  ...[...root.querySelectorAll(`${holders},[style*="blob:"]`)].flatMap(element =>
    [...element.attributes].filter(({ value }) => value.includes('blob:')),
  ),
  ...[...root.querySelectorAll('style')].map(style => style.firstChild as Text).filter(Boolean),
]

/**
 * The markup of a copy that stands without the page: what its `blob:` addresses lead to lies in it as data. It comes in
 * pieces, as pictures can make it longer than a phone has room for twice.
 */
export const inlineBlobUrls = async (root: Element) => {
  const found = findHolders(root)
  const urls = new Set(found.flatMap(({ nodeValue }) => nodeValue!.match(blobUrl) ?? []))
  const data = new Map<string, string>()
  const read = async (url: string) => {
    // What can't be read any more asks for nothing either.
    data.set(url, await readDataUrl(url).catch(() => 'data:,'))
  }
  await Promise.all([...urls].map(read))
  // Text that speaks of other addresses stays as it is.
  return root.outerHTML.split(blobUrl).map(piece => data.get(piece) ?? piece)
}
