// What a click on a shape or a text does: links, steps through the slides, films and sounds.

import type { Diagnostic } from '../../codecs/binary/errors'
import type { PptRecord } from '../../codecs/office-art/records'
import type { PptExtras, PptHyperlink, PptShape } from './types'

/** The link that a stored action stands for. */
export const interactionHref = (
  _atom: PptRecord,
  _bytes: Uint8Array,
  _targets?: ReadonlyMap<number, string>,
): string | undefined => undefined

/** Turns links to slides into "#slidor-slide=" and the slide's place; `slides` are those of the slide list in order. */
export const resolveSlideLinks = (
  _links: readonly PptHyperlink[],
  _slides: readonly { id: number }[],
  _targets: Map<number, string>,
  _diagnostics: Diagnostic[],
) => {}

/**
 * Gives shapes their links and media. `records` are the children of the page's container, `shapes` all that its drawing
 * has, `extras` and `targets` those of the whole presentation so far.
 */
export const bindShapeInteractions = (
  _records: readonly PptRecord[],
  _bytes: Uint8Array,
  _shapes: readonly PptShape[],
  _extras: Pick<PptExtras, 'media' | 'sounds'>,
  _targets: ReadonlyMap<number, string>,
  _diagnostics: Diagnostic[],
  _slideId: number,
) => {}
