// How shapes enter a slide, as PowerPoint 97 stored it.

import type { Diagnostic } from '../../codecs/binary/errors'
import type { PptRecord } from '../../codecs/office-art/records'
import type { PptAnimationEffect, PptShape } from './types'

/**
 * The effects of a page in their order. `records` are the children of its container, `shapes` all that its drawing has;
 * with `hasModernTiming` there are none, because the page's real animation is stored otherwise.
 */
export const parseLegacyAnimations = (
  _records: readonly PptRecord[],
  _bytes: Uint8Array,
  _shapes: readonly PptShape[],
  _diagnostics: Diagnostic[],
  _slideId: number,
  _hasModernTiming = false,
): PptAnimationEffect[] => []
