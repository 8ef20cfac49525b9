// The links of a presentation, and which of them may be followed.

import type { PptRecord } from '../../codecs/office-art/records'
import { atomOf, type ExtrasContext, report, textsOf } from './extras-reader'
import type { PptHyperlink } from './types'

const HyperlinkAtom = 0x0fd3

/**
 * The link that a page may have for a stored target: to the web, to a mail address or telephone number, or within the
 * page. Undefined for all others, such as files and scripts.
 */
export const safeHyperlinkTarget = (target: string, location = '') => {
  if (/[\0-\x1f\x7f]/.test(target)) return undefined
  const trimmed = target.trim()
  if (!/^https?:\/\//i.test(trimmed)) return /^(mailto:|tel:|#)\S*$/i.test(trimmed) ? trimmed : undefined
  try {
    const url = new URL(trimmed)
    if (location) url.hash = location
    return url.host ? url.href : undefined
  } catch {
    return undefined
  }
}

export const readHyperlink = (record: PptRecord, context: ExtrasContext): PptHyperlink | undefined => {
  const atom = atomOf(record, HyperlinkAtom, 4)
  if (!atom) {
    report(context, 'HYPERLINK_ATOM', 'Hyperlink identifier is missing', record)
    return undefined
  }
  const { target = '', ...texts } = textsOf(context, record, { friendlyName: 0, target: 1, location: 3 })
  // Some links have their address only where others have their name.
  const address = target || (texts.location ? '' : (texts.friendlyName ?? '').trim())
  const href = safeHyperlinkTarget(address, texts.location)
  if (!href && target) {
    const message = 'A local, relative or unsafe hyperlink is preserved as metadata without an active link'
    report(context, 'HYPERLINK_BLOCKED', message, record)
  } else if (!href && texts.location) {
    const message = 'An internal slide destination is preserved but has no resolved navigation target'
    report(context, 'INTERNAL_LINK_UNRESOLVED', message, record)
  }
  const id = context.view.getUint32(atom.dataOffset, true)
  return { id, target, ...texts, ...(href && { href }), blocked: !href, sourceOffset: record.offset }
}
