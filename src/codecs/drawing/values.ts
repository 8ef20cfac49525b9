// Numbers as drawings write them.

/** Drawings measure in English Metric Units, 914,400 to the inch. */
export const emuPerPixel = 9525

/** The leading number of a text; undefined where there is none. */
export const toNumber = (value: string | undefined): number | undefined => {
  const number = Number.parseFloat(value ?? '')
  return Number.isFinite(number) ? number : undefined
}

/** A share as the format writes it: in thousandths of a percent, or with a percent sign. */
export const toFraction = (value: string | undefined): number | undefined => {
  const number = toNumber(value)
  if (number === undefined) return undefined
  return value!.trimEnd().endsWith('%') ? number / 100 : number / 100_000
}
