// Pictures, films and sounds of a slide. Nothing is ever loaded: what a file doesn't hold isn't there.

import type { PptAsset, PptShape } from '../model/types'
import { nextId, type SlideRenderContext, warn } from './context'
import { base64, escapeXml, finite, imageUrl, n, transformNumber } from './safe'

const shownTypes = new Set(['image/png', 'image/jpeg', 'image/gif', 'image/bmp', 'image/webp', 'image/svg+xml'])

const dataUrl = ({ mimeType, bytes }: PptAsset) => `data:${mimeType};base64,${base64(bytes)}`

/** The address of a picture; undefined when there is none that a web view shows. */
export const pictureUrl = (context: SlideRenderContext, assetId: string | undefined) => {
  if (assetId === undefined) return undefined
  const { urls, assets, options } = context
  if (!urls.has(assetId)) {
    const asset = assets.get(assetId)
    const own = () => (asset && shownTypes.has(asset.mimeType) ? dataUrl(asset) : undefined)
    const isShown = asset && !asset.unsupported
    urls.set(assetId, isShown ? (options.assetUrl ? imageUrl(options.assetUrl(asset)) : own()) : undefined)
  }
  return urls.get(assetId)
}

/**
 * A picture stretched over this place. A slide that shows it again points to the first one, since the address may be the
 * whole picture.
 */
export const pictureElement = (
  context: SlideRenderContext,
  assetId: string,
  url: string,
  [x, y, width, height]: readonly [number, number, number, number],
) => {
  const first = context.pictures.get(assetId)
  if (first) {
    const scale = [width / first.width, height / first.height].map(transformNumber).join(' ')
    const place = `translate(${transformNumber(x)} ${transformNumber(y)}) scale(${scale}) translate(${transformNumber(-first.x)} ${transformNumber(-first.y)})`
    return `<use xlink:href="#${first.id}" transform="${place}"/>`
  }
  const id = nextId(context)
  if (width > 0 && height > 0) context.pictures.set(assetId, { id, x, y, width, height })
  return `<image id="${id}" xlink:href="${escapeXml(url)}" x="${n(x)}" y="${n(y)}" width="${n(width)}" height="${n(height)}" preserveAspectRatio="none"/>`
}

/** A box that says what is missing at its place, without hiding what lies beneath. */
export const missingBox = (width: number, height: number, fill: string, text: string) =>
  `<rect width="${n(width)}" height="${n(height)}" fill="${fill}" fill-opacity="0.5" stroke="#94a3b8" stroke-dasharray="4 3"/><text x="6" y="18" font-family="sans-serif" font-size="12" fill="#64748b">${text}</text>`

/** Makes a picture lighter or darker, and stretches its tones about the middle. */
const toneFilter = (context: SlideRenderContext, brightness: number, contrast: number) => {
  const id = nextId(context)
  const transfer = `type="linear" slope="${n(contrast)}" intercept="${n(brightness + (1 - contrast) / 2)}"`
  context.defs.push(
    `<filter id="${id}" color-interpolation-filters="sRGB"><feComponentTransfer><feFuncR ${transfer}/><feFuncG ${transfer}/><feFuncB ${transfer}/></feComponentTransfer></filter>`,
  )
  return id
}

/** The picture of a shape, cut to its box. */
export const renderImage = ({ id, image, bounds }: PptShape, context: SlideRenderContext) => {
  const { width, height } = bounds
  const url = pictureUrl(context, image?.assetId)
  if (!image || !url) {
    warn(context, 'IMAGE_NOT_RENDERABLE', 'Image resource is unavailable or not supported by this renderer', {
      shapeId: id,
    })
    return context.options.showUnsupported === false ? '' : missingBox(width, height, '#f1f5f9', 'Image unavailable')
  }
  const { left, top, right, bottom } = image.crop ?? { left: 0, top: 0, right: 0, bottom: 0 }
  const visibleWidth = 1 - left - right
  const visibleHeight = 1 - top - bottom
  if (!(visibleWidth > 0 && visibleHeight > 0)) return ''
  const clip = nextId(context)
  context.defs.push(`<clipPath id="${clip}"><rect width="${n(width)}" height="${n(height)}"/></clipPath>`)
  const picture = pictureElement(context, image.assetId, url, [
    (-left * width) / visibleWidth,
    (-top * height) / visibleHeight,
    width / visibleWidth,
    height / visibleHeight,
  ])
  const brightness = finite(image.brightness)
  const contrast = finite(image.contrast, 1)
  const isChanged = brightness !== 0 || contrast !== 1
  const toned = isChanged ? `<g filter="url(#${toneFilter(context, brightness, contrast)})">${picture}</g>` : picture
  return `<g clip-path="url(#${clip})">${toned}</g>`
}

const mediaType = /^(?:audio|video)\/[a-z\d.+-]+$/i
const mediaUrl = /^(?:blob:|data:(?:audio|video)\/[a-z\d.+-]+;base64,)/i

const mediaSource = ({ assets, options }: SlideRenderContext, assetId: string | undefined) => {
  const asset = assetId === undefined ? undefined : assets.get(assetId)
  if (!asset || asset.unsupported || !mediaType.test(asset.mimeType)) return undefined
  if (!options.assetUrl) return dataUrl(asset)
  const url = options.assetUrl(asset)
  return typeof url === 'string' && mediaUrl.test(url) ? url : undefined
}

/** The player of a film or sound, or the picture that stands for it. */
export const renderMedia = (shape: PptShape, context: SlideRenderContext) => {
  const { media, bounds } = shape
  if (!media) return ''
  const { posterAssetId, kind } = media
  if (context.options.mediaControls === false) {
    if (posterAssetId === undefined) return ''
    const crop = { left: 0, top: 0, right: 0, bottom: 0 }
    return renderImage({ ...shape, image: { assetId: posterAssetId, crop, brightness: 0, contrast: 1 } }, context)
  }
  const source = mediaSource(context, media.assetId)
  if (!source) {
    const message = 'Media has no supported embedded asset; external paths are not fetched'
    warn(context, 'MEDIA_SOURCE_UNAVAILABLE', message, { shapeId: shape.id })
    return ''
  }
  const tag = kind === 'video' ? 'video' : 'audio'
  const poster = kind === 'video' ? pictureUrl(context, posterAssetId) : undefined
  const attributes = [
    `data-ppt-media="${n(media.mediaId)}" controls="controls" preload="none" playsinline="playsinline"`,
    media.loop && 'loop="loop"',
    poster && `poster="${escapeXml(poster)}"`,
    `src="${escapeXml(source)}" style="width:100%;max-height:100%;object-fit:contain"`,
  ]
  const box = 'width:100%;height:100%;display:flex;align-items:center;justify-content:center'
  // Controls need more room than the small icon that stands for a sound.
  const [leastWidth, leastHeight] = kind === 'video' ? [0, 0] : [300, 54]
  const size = `width="${n(Math.max(bounds.width, leastWidth))}" height="${n(Math.max(bounds.height, leastHeight))}"`
  return `<foreignObject x="0" y="0" ${size}><div xmlns="http://www.w3.org/1999/xhtml" style="${box}"><${tag} ${attributes.filter(Boolean).join(' ')}>Embedded media</${tag}></div></foreignObject>`
}
