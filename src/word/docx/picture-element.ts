// Pictures of DrawingML as elements, cropped and turned.

import { lookup } from '../lookup'
import type { PageElement } from '../model'
import { integer, px } from './measures'
import { type Box, turnCss } from './shape'
import { readLine, readTurn } from './shape-look'
import { boxTag, type Story } from './story'
import { childOf, elementsOf, type XmlElement } from './xml'

/**
 * The embedded picture goes first. A linked one is tried only if there is no embedded one or it
 * can't be shown.
 */
const sourceOf = (fill: XmlElement | undefined, { context, part }: Story) => {
  const { 'r:embed': embedded, 'r:link': linked } = childOf(fill, 'a:blip')?.attributes ?? {}
  return (
    (embedded && context.pictures.add(part, embedded)) || (linked && context.pictures.add(part, linked)) || undefined
  )
}

/**
 * Turns a change in thousandths of a percent into a CSS factor: -40000 gives 0.6, a missing value
 * 1, and nothing goes below 0.
 */
const share = (value: string | undefined) => Math.max(0, 1 + (integer(value) ?? 0) / 100_000)

/** Changes of a picture's colours, such as the paleness of a watermark. */
const filters = lookup<(attributes: Record<string, string>) => string>({
  'a:grayscl': () => 'grayscale(1)',
  'a:biLevel': () => 'grayscale(1) contrast(100)',
  'a:lum': ({ bright, contrast }) => `contrast(${share(contrast)}) brightness(${share(bright)})`,
})

const filterCss = (blip: XmlElement | undefined) => {
  // Effects without a filter here are skipped. The others keep their order, because CSS applies
  // filters one after the other.
  const css = elementsOf(blip).flatMap(({ name, attributes }) => filters[name]?.(attributes) ?? [])
  return css.length ? `filter:${css.join(' ')};` : ''
}

/** Pictures were made for white paper. In the dark, those that cover no text bring a piece of it along. */
export const paperBehind = (place: string, { context, isOnFill }: Story) =>
  context.isDark && !isOnFill && !place.includes('position:absolute') ? 'background:#fff;' : ''

/** An image element for a picture of the package or, where that is allowed, of the web. */
export const imageElement = (source: { id?: number; url?: string }, alt: string, style: string): PageElement => ({
  tag: 'img',
  attributes: { alt, style, ...(source.url !== undefined && { src: source.url }) },
  ...(source.id !== undefined && { picture: source.id }),
})

export const convertPicture = (
  picture: XmlElement,
  box: Box,
  place: string,
  alt: string,
  story: Story,
): PageElement => {
  const fill = childOf(picture, 'pic:blipFill') ?? childOf(picture, 'a:blipFill')
  const properties = childOf(picture, 'pic:spPr')
  const source = sourceOf(fill, story)
  const size = `width:${px(box.width)};height:${px(box.height)};`
  const turn = turnCss(readTurn(childOf(properties, 'a:xfrm')))
  const line = readLine(properties, undefined, story)
  // The border is drawn inside the given size, so the picture takes no more room than its box.
  const border = line ? `box-sizing:border-box;border:${px(line.width)} solid ${line.color};` : ''
  const look = turn + border + filterCss(childOf(fill, 'a:blip')) + paperBehind(place, story)
  // A picture that can't be shown still holds its room, so the layout stays, and its description
  // becomes the title.
  if (!source) return { tag: boxTag(story), attributes: { style: place + size, title: alt }, children: [] }
  const crop = childOf(fill, 'a:srcRect')?.attributes ?? {}
  // Crops are in thousandths of a percent of the picture's side: 25000 cuts a quarter. Negative
  // values, which would add a margin, count as no crop.
  const cut = (side: string) => Math.max(0, Math.min(0.99, (integer(crop[side]) ?? 0) / 100_000))
  const [left, top, right, bottom] = [cut('l'), cut('t'), cut('r'), cut('b')]
  // Opposite cuts that leave nothing would make the divisions below infinite or negative, so such
  // a picture is shown whole.
  if (!(left + top + right + bottom) || left + right >= 1 || top + bottom >= 1) {
    return imageElement(source, alt, place + size + look)
  }
  // The full picture is enlarged until its uncropped part fills the box. With a width of 300 and a
  // quarter cut on both sides, it becomes 600 wide and moves 150 to the left.
  const width = box.width / (1 - left - right)
  const height = box.height / (1 - top - bottom)
  // Without `max-width:none`, a style sheet that limits images to their container would squeeze
  // the enlarged picture.
  const inner = `position:absolute;left:${px(-left * width)};top:${px(-top * height)};width:${px(width)};height:${px(height)};max-width:none;`
  // Turn, border and filter belong to the outer box, so that they follow the visible part and not
  // the hidden edges.
  return {
    tag: boxTag(story),
    attributes: { style: `${place + size + look}overflow:hidden;` },
    children: [imageElement(source, alt, inner)],
  }
}
