// The only road by which what a file says reaches markup: each value leaves here in a form that can't end an attribute,
// load anything or run.

import { escapeXmlReplacing } from '../../codecs/text/escape'

export { bytesToBase64 as base64 } from '../../codecs/text/base64'

/** Text for elements and attributes; a missing value is empty, and a vertical tab breaks the line. */
export const escapeXml = (value: unknown) => escapeXmlReplacing(String(value ?? '').replace(/\v/g, '\n'))

/** The value if it is a finite number; a number written as text is none. */
export const finite = (value: unknown, fallback = 0) =>
  typeof value === 'number' && Number.isFinite(value) ? value : fallback

/** A length, place or share in markup: four decimals at most. */
export const n = (value: unknown) => {
  const number = finite(value)
  const scaled = Math.round(number * 10_000)
  // Larger numbers have no decimals to lose, and would only gain false ones.
  return String(Number.isSafeInteger(scaled) ? scaled / 10_000 : number)
}

/** A number of a `transform`, where rounding would add up from group to group. */
export const transformNumber = (value: unknown) => String(finite(value))

/** Keeps a value between 0 and 1. */
export const unit = (value: number) => Math.min(1, Math.max(0, value))

/** "#" with 3 to 8 digits, "transparent" or "none"; the fallback in place of all else. */
export const color = (value: unknown, fallback = '#000000') => {
  const text = String(value ?? '')
  return /^(?:#[\da-f]{3,8}|transparent|none)$/i.test(text) ? text : fallback
}

/** Red, green and blue of a colour as 0 to 255; black for one that names none. */
export const rgb = (value: string): [number, number, number] => {
  const digits = /^#([\da-f]{3}|[\da-f]{6,8})$/i.exec(value)?.[1] ?? '000000'
  const whole = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits
  return [0, 2, 4].map(at => Number.parseInt(whole.slice(at, at + 2), 16)) as [number, number, number]
}

/** "#rrggbb" of channels from 0 to 255. */
export const hexColor = (channels: number[]) =>
  `#${channels.map(channel => Math.round(channel).toString(16).padStart(2, '0')).join('')}`

/** An entry of a slide's colour scheme, which has red in its low byte. */
export const schemeColor = (scheme: readonly number[] | undefined, index: number | undefined) => {
  const entry = index === undefined ? undefined : scheme?.[index]
  return entry === undefined ? undefined : hexColor([entry & 255, (entry >> 8) & 255, (entry >> 16) & 255])
}

/** A font as a CSS list, whatever its name holds. */
export const cssFont = (value: unknown) => {
  const name = String(value ?? 'Arial').replace(/[\x00-\x1f\x7f]/g, '')
  return `'${name.replace(/[\\']/g, '\\$&')}', sans-serif`
}

/** Only pictures that came with the document. */
export const imageUrl = (value: unknown) =>
  typeof value === 'string' &&
  /^(?:blob:|data:image\/(?:png|jpeg|gif|bmp|webp|tiff|svg\+xml);(?:base64|charset=utf-8),)/i.test(value)
    ? value
    : undefined

/** Only what a reader may follow: the web, mail, a telephone, or a place in the presentation. */
export const linkUrl = (value: unknown) =>
  typeof value === 'string' && !/[\x00-\x20\x7f]/.test(value) && /^(?:https?:\/\/|mailto:|tel:|#)/i.test(value)
    ? value
    : undefined
