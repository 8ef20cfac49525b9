// Writes pictures and files as markup.

import { escapeHtml } from '../../codecs/text/escape'
import { isSafeDownload, resolveLinkHref, resolveResourceUrl } from '../../viewer'
import type { AttachmentAsset, ImageAsset } from './assets'
import type { AttachmentsBlock } from './document'
import type { InlineNode } from './inlines'
import { isSafeSvg } from './safe-svg'
import { type CssRules, px, styleAttribute } from './text-css'
import { writeLink } from './write-link'
import type { WriterContext } from './writer-context'

type ImageNode = Extract<InlineNode, { type: 'image' }>
type AttachmentNode = Extract<InlineNode, { type: 'attachment' }>

/**
 * Anchored at both ends, so image/svg+xml doesn't match and has to pass the separate test in
 * pictureSource.
 */
const raster = /^image\/(?:avif|bmp|gif|jpeg|png|webp|x-icon)$/

/** The attribute that makes an element show a picture; undefined when it must not, or can't. */
const pictureSource = (asset: ImageAsset, context: WriterContext) => {
  const { sourceUrl, mime, bytes, meta, displayable } = asset
  if (!displayable) return undefined
  // A picture with a source address depends on the resource policy, and its bytes aren't tried
  // when that refuses. An address beginning with # names a place in a page, not a picture.
  if (sourceUrl !== undefined) {
    const address = resolveResourceUrl(sourceUrl, context.externalResourcePolicy)
    return address && !address.startsWith('#') ? ` src="${escapeHtml(address)}"` : undefined
  }
  // Only converted vector pictures are decoded as text, and isSafeSvg must accept them; a raster
  // type skips this work.
  const isShown = raster.test(mime) || (meta.vectorConverted && isSafeSvg(new TextDecoder().decode(bytes)))
  return isShown ? context.addressOf('src', asset) : undefined
}

/** What a sheet has room for. */
const widest = 10_400

/**
 * Both sides shrink by one factor, which keeps the proportions: 20,800 by 3,000 twips is scaled by
 * 0.5 to 10,400 by 1,500, or about 693 by 100px. With only a height given, width counts as 0, the
 * scale stays 1 and no width is written.
 */
const sizeCss = ({ displayWidthTwips: width = 0, displayHeightTwips: height }: ImageAsset['meta']): CssRules => {
  if (!width && !height) return { 'max-width': '100%', height: 'auto' }
  const scale = width > widest ? widest / width : 1
  return {
    width: width ? px(width * scale) : undefined,
    height: height ? px(height * scale) : 'auto',
    'max-width': 'none',
  }
}

/** What stands for a picture that can't be shown: its name, and a way to its file. */
const writePlaceholder = (asset: ImageAsset, context: WriterContext) => {
  const { sourceUrl, mime, bytes, meta } = asset
  const label = `🖼 ${escapeHtml(meta.linkedPath || mime || 'image')}`
  const outside = resolveLinkHref(sourceUrl, context.externalLinkPolicy)
  // The document's own bytes come before the outside address, which is used when there are none or
  // their type isn't accepted for download.
  const address =
    bytes.length && isSafeDownload(mime)
      ? context.addressOf('href', asset)
      : outside && !outside.startsWith('#') && ` href="${escapeHtml(outside)}"`
  if (!address) return `<span class="zelvo-image-fallback">${label}</span>`
  return `<a class="zelvo-attachment zelvo-image-fallback"${address} target="_blank" rel="noreferrer noopener">${label}</a>`
}

export const renderImage = ({ asset, style, href }: ImageNode, context: WriterContext) => {
  const source = pictureSource(asset, context)
  // The size comes last so that it wins over a rule of the same name from the text's style.
  const css = styleAttribute({ ...context.textCss(style), ...sizeCss(asset.meta) })
  const image = source ? `<img class="zelvo-image"${source} alt=""${css}>` : writePlaceholder(asset, context)
  return writeLink(image, href, context)
}

const writeAttachment = (asset: AttachmentAsset, context: WriterContext) => {
  const name = escapeHtml(asset.name || 'embedded-file')
  const address = isSafeDownload(asset.mime) && context.addressOf('href', asset)
  return address
    ? `<a class="zelvo-attachment"${address} download="${name}">📎 ${name}</a>`
    : `<span class="zelvo-attachment">📎 ${name}</span>`
}

export const renderAttachmentLink = ({ asset, href }: AttachmentNode, context: WriterContext) => {
  const attachment = writeAttachment(asset, context)
  const link = writeLink('↗', href, context)
  // writeLink returns its content unchanged when it makes no link, so an unchanged arrow means
  // there is nowhere to lead. The arrow stands beside the attachment because that may be a link
  // itself.
  return link === '↗' ? attachment : `<span class="zelvo-inline-group">${attachment}${link}</span>`
}

export const renderAttachmentList = ({ items }: AttachmentsBlock, context: WriterContext) => {
  const rows = items.map(item => `<li>${writeAttachment(item, context)}</li>`).join('')
  return `<section class="zelvo-attachments"><div class="zelvo-attachments-title">Embedded attachments</div><ul>${rows}</ul></section>`
}
