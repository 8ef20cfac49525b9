// The watermark of an embedding page: one small drawing that repeats over whatever it lies on.

import type { ViewerOptions, WatermarkOptions } from '../contract'
import { escapeMarkup } from './markup'

const defaultText = 'Korvel Viewer'

/** The settings of a watermark; undefined when there is none to show. */
export const normalizeWatermark = (option: ViewerOptions['watermark']): WatermarkOptions | undefined => {
  if (option === true) return { enabled: true, text: defaultText }
  if (!option || typeof option !== 'object' || option.enabled === false) return undefined
  return option.text || option.image ? { ...option, enabled: true } : undefined
}

const within = (value: unknown, fallback: number, least: number, most: number) =>
  Math.min(most, Math.max(least, Number.isFinite(value) ? (value as number) : fallback))

/** What no XML may hold; one such character would cost the whole watermark. */
const unfit =
  /[\0-\x08\x0b\x0c\x0e-\x1f\ufffe\uffff]|[\ud800-\udbff](?![\udc00-\udfff])|(?<![\ud800-\udbff])[\udc00-\udfff]/g

const textOr = (value: unknown, fallback: string) =>
  escapeMarkup((typeof value === 'string' && value ? value : fallback).replace(unfit, ''))

/** One tile as SVG, with the mark in its middle. */
export const watermarkTileSvg = (options: WatermarkOptions) => {
  const { image } = options
  const width = within(options.gapX, 260, 96, 800)
  const height = within(options.gapY, 180, 80, 800)
  const markWidth = within(options.width, image ? 160 : 220, 32, width)
  const markHeight = within(options.height, 72, 24, height)
  const [x, y] = [width / 2, height / 2]
  const mark = image
    ? `<image href="${textOr(image, '')}" x="${x - markWidth / 2}" y="${y - markHeight / 2}" ` +
      `width="${markWidth}" height="${markHeight}" preserveAspectRatio="xMidYMid meet"/>`
    : `<text x="${x}" y="${y}" text-anchor="middle" dominant-baseline="middle" fill="${textOr(options.color, '#355070')}" ` +
      `font-family="${textOr(options.fontFamily, "Aptos, 'Segoe UI', sans-serif")}" ` +
      `font-size="${within(options.fontSize, 20, 10, 72)}" font-weight="700">${textOr(options.text, defaultText)}</text>`
  const opacity = within(options.opacity, 0.18, 0.02, 0.8)
  const turn = `rotate(${within(options.rotate, -24, -75, 75)} ${x} ${y})`
  return (
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">` +
    `<g opacity="${opacity}" transform="${turn}">${mark}</g></svg>`
  )
}

/** The inline style of an element that shows the watermark; empty when there is none. */
export const watermarkOverlayStyle = (option: ViewerOptions['watermark']) => {
  const watermark = normalizeWatermark(option)
  if (!watermark) return ''
  const tile = `data:image/svg+xml;charset=utf-8,${encodeURIComponent(watermarkTileSvg(watermark))}`
  return (
    `position:absolute;top:0;right:0;bottom:0;left:0;pointer-events:none;background-image:url("${tile}");` +
    'background-repeat:repeat;z-index:20;'
  )
}
