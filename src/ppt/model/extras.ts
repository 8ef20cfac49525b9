// Finds what shapes and texts point to: links, sounds, films, embedded objects; and the comments of a page.

import { viewOf } from '../../codecs/binary/binary'
import { type Diagnostic, isLimitError, PptError } from '../../codecs/binary/errors'
import { type PptRecord, readRecords } from '../../codecs/office-art/records'
import { readComment } from './comments'
import { BinaryTagData, childOf, type ExtrasContext, ProgBinaryTag, report, textOf } from './extras-reader'
import { readHyperlink } from './hyperlinks'
import { Film, readMedia, readOleObject, readSound } from './media'
import type { PptAsset, PptExtras, PptLimits } from './types'

export interface ExtrasResult extends PptExtras {
  /** Where links lead, by their numbers; blocked ones are left out. */
  hyperlinkTargets: Map<number, string>
  /** The sounds' bytes. */
  assets: PptAsset[]
  /** How many records were read beside those of the caller. */
  additionalRecordCount: number
}

const types = {
  Hyperlink: 0x0fd7,
  Sound: 0x07e6,
  Midi: 0x100d,
  Cd: 0x100e,
  WavEmbedded: 0x100f,
  WavLinked: 0x1010,
  OleEmbedded: 0x0fcc,
  OleLinked: 0x0fce,
  OleControl: 0x0fee,
  Comment: 0x2ee0,
  AnimationInfo: 0x1014,
  AnimationInfoAtom: 0x0ff1,
}

/** Records of animations, and of texts and diagrams that are built up. */
const isAnimation = (type: number) =>
  type === types.AnimationInfo ||
  type === types.AnimationInfoAtom ||
  (type >= 0xf125 && type <= 0xf145) ||
  (type >= 0x2b02 && type <= 0x2b0d)

/** The records inside a tag of PowerPoint 2002 and later; undefined for other tags and for damaged ones. */
const readTag = (record: PptRecord, context: ExtrasContext, depth: number) => {
  const data = childOf(record, BinaryTagData)
  if (!data) return undefined
  const name = textOf(context, record, 0)
  if (name !== '___PPT10') {
    const message = `Programmable tag ${name || '(unnamed)'} is not decoded by this build`
    report(context, 'PROGRAM_TAG_UNSUPPORTED', message, record)
    return undefined
  }
  try {
    return readRecords(context.recordContext, data.dataOffset, data.end, depth)
  } catch (error) {
    if (isLimitError(error)) throw error
    const message = 'The ___PPT10 record sequence is malformed and could not be fully decoded'
    report(context, 'PROGRAM_TAG_INVALID', message, data)
    return undefined
  }
}

/** Hands on every record, with those inside tags where the tags stand. */
const walkExtended = (
  records: readonly PptRecord[],
  context: ExtrasContext,
  visit: (record: PptRecord) => void,
  depth = 0,
) => {
  if (depth > context.limits.maxDepth) {
    throw new PptError('LIMIT_DEPTH', 'Metadata extension nesting exceeds the configured limit')
  }
  for (const record of records) {
    visit(record)
    const tagged = record.type === ProgBinaryTag ? readTag(record, context, depth + 1) : undefined
    if (tagged) walkExtended(tagged, context, visit, depth + 1)
    if (record.children.length) walkExtended(record.children, context, visit, depth + 1)
  }
}

/** `records` are the children of the document's container, `limits` what is left of the budget. */
export const parseDocumentExtras = (
  records: readonly PptRecord[],
  bytes: Uint8Array,
  limits: PptLimits,
  diagnostics: Diagnostic[],
): ExtrasResult => {
  const context: ExtrasContext = {
    bytes,
    view: viewOf(bytes),
    limits,
    diagnostics,
    textLength: 0,
    recordContext: { bytes, limits, diagnostics, count: 0 },
  }
  const result: ExtrasResult = {
    hyperlinks: [],
    hyperlinkTargets: new Map(),
    sounds: [],
    media: [],
    oleObjects: [],
    comments: [],
    assets: [],
    animationRecordTypes: [],
    additionalRecordCount: 0,
  }
  const linkIds = new Set<number>()
  const soundIds = new Set<number>()
  const animationTypes = new Set<number>()
  let spareBytes = limits.maxAssetBytes

  const addHyperlink = (record: PptRecord) => {
    const link = readHyperlink(record, context)
    if (!link) return
    if (linkIds.has(link.id)) {
      const message = 'Duplicate external-object/hyperlink identifier was ignored'
      report(context, 'EXTERNAL_ID_DUPLICATE', message, record)
      return
    }
    linkIds.add(link.id)
    result.hyperlinks.push(link)
    if (link.href) result.hyperlinkTargets.set(link.id, link.href)
  }
  const addSound = (record: PptRecord) => {
    const read = readSound(record, context, spareBytes)
    if (!read) return
    const { sound, asset } = read
    spareBytes -= sound.byteLength
    if (soundIds.has(sound.id)) {
      const message = 'Duplicate sound identifier retained with a unique asset identifier'
      report(context, 'SOUND_ID_DUPLICATE', message, record)
    }
    soundIds.add(sound.id)
    result.sounds.push(sound)
    if (asset) result.assets.push(asset)
  }
  const add = <Item>(list: Item[], read: (record: PptRecord, context: ExtrasContext) => Item | undefined) => {
    return (record: PptRecord) => {
      const item = read(record, context)
      if (item) list.push(item)
    }
  }
  const addMedia = add(result.media, readMedia)
  const addOleObject = add(result.oleObjects, readOleObject)
  const readers = new Map<number, (record: PptRecord) => void>([
    [types.Hyperlink, addHyperlink],
    [types.Sound, addSound],
    ...[Film, types.Midi, types.Cd, types.WavEmbedded, types.WavLinked].map(type => [type, addMedia] as const),
    ...[types.OleEmbedded, types.OleLinked, types.OleControl].map(type => [type, addOleObject] as const),
    [types.Comment, add(result.comments, readComment)],
  ])

  walkExtended(records, context, record => {
    readers.get(record.type)?.(record)
    if (isAnimation(record.type)) animationTypes.add(record.type)
  })
  result.animationRecordTypes = [...animationTypes]
  result.additionalRecordCount = context.recordContext.count
  if (animationTypes.size) {
    diagnostics.push({
      code: 'ANIMATION_RECORDS_PRESENT',
      severity: 'info',
      message:
        'Animation/build records were identified; supported effects are mapped separately to the playback timeline',
      details: { recordTypes: result.animationRecordTypes },
    })
  }
  return result
}

/** The same for the children of a page; its comments and diagnostics get the page's number. */
export const parseSlideExtras = (
  records: readonly PptRecord[],
  bytes: Uint8Array,
  limits: PptLimits,
  diagnostics: Diagnostic[],
  slideId: number,
): ExtrasResult => {
  const firstDiagnostic = diagnostics.length
  const result = parseDocumentExtras(records, bytes, limits, diagnostics)
  for (const comment of result.comments) comment.slideId = slideId
  for (const diagnostic of diagnostics.slice(firstDiagnostic)) diagnostic.slideId = slideId
  return result
}
