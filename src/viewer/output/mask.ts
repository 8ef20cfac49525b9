// What covers parts of a printed document: blocks and stamps, placed in percent of their page, so that a cover drawn on
// screen lies on the same words on paper.

export interface PrintMaskRegion {
  left: number
  top: number
  width: number
  height: number
  /** The page, counted from 0; without one the region lies over the whole document. */
  pageIndex?: number
}

export interface PrintMaskStamp extends PrintMaskRegion {
  src: string
  opacity: number
  /** Clockwise, in degrees. */
  rotate: number
  alt?: string
}

export interface PrintMask {
  regions?: PrintMaskRegion[]
  stamps?: PrintMaskStamp[]
  /** Of the blocks. */
  color: string
}

type Loose = Record<string, unknown>

const looseRecord = (value: unknown) => (value && typeof value === 'object' ? (value as Loose) : undefined)

/** Numeric texts, empty values and flags count as numbers, as they do in arithmetic. */
const toNumber = (value: unknown) =>
  value === null || /^(?:number|string|boolean)$/.test(typeof value) ? Number(value) : Number.NaN

const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value))
const toPercent = (value: unknown) => clamp(toNumber(value) || 0, 0, 100)

const black = '#000000'
const color = /^(?:#(?:[\da-f]{3,4}|[\da-f]{6}|[\da-f]{8})|[a-z]{1,32}|(?:rgb|hsl)a?\([\d.,%+\- /]+\))$/i

/** What a background takes as well, without hiding anything. */
const seeThrough =
  /^(?:transparent|none|initial|inherit|unset|revert|repeat|space|round|scroll|fixed|local|left|right|top|bottom|center|text)$/i

/** A colour that can stand in a style as it is; black for anything else. */
export const normalizePrintMaskColor = (value: unknown) => {
  const text = typeof value === 'string' ? value.trim() : ''
  return color.test(text) && !seeThrough.test(text) ? text : black
}

export const normalizePrintMaskRegion = (value: unknown): PrintMaskRegion | undefined => {
  const region = looseRecord(value)
  if (!region) return undefined
  const { pageIndex } = region
  if (pageIndex !== undefined && !(Number.isInteger(pageIndex) && (pageIndex as number) >= 0)) return undefined
  const [left, top] = [toPercent(region.left), toPercent(region.top)]
  const [width, height] = [toPercent(region.width), toPercent(region.height)]
  if (!width || !height) return undefined
  return {
    left,
    top,
    width: Math.min(width, 100 - left),
    height: Math.min(height, 100 - top),
    ...(pageIndex !== undefined && { pageIndex: pageIndex as number }),
  }
}

/** The address of a stamp's picture; empty when it may not be used. */
export const safePrintStampSource = (value: unknown) => {
  const address = typeof value === 'string' ? value.trim() : ''
  return /^(?:data:image\/(?:png|jpe?g|webp|gif|svg\+xml);|blob:|https?:\/\/|\.{0,2}\/)/i.test(address) ? address : ''
}

export const normalizePrintMaskStamp = (value: unknown): PrintMaskStamp | undefined => {
  const region = normalizePrintMaskRegion(value)
  const stamp = looseRecord(value) ?? {}
  const src = safePrintStampSource(stamp.src)
  if (!region || !src) return undefined
  const [opacity, rotate] = [toNumber(stamp.opacity), toNumber(stamp.rotate)]
  const alt = typeof stamp.alt === 'string' ? stamp.alt.trim() : ''
  return {
    ...region,
    src,
    opacity: Number.isFinite(opacity) ? clamp(opacity, 0, 1) : 1,
    rotate: Number.isFinite(rotate) ? ((rotate % 360) + 360) % 360 : 0,
    ...(alt && { alt }),
  }
}

/** What can be used of a loosely typed list. */
export const normalizeList = <Item>(items: unknown, normalize: (item: unknown) => Item | undefined) =>
  (Array.isArray(items) ? items : []).map(normalize).filter((item): item is Item & {} => item !== undefined)

/** What can be used of a loosely typed mask; undefined when nothing covers anything. */
export const normalizePrintMask = (value: unknown): PrintMask | undefined => {
  const mask = looseRecord(value) ?? {}
  const regions = normalizeList(mask.regions, normalizePrintMaskRegion)
  const stamps = normalizeList(mask.stamps, normalizePrintMaskStamp)
  if (!regions.length && !stamps.length) return undefined
  return {
    ...(regions.length && { regions }),
    ...(stamps.length && { stamps }),
    color: normalizePrintMaskColor(mask.color),
  }
}
