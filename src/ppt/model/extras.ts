// What shapes and texts point to: links, sounds, films, embedded objects; and the comments of a page.

import { decodeUnits, trimTrailingNulls, viewOf } from '../../codecs/binary/binary'
import { type Diagnostic, PptError } from '../../codecs/binary/errors'
import { type PptRecord, type RecordContext, readRecords } from '../../codecs/office-art/records'
import type {
  PptAsset,
  PptComment,
  PptExtras,
  PptHyperlink,
  PptLimits,
  PptMedia,
  PptOleObject,
  PptSound,
} from './types'

export interface ExtrasResult extends PptExtras {
  /** Where links lead, by their numbers; blocked ones are left out. */
  hyperlinkTargets: Map<number, string>
  /** The sounds' bytes. */
  assets: PptAsset[]
  /** How many records were read beside those of the caller. */
  additionalRecordCount: number
}

const types = {
  CString: 0x0fba,
  Hyperlink: 0x0fd7,
  HyperlinkAtom: 0x0fd3,
  Sound: 0x07e6,
  SoundData: 0x07e7,
  MediaAtom: 0x1004,
  Video: 0x1005,
  Midi: 0x100d,
  Cd: 0x100e,
  WavEmbedded: 0x100f,
  WavLinked: 0x1010,
  WavEmbeddedAtom: 0x1013,
  OleAtom: 0x0fc3,
  OleEmbedded: 0x0fcc,
  OleLinked: 0x0fce,
  OleControl: 0x0fee,
  Comment: 0x2ee0,
  CommentAtom: 0x2ee1,
  ProgBinaryTag: 0x138a,
  BinaryTagData: 0x138b,
  AnimationInfo: 0x1014,
  AnimationInfoAtom: 0x0ff1,
}

/** Records of animations, and of texts and diagrams that are built up. */
const isAnimation = (type: number) =>
  type === types.AnimationInfo ||
  type === types.AnimationInfoAtom ||
  (type >= 0xf125 && type <= 0xf145) ||
  (type >= 0x2b02 && type <= 0x2b0d)

interface ExtrasContext {
  bytes: Uint8Array
  view: DataView
  limits: PptLimits
  diagnostics: Diagnostic[]
  /** Characters read so far. */
  textLength: number
  /** For the records inside tags. */
  recordContext: RecordContext
}

const report = ({ diagnostics }: ExtrasContext, code: string, message: string, { offset }: PptRecord) => {
  diagnostics.push({ code, severity: 'warning', message, offset })
}

const isLimit = (error: unknown) => error instanceof PptError && error.code.startsWith('LIMIT_')

// --- Parts of the records ---

const utf16Decoder = new TextDecoder('utf-16le')

const childOf = ({ children }: PptRecord, type: number, instance?: number) =>
  children.find(child => child.type === type && (instance === undefined || child.instance === instance))

/** A child that holds at least so many bytes. */
const atomOf = (record: PptRecord, type: number, size: number) => {
  const atom = childOf(record, type)
  return atom && atom.length >= size ? atom : undefined
}

/** One of the texts that a record holds; empty when it is missing. */
const textOf = (context: ExtrasContext, record: PptRecord, instance: number) => {
  const string = childOf(record, types.CString, instance)
  if (!string) return ''
  if (string.length % 2) report(context, 'EXTRA_STRING_LENGTH', 'UTF-16 metadata string has an odd byte length', string)
  const length = string.length >> 1
  context.textLength += length
  if (context.textLength > context.limits.maxTextLength) {
    throw new PptError('LIMIT_TEXT', 'Metadata text exceeds the configured limit', string.offset)
  }
  const start = string.dataOffset
  return trimTrailingNulls(utf16Decoder.decode(context.bytes.subarray(start, start + length * 2)))
}

/** The texts that a record has out of several, by the field that each belongs to. */
const textsOf = <Field extends string>(
  context: ExtrasContext,
  record: PptRecord,
  instances: Record<Field, number>,
): Partial<Record<Field, string>> => {
  const texts: Partial<Record<Field, string>> = {}
  for (const field of Object.keys(instances) as Field[]) {
    const text = textOf(context, record, instances[field])
    if (text) texts[field] = text
  }
  return texts
}

// --- Links ---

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

const readHyperlink = (record: PptRecord, context: ExtrasContext): PptHyperlink | undefined => {
  const atom = atomOf(record, types.HyperlinkAtom, 4)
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

// --- Sounds, films and embedded objects ---

const unknownMimeType = 'application/octet-stream'

/** By the first four bytes and those after the size. */
const soundSignatures = new Map([
  ['RIFFWAVE', 'audio/wav'],
  ['FORMAIFF', 'audio/aiff'],
  ['FORMAIFC', 'audio/aiff'],
])

const soundExtensions = new Map([
  ['.wav', 'audio/wav'],
  ['wave', 'audio/wav'],
  ['.aif', 'audio/aiff'],
  ['aiff', 'audio/aiff'],
])

const soundMimeType = (bytes: Uint8Array, extension = '') =>
  soundSignatures.get(decodeUnits(bytes.subarray(0, 4)) + decodeUnits(bytes.subarray(8, 12))) ??
  soundExtensions.get(extension.toLowerCase()) ??
  unknownMimeType

/** A sound and, where the file has them, its bytes. */
const readSound = (record: PptRecord, context: ExtrasContext, spareBytes: number) => {
  const { name = '', extension } = textsOf(context, record, { name: 0, extension: 1 })
  const idText = textOf(context, record, 2)
  const builtinText = textOf(context, record, 3)
  const id = /^\d+$/.test(idText) ? Number(idText) : 0
  if (!id || !Number.isSafeInteger(id)) {
    report(context, 'SOUND_ID', 'Embedded sound has an invalid identifier', record)
    return undefined
  }
  const data = childOf(record, types.SoundData)
  const sound: PptSound = {
    id,
    name,
    ...(extension && { extension }),
    ...(/^\d+$/.test(builtinText) && { builtinId: Number(builtinText) }),
    byteLength: data?.length ?? 0,
    sourceOffset: record.offset,
  }
  if (!data) {
    report(context, 'SOUND_DATA_MISSING', 'Embedded sound has no audio bytes', record)
    return { sound }
  }
  if (data.length > spareBytes) {
    throw new PptError('LIMIT_ASSETS', 'Embedded sound data exceeds the configured asset limit', data.offset)
  }
  const bytes = new Uint8Array(context.bytes.subarray(data.dataOffset, data.end))
  const mimeType = soundMimeType(bytes, extension)
  sound.assetId = `sound-${id}-${record.offset}`
  const asset: PptAsset = {
    id: sound.assetId,
    mimeType,
    bytes,
    sourceOffset: data.offset,
    unsupported: mimeType === unknownMimeType,
  }
  return { sound, asset }
}

const readMedia = (record: PptRecord, context: ExtrasContext): PptMedia | undefined => {
  const atom = atomOf(record, types.MediaAtom, 8)
  if (!atom) {
    report(context, 'MEDIA_ATOM', 'External media identifier or flags are missing', record)
    return undefined
  }
  const { view } = context
  const flags = view.getUint16(atom.dataOffset + 4, true)
  const wave = atomOf(record, types.WavEmbeddedAtom, 8)
  const soundId = wave && view.getUint32(wave.dataOffset, true)
  if (!soundId) {
    const message = 'External media is retained as metadata; its file path is not fetched by the preview'
    report(context, 'MEDIA_EXTERNAL_SOURCE', message, record)
  }
  return {
    id: view.getUint32(atom.dataOffset, true),
    kind: record.type === types.Video ? 'video' : 'audio',
    sourceRecordType: record.type,
    ...textsOf(context, record, { path: 0 }),
    ...(wave && { soundId, durationMs: Math.max(0, view.getInt32(wave.dataOffset + 4, true)) }),
    loop: (flags & 1) > 0,
    rewind: (flags & 2) > 0,
    narration: (flags & 4) > 0,
    sourceOffset: record.offset,
  }
}

const readOleObject = (record: PptRecord, context: ExtrasContext): PptOleObject | undefined => {
  const atom = atomOf(record, types.OleAtom, 24)
  if (!atom) {
    report(context, 'OLE_ATOM', 'OLE object metadata is missing or truncated', record)
    return undefined
  }
  const message =
    'OLE application metadata is retained; only a saved picture preview can be displayed, and no embedded application is executed'
  report(context, 'OLE_METADATA_ONLY', message, record)
  const [drawAspect, type, id, subType, storagePersistId] = [0, 4, 8, 12, 16].map(at =>
    context.view.getUint32(atom.dataOffset + at, true),
  )
  const texts = textsOf(context, record, { menuName: 1, progId: 2, clipboardName: 3 })
  return { id, type, subType, drawAspect, storagePersistId, ...texts, sourceOffset: record.offset }
}

// --- Comments ---

/** The ranges in which the parts of a stored time lie: year, month, day of the week (not read), day, and so on. */
const timeRanges = [
  [1, 0xffff],
  [1, 12],
  [0, 0xffff],
  [1, 31],
  [0, 23],
  [0, 59],
  [0, 59],
  [0, 999],
]

/** A SYSTEMTIME as "YYYY-MM-DDTHH:MM:SS.mmm"; undefined when a part of it is out of range. */
const readTime = (view: DataView, offset: number) => {
  const parts = timeRanges.map((_, index) => view.getUint16(offset + index * 2, true))
  if (parts.some((part, index) => part < timeRanges[index][0] || part > timeRanges[index][1])) return undefined
  const [year, month, , day, hour, minute, second, millisecond] = parts.map(part => String(part).padStart(2, '0'))
  const date = `${year.padStart(4, '0')}-${month}-${day}`
  return `${date}T${hour}:${minute}:${second}.${millisecond.padStart(3, '0')}`
}

const readComment = (record: PptRecord, context: ExtrasContext): PptComment | undefined => {
  const atom = atomOf(record, types.CommentAtom, 28)
  if (!atom) {
    report(context, 'COMMENT_ATOM', 'Presentation comment position or date is missing', record)
    return undefined
  }
  const { view } = context
  const createdAt = readTime(view, atom.dataOffset + 4)
  const [index, x, y] = [0, 20, 24].map(at => view.getInt32(atom.dataOffset + at, true))
  return {
    index,
    author: textOf(context, record, 0),
    text: textOf(context, record, 1),
    initials: textOf(context, record, 2),
    ...(createdAt && { createdAt }),
    position: { x: x / 6, y: y / 6 },
    sourceOffset: record.offset,
  }
}

// --- All of them ---

/** The records inside a tag of PowerPoint 2002 and later; undefined for other tags and for damaged ones. */
const readTag = (record: PptRecord, context: ExtrasContext, depth: number) => {
  const data = childOf(record, types.BinaryTagData)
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
    if (isLimit(error)) throw error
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
    const tagged = record.type === types.ProgBinaryTag ? readTag(record, context, depth + 1) : undefined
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
    ...[types.Video, types.Midi, types.Cd, types.WavEmbedded, types.WavLinked].map(type => [type, addMedia] as const),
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
