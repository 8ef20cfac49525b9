// What a click on a shape or a text does: links, steps through the slides, films and sounds.

import { viewOf } from '../../codecs/binary/binary'
import type { Diagnostic } from '../../codecs/binary/errors'
import type { PptRecord } from '../../codecs/office-art/records'
import { clientDataOf } from './client-data'
import { RT } from './constants'
import { entryOf, placeOf } from './numbered'
import type { PptExtras, PptHyperlink, PptShape } from './types'

export const InteractiveInfo = 0x0ff2
export const InteractiveInfoAtom = 0x0ff3

/** The instance of the records for a click; others are for the pointer that passes over. */
export const onClick = 0

const interactionSize = 16
const noAction = 0
const jump = 3
const openHyperlink = 4
const playMedia = 6

/** Steps through the slides by their number: of jumps from 1, of hyperlinks from 0. */
const steps = ['next', 'previous', 'first', 'last']
const jumps = [undefined, ...steps, 'back', 'end']

/** Hyperlinks to a slide of this presentation, and to an address. */
const listedLinks = [7, 8]

/** The link that a stored action stands for. */
export const interactionHref = (atom: PptRecord, bytes: Uint8Array, targets?: ReadonlyMap<number, string>) => {
  if (atom.type !== InteractiveInfoAtom || atom.length !== interactionSize) return undefined
  const view = new DataView(bytes.buffer, bytes.byteOffset + atom.dataOffset, interactionSize)
  const action = view.getUint8(8)
  const linkType = view.getUint8(12)
  if (action === openHyperlink && listedLinks.includes(linkType)) return targets?.get(view.getUint32(4, true))
  const step = action === jump ? jumps[view.getUint8(10)] : action === openHyperlink ? steps[linkType] : undefined
  return step && `#slidor-${step}`
}

/** The place of the slide that a stored location names: "id,number,title", or an id or a number alone. */
const slidePlace = (location: string, slides: readonly { id: number }[]) => {
  const [, first, second] = /^(\d+)(?:,(\d+),.*)?$/s.exec(location.trim()) ?? []
  if (first === undefined) return undefined
  const id = Number(first)
  // The number only counts where no slide is named.
  const number = second === undefined ? id : id === 0 ? Number(second) : 0
  return placeOf(slides, id) ?? (number >= 1 && number <= slides.length ? number - 1 : undefined)
}

/** The warnings about links without a destination, by the links' offsets. They are the latest of the list. */
const unresolvedWarnings = (links: readonly PptHyperlink[], diagnostics: readonly Diagnostic[]) => {
  const missing = new Set<number | undefined>(links.flatMap(link => (link.target ? [] : link.sourceOffset)))
  const warnings = new Map<number | undefined, Diagnostic>()
  for (let index = diagnostics.length - 1; index >= 0 && missing.size; index--) {
    const { code, offset } = diagnostics[index]
    if (code === 'INTERNAL_LINK_UNRESOLVED' && missing.delete(offset)) warnings.set(offset, diagnostics[index])
  }
  return warnings
}

/**
 * Turns links to slides into "#slidor-slide=" and the slide's place. `slides` are those of the slide list in order,
 * `diagnostics` end with what the reading of the links told.
 */
export const resolveSlideLinks = (
  links: readonly PptHyperlink[],
  slides: readonly { id: number }[],
  targets: Map<number, string>,
  diagnostics: Diagnostic[],
) => {
  const internal = links.filter(({ target, location }) => location && !target.trim())
  const warnings = unresolvedWarnings(internal, diagnostics)
  for (const link of internal) {
    const place = slidePlace(link.location!, slides)
    if (place === undefined) continue
    link.href = `#slidor-slide=${place}`
    link.blocked = false
    targets.set(link.id, link.href)
    const resolved: Partial<Diagnostic> = {
      code: 'INTERNAL_LINK_RESOLVED',
      severity: 'info',
      message: 'Internal hyperlink resolved against the current slide order',
      details: { slideIndex: place, slideId: slides[place].id },
    }
    Object.assign(warnings.get(link.sourceOffset) ?? {}, resolved)
  }
}

const firstOf = (records: readonly PptRecord[], type: number, instance?: number) =>
  records.find(record => record.type === type && (instance === undefined || record.instance === instance))

/**
 * Gives shapes their links and media. `records` are the children of the page's container, `shapes` all that its drawing
 * has, `extras` and `targets` those of the whole presentation so far.
 */
export const bindShapeInteractions = (
  records: readonly PptRecord[],
  bytes: Uint8Array,
  shapes: readonly PptShape[],
  extras: Pick<PptExtras, 'media' | 'sounds'>,
  targets: ReadonlyMap<number, string>,
  diagnostics: Diagnostic[],
  slideId: number,
) => {
  const view = viewOf(bytes)
  const bindLink = (shape: PptShape, atom: PptRecord) => {
    const href = interactionHref(atom, bytes, targets)
    if (href !== undefined) {
      shape.hyperlink = href
      return
    }
    delete shape.hyperlink
    const action = atom.length < interactionSize ? noAction : bytes[atom.dataOffset + 8]
    if (action === noAction || action === playMedia) return
    diagnostics.push({
      code: 'INTERACTION_UNSUPPORTED',
      severity: 'warning',
      message: 'The source click action is retained as metadata and has no preview action',
      offset: atom.offset,
      slideId,
      shapeId: shape.id,
      details: { action },
    })
  }
  const bindMedia = (shape: PptShape, reference: PptRecord) => {
    const media = reference.length < 4 ? undefined : entryOf(extras.media, view.getUint32(reference.dataOffset, true))
    if (!media) return
    const { id: mediaId, kind, soundId, loop } = media
    const assetId = soundId === undefined ? undefined : entryOf(extras.sounds, soundId)?.assetId
    const posterAssetId = shape.image?.assetId
    shape.media = { mediaId, kind, loop, ...(assetId && { assetId }), ...(posterAssetId && { posterAssetId }) }
    if (assetId) return
    diagnostics.push({
      code: 'MEDIA_SOURCE_UNAVAILABLE',
      severity: 'warning',
      message: 'The media source is external or has no supported embedded payload',
      offset: reference.offset,
      slideId,
      shapeId: shape.id,
      details: { mediaId },
    })
  }
  for (const { shape, data } of clientDataOf(records, shapes)) {
    for (const { children } of data) {
      const action = firstOf(firstOf(children, InteractiveInfo, onClick)?.children ?? [], InteractiveInfoAtom)
      if (action) bindLink(shape, action)
      const reference = firstOf(children, RT.ExternalObjectRefAtom)
      if (reference) bindMedia(shape, reference)
    }
  }
}
