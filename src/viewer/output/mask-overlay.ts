// Draws a mask into the markup of a printed document.

import { escapeMarkup, tagPattern } from './markup'
import { normalizePrintMask, type PrintMask, type PrintMaskRegion } from './mask'

/**
 * Browsers may leave out backgrounds in print, and a cover is nothing but its background.
 */
const exactColors = '-webkit-print-color-adjust:exact;print-color-adjust:exact'
const cover = '.viewer-export-print-mask'

/**
 * A marked page becomes the containing block for its overlay, so percentages refer to that page.
 * Its isolation keeps the overlay's very high z-index from competing outside the page.
 */
export const printMaskCss = `
${cover}{position:absolute;top:0;right:0;bottom:0;left:0;z-index:15;pointer-events:none;${exactColors}}
${cover}--page{z-index:2147483647}
/* Shown where the inline colour is none that the browser knows. */
${cover}-block{position:absolute;box-sizing:border-box;background:#000;${exactColors}}
.viewer-export-print-stamp{position:absolute;display:block;object-fit:contain;transform-origin:center;${exactColors}}
[data-viewer-print-page-index]{position:relative!important;isolation:isolate}
`

const placed = ({ left, top, width, height }: PrintMaskRegion) =>
  `left:${left}%;top:${top}%;width:${width}%;height:${height}%;`

/** The covers and stamps of a mask in one element; empty when there are none. */
export const renderPrintMaskOverlay = (mask: unknown, pageVariant = false) => {
  const { regions = [], stamps = [], color } = normalizePrintMask(mask) ?? {}
  // Normalizing yields nothing for a mask without usable items, and then there is no colour
  // either.
  if (!color) return ''
  const blocks = regions.map(
    region => `<div class="viewer-export-print-mask-block" style="${placed(region)}background:${color};"></div>`,
  )
  const pictures = stamps.map(stamp => {
    const { src, alt = '', opacity, rotate } = stamp
    const style = `${placed(stamp)}opacity:${opacity};transform:rotate(${rotate}deg);`
    const texts = `src="${escapeMarkup(src)}" alt="${escapeMarkup(alt)}"`
    return `<img class="viewer-export-print-stamp" ${texts} draggable="false" style="${style}"/>`
  })
  const classes = `viewer-export-print-mask${pageVariant ? ' viewer-export-print-mask--page' : ''}`
  // Covers come before stamps, so where they overlap the stamp is painted on top.
  return `<div class="${classes}" aria-hidden="true">${blocks.join('')}${pictures.join('')}</div>`
}

/**
 * Reads one attribute, with or without a value, exactly at lastIndex. Being sticky, it can't skip
 * ahead and find a name inside another attribute's quoted value.
 */
const attribute =
  /[ \t\n\f\r]*([^ \t\n\f\r=/>]+)[ \t\n\f\r]*(?:=[ \t\n\f\r]*("[^"]*"|'[^']*'|[^"' \t\n\f\r>][^ \t\n\f\r>]*))?/y

/** The page number that the start tag from `start` ("<") to `end` (">") carries in quotes. */
export const readPrintPageIndex = (html: string, start: number, end: number) => {
  const tag = html.slice(start, end)
  // Starts behind the tag name. The pattern is shared and keeps its position after an early
  // return, so each call must set it anew.
  attribute.lastIndex = /^<[^ \t\n\f\r/>]*/.exec(tag)![0].length
  for (let found = attribute.exec(tag); found; found = attribute.exec(tag)) {
    const [, name, value = ''] = found
    // Unquoted values are passed over and the search goes on; the first quoted one decides, even
    // if its number is unusable.
    if (!/^["']/.test(value) || name!.toLowerCase() !== 'data-viewer-print-page-index') continue
    const number = value.slice(1, -1)
    // "007" gives 7, while "7a", an empty value or a number too large to be exact gives undefined.
    return /^\d+$/.test(number) && Number.isSafeInteger(Number(number)) ? Number(number) : undefined
  }
  return undefined
}

/**
 * Keeps the given order within each page. Items that name no page are dropped here, as there is no
 * page to put them in.
 */
const groupByPage = <Item extends PrintMaskRegion>(items: readonly Item[] = []) => {
  const pages = new Map<number, Item[]>()
  for (const item of items) {
    if (item.pageIndex !== undefined) pages.set(item.pageIndex, [...(pages.get(item.pageIndex) ?? []), item])
  }
  return pages
}

/** The markup with the covers and stamps of each page inside that page, as its first child. */
export const injectPrintMaskOverlays = (html: string, mask: unknown) => {
  const { regions, stamps, color } = normalizePrintMask(mask) ?? ({} as Partial<PrintMask>)
  const [coversOf, stampsOf] = [groupByPage(regions), groupByPage(stamps)]
  if (!coversOf.size && !stampsOf.size) return html
  return html.replace(tagPattern, (found, isStart: string | undefined, at: number) => {
    if (!isStart) return found
    // The last character of the match is the ">". Minus one stands for no page: neither map has
    // it, so the overlay comes out empty and the tag stays as it was.
    const page = readPrintPageIndex(html, at, at + found.length - 1) ?? -1
    const items = { regions: coversOf.get(page), stamps: stampsOf.get(page), color }
    return found + renderPrintMaskOverlay(items, true)
  })
}
