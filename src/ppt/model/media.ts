// The sounds, films and embedded objects that a presentation lists.

import { decodeUnits } from '../../codecs/binary/binary'
import { PptError } from '../../codecs/binary/errors'
import type { PptRecord } from '../../codecs/office-art/records'
import { atomOf, childOf, type ExtrasContext, report, textOf, textsOf } from './extras-reader'
import type { PptAsset, PptMedia, PptOleObject, PptSound } from './types'

/** A list entry for a film; all others are for sounds. */
export const Film = 0x1005
const SoundData = 0x07e7
const MediaAtom = 0x1004
const WavEmbeddedAtom = 0x1013
const OleAtom = 0x0fc3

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

/**
 * The content decides before the extension does: bytes 0 to 3 and 8 to 11 are joined, so a RIFF
 * file with WAVE after its size is found as "RIFFWAVE". Data too short for that falls through to
 * the extension, where ".WAV" counts as ".wav".
 */
const soundMimeType = (bytes: Uint8Array, extension = '') =>
  soundSignatures.get(decodeUnits(bytes.subarray(0, 4)) + decodeUnits(bytes.subarray(8, 12))) ??
  soundExtensions.get(extension.toLowerCase()) ??
  unknownMimeType

/** A sound and, where the file has them, its bytes. */
export const readSound = (record: PptRecord, context: ExtrasContext, spareBytes: number) => {
  const { name = '', extension } = textsOf(context, record, { name: 0, extension: 1 })
  const idText = textOf(context, record, 2)
  const builtinText = textOf(context, record, 3)
  // Anything but plain digits becomes 0, so "12a", an empty text and a real 0 are all refused by
  // the next check, as are numbers too large to be exact.
  const id = /^\d+$/.test(idText) ? Number(idText) : 0
  if (!id || !Number.isSafeInteger(id)) {
    report(context, 'SOUND_ID', 'Embedded sound has an invalid identifier', record)
    return undefined
  }
  const data = childOf(record, SoundData)
  const sound: PptSound = {
    id,
    name,
    ...(extension && { extension }),
    ...(/^\d+$/.test(builtinText) && { builtinId: Number(builtinText) }),
    byteLength: data?.length ?? 0,
    sourceOffset: record.offset,
  }
  // A sound without bytes stays in the list, with a length of 0 and no assetId.
  if (!data) {
    report(context, 'SOUND_DATA_MISSING', 'Embedded sound has no audio bytes', record)
    return { sound }
  }
  // Checked before the copy below, so that an oversized sound takes no memory. Unlike the other
  // problems here it throws.
  if (data.length > spareBytes) {
    throw new PptError('LIMIT_ASSETS', 'Embedded sound data exceeds the configured asset limit', data.offset)
  }
  // A copy, so that the asset does not hold on to the buffer of the whole file.
  const bytes = new Uint8Array(context.bytes.subarray(data.dataOffset, data.end))
  const mimeType = soundMimeType(bytes, extension)
  // The offset keeps the asset ids of two sounds apart when both carry the same number.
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

export const readMedia = (record: PptRecord, context: ExtrasContext): PptMedia | undefined => {
  const atom = atomOf(record, MediaAtom, 8)
  if (!atom) {
    report(context, 'MEDIA_ATOM', 'External media identifier or flags are missing', record)
    return undefined
  }
  const { view } = context
  const flags = view.getUint16(atom.dataOffset + 4, true)
  const wave = atomOf(record, WavEmbeddedAtom, 8)
  const soundId = wave && view.getUint32(wave.dataOffset, true)
  // Both a missing atom and a sound number of 0 count as external. The entry is returned all the
  // same, only without a sound to play.
  if (!soundId) {
    const message = 'External media is retained as metadata; its file path is not fetched by the preview'
    report(context, 'MEDIA_EXTERNAL_SOURCE', message, record)
  }
  // A negative duration becomes 0. The flags are single bits: 5, for example, means loop and
  // narration without rewind.
  return {
    id: view.getUint32(atom.dataOffset, true),
    kind: record.type === Film ? 'video' : 'audio',
    sourceRecordType: record.type,
    ...textsOf(context, record, { path: 0 }),
    ...(wave && { soundId, durationMs: Math.max(0, view.getInt32(wave.dataOffset + 4, true)) }),
    loop: (flags & 1) > 0,
    rewind: (flags & 2) > 0,
    narration: (flags & 4) > 0,
    sourceOffset: record.offset,
  }
}

/**
 * Returns metadata alone; the object's data is reached through storagePersistId.
 */
export const readOleObject = (record: PptRecord, context: ExtrasContext): PptOleObject | undefined => {
  const atom = atomOf(record, OleAtom, 24)
  if (!atom) {
    report(context, 'OLE_ATOM', 'OLE object metadata is missing or truncated', record)
    return undefined
  }
  const message =
    'OLE application metadata is retained; only a saved picture preview can be displayed, and no embedded application is executed'
  // Told for every object that is read, even an intact one.
  report(context, 'OLE_METADATA_ONLY', message, record)
  // The names follow the order of the fields in the atom, four bytes each, so the id comes third,
  // at 8.
  const [drawAspect, type, id, subType, storagePersistId] = [0, 4, 8, 12, 16].map(at =>
    context.view.getUint32(atom.dataOffset + at, true),
  )
  const texts = textsOf(context, record, { menuName: 1, progId: 2, clipboardName: 3 })
  return { id, type, subType, drawAspect, storagePersistId, ...texts, sourceOffset: record.offset }
}
