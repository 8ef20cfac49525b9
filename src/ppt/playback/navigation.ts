const isWithin = (index: number | undefined, count: number): index is number =>
  Number.isSafeInteger(index) && index! >= 0 && index! < count

/** The slide that a link within a presentation leads to; `previous` is where the reader was before. */
export const resolveInternalNavigation = (
  href: string,
  current: number,
  count: number,
  previous?: number,
): number | undefined => {
  if (!Number.isSafeInteger(count) || !isWithin(current, count)) return undefined
  const [, slide] = /^#slidor-slide=(0|[1-9]\d*)$/.exec(href) ?? []
  const targets: Record<string, number | undefined> = {
    '#slidor-next': Math.min(count - 1, current + 1),
    '#slidor-previous': Math.max(0, current - 1),
    '#slidor-first': 0,
    '#slidor-last': count - 1,
    '#slidor-back': previous,
  }
  const target = slide === undefined ? targets[href] : Number(slide)
  return isWithin(target, count) ? target : undefined
}
