// Sizes of printed pages, in CSS pixels, and the styles that make paper follow them.

interface PageSize {
  width: number
  height: number
}

type HeightMode = 'fixed' | 'min'

const rounded = (value: number, digits: number) => Number(value.toFixed(digits))
const roundCssPx = (value: number) => (Number.isFinite(value) && value > 0 ? rounded(value, 3) : 0)

/** A length with at most three decimals; "0px" for anything that is no positive number. */
export const cssPx = (value: number) => `${roundCssPx(value)}px`

const cssInches = (value: number) => `${rounded(roundCssPx(value) / 96, 4)}in`

interface PrintPageRequest extends PageSize {
  /** One selector, not a list: the pages inside the exported document. */
  selector: string
  heightMode?: HeightMode
  pages?: readonly PageSize[]
}

const isSized = ({ width, height }: PageSize) => roundCssPx(width) > 0 && roundCssPx(height) > 0

/** Print styles that give every page its own paper size, numbered by `data-viewer-print-page-index`. */
export const printPageCss = ({ selector, width, height, heightMode = 'fixed', pages = [] }: PrintPageRequest) => {
  const w = cssPx(width)
  const h = cssPx(height)
  const fixed = heightMode === 'fixed'
  const differs = (page: PageSize) =>
    cssPx(page.width) !== cssPx(pages[0].width) || cssPx(page.height) !== cssPx(pages[0].height)
  const named = fixed && pages.length > 1 && pages.every(isSized) && pages.some(differs) ? pages : []
  const shells = '.viewer-export-shell,.viewer-export-content'
  const heights = fixed
    ? `height:${h}!important;min-height:${h}!important;overflow:hidden!important`
    : `height:auto!important;min-height:${h}!important;overflow:visible!important`
  return [
    `@page{size:${cssInches(width)} ${cssInches(height)};margin:0}`,
    '@media print{',
    `html,body{width:${w};min-width:${w};margin:0!important;padding:0!important;min-height:0!important;` +
      'background:#ffffff!important}',
    `${shells}{width:${w}!important;min-height:0!important;margin:0!important;padding:0!important}`,
    `${selector}{width:${w}!important;max-width:none!important;${heights};margin:0!important;` +
      'box-shadow:none!important;border:0!important;break-after:page;page-break-after:always}',
    `${selector}:last-child{break-after:auto;page-break-after:auto}`,
    '}',
    ...named.map(({ width, height }, index) => {
      const name = `paxel-print-page-${index}`
      const [pageWidth, pageHeight] = [cssPx(width), cssPx(height)]
      return (
        `@page ${name}{size:${pageWidth} ${pageHeight};margin:0}` +
        `@media print{${selector}[data-viewer-print-page-index="${index}"]{page:${name};width:${pageWidth}!important;` +
        `height:${pageHeight}!important;min-height:${pageHeight}!important}}`
      )
    }),
    ...(named.length
      ? [`@media print{html,body,${shells}{width:auto!important;min-width:0!important;max-width:none!important}}`]
      : []),
  ].join('\n')
}
