// Drawings of few letters over which web views crash or work without end. Even as a picture, one takes the page with it.

import { isEndlesslyNested } from '../text/css-nesting'
import { parseXml, textOf, type XmlElement } from '../text/xml'

/** Elements in one another. */
const deepest = 200

/** Those that are drawn, each as often as others refer to it. */
const mostElements = 1_000_000

/** Declared texts that hold markup or styles, or others. */
const activeEntity = /<!ENTITY\s[^>"']*(?:"[^"]*[<{&]|'[^']*[<{&])/i

const innerDrawing = /^\s*data:image\/svg\+xml[^,]*?(;base64)?,([\s\S]*)$/i

const isBearableInside = (address: string) => {
  const [, base64, data] = innerDrawing.exec(address) ?? []
  return data === undefined || isBearableText(base64 ? atob(data) : decodeURIComponent(data))
}

const isBearableText = (svg: string) => {
  if (activeEntity.test(svg)) return false
  const root = parseXml(svg)
  const named = new Map<string, XmlElement>()
  const sizes = new Map<XmlElement, number>()

  const look = (element: XmlElement, depth: number): boolean => {
    const { name, attributes, children } = element
    if (attributes.id) named.set(`#${attributes.id}`, element)
    if (depth > deepest || (/(?:^|:)style$/.test(name) && isEndlesslyNested(textOf(element)))) return false
    return (
      Object.values(attributes).every(value => !isEndlesslyNested(value) && isBearableInside(value)) &&
      children.every(child => typeof child === 'string' || look(child, depth + 1))
    )
  }
  const sizeOf = (element: XmlElement): number => {
    const known = sizes.get(element)
    if (known !== undefined) return known
    sizes.set(element, 0) // What refers to itself is not drawn.
    const { name, attributes, children } = element
    const used = /(?:^|:)use$/.test(name) && named.get((attributes.href ?? attributes['xlink:href'] ?? '').trim())
    let size = 1 + (used ? sizeOf(used) : 0)
    for (const child of children) if (typeof child !== 'string') size += sizeOf(child)
    sizes.set(element, size)
    return size
  }
  return look(root, 0) && sizeOf(root) <= mostElements
}

/** Whether a web view can draw an SVG picture. One that isn't well formed it can't. */
export const isBearableSvg = (bytes: Uint8Array) => {
  const encoding = bytes[0] === 0xff ? 'utf-16le' : bytes[0] === 0xfe ? 'utf-16be' : 'utf-8'
  try {
    return isBearableText(new TextDecoder(encoding).decode(bytes))
  } catch {
    return false
  }
}
