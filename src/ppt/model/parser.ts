// Reads PowerPoint 97–2003 files (MS-PPT in MS-CFB) into plain data.

import { type BinaryInput, toUint8Array } from '../../codecs/binary/binary'
import { type Diagnostic, PptError } from '../../codecs/binary/errors'
import type { PptRecord, RecordContext } from '../../codecs/office-art/records'
import { CompoundFile } from '../../codecs/packages/compound-file'
import { createAssetStore } from './assets'
import { createExtrasCollector } from './collected-extras'
import { DEFAULT_LIMITS, RT } from './constants'
import { readDocumentProperties } from './document-properties'
import { decryptPptStreams } from './encryption'
import { parseDocumentExtras } from './extras'
import { parseHeaderFooter } from './headers-footers'
import { readOutlineNumbers } from './list-numbers'
import { defaultColors, readDocumentSettings } from './page-settings'
import { createPageReader } from './pages'
import { createPersistedRecords, readPersistDirectory, readSlideLists } from './persist-directory'
import { parsePictures } from './picture-store'
import type { PptTextContext } from './text-reader'
import { parseDefaultTextStyle, parseFonts, parseMasterTextStyles } from './text-styles'
import type { PptAsset, PptLimits, PptParseOptions, PptPresentation } from './types'

export const VERSION = '1.0.2'

/** The limits that hold with these options. Throws a PptError for one that isn't a whole number above 0. */
export const validateLimits = ({ limits }: PptParseOptions): PptLimits => {
  const merged = { ...DEFAULT_LIMITS, ...limits }
  for (const [key, value] of Object.entries(merged)) {
    if (!Number.isSafeInteger(value) || value <= 0) {
      throw new PptError('INVALID_LIMIT', `Invalid parse limit ${key}`)
    }
  }
  return merged
}

type Streams = Pick<CompoundFile, 'getStream'>

/** Files for PowerPoint 95 and 97 alike have their streams for 95 on top, and all of those for 97 in this storage. */
const dualStorage = 'PP97_DUALSTORAGE'

/** Streams that only PowerPoint 95 and its forerunners wrote. */
const olderStreams = ['PersistentStorage Directory', 'PP40']

const streamsOf = (file: CompoundFile): Streams => {
  if (file.getEntry(dualStorage)) return { getStream: name => file.getStream(`${dualStorage}/${name}`) }
  // A password turns newer presentations into such a file.
  if (file.getEntry('EncryptedPackage')) {
    throw new PptError('ENCRYPTED_PPT', 'This presentation is encrypted; supply its password')
  }
  if (olderStreams.some(name => file.getEntry(name))) {
    throw new PptError('NOT_PPT', 'Presentations that were saved by PowerPoint 95 or before cannot be opened')
  }
  return file
}

/** A stream that a presentation can do without, also where it is damaged. */
const readOptionalStream = (file: Streams, name: string, diagnostics: Diagnostic[]) => {
  try {
    return file.getStream(name)
  } catch (error) {
    if (!(error instanceof PptError)) throw error
    const { code, message } = error
    diagnostics.push({ code, severity: 'warning', message, details: { stream: name } })
    return undefined
  }
}

const openStreams = (file: Streams, password: string | undefined, limits: PptLimits, diagnostics: Diagnostic[]) => {
  const decrypted = decryptPptStreams(file, password, limits, diagnostics)
  const document = decrypted?.document ?? file.getStream('PowerPoint Document')
  const currentUser = decrypted?.currentUser ?? file.getStream('Current User')
  if (!document || !currentUser) {
    throw new PptError('NOT_PPT', 'Required PowerPoint Document or Current User stream is missing')
  }
  const pictures = decrypted?.pictures ?? readOptionalStream(file, 'Pictures', diagnostics) ?? new Uint8Array()
  return { document, currentUser, pictures }
}

/** Adds the styles that all texts of the document begin with; `records` are its children. */
const readTextContext = (records: readonly PptRecord[], context: PptTextContext): PptTextContext => {
  const environment = records.find(({ type }) => type === RT.Environment)?.children ?? []
  const withDefault = { ...context, defaultStyle: parseDefaultTextStyle(environment, context) }
  return { ...withDefault, masterStyles: parseMasterTextStyles(environment, withDefault) }
}

/** Lets every asset own its bytes, so that they can be moved to another thread. */
const ownBytes = (asset: PptAsset) => {
  const { bytes } = asset
  if (bytes.length !== bytes.buffer.byteLength) asset.bytes = bytes.slice()
}

/**
 * Reads a presentation. Throws a PptError when it is none, is locked, or is damaged beyond what can be left out; other
 * damage is told in `diagnostics`. The input must not change meanwhile.
 */
export const parsePpt = (input: BinaryInput, options: PptParseOptions = {}): PptPresentation => {
  const started = performance.now()
  const inputBytes = toUint8Array(input)
  const limits = validateLimits(options)
  const diagnostics: Diagnostic[] = []
  if (inputBytes[0] === 0x50 && inputBytes[1] === 0x4b) {
    throw new PptError(
      'UNSUPPORTED_PPTX',
      'This parser handles binary .ppt files. Use a separate OOXML parser for .pptx.',
    )
  }
  const file = streamsOf(new CompoundFile(inputBytes, limits, diagnostics, options.strict))
  const { document: bytes, currentUser, pictures } = openStreams(file, options.password, limits, diagnostics)

  const records: RecordContext = { bytes, limits, diagnostics, count: 0, strict: options.strict }
  const { objects, latest, documentId } = readPersistDirectory(bytes, currentUser, records)
  const persisted = createPersistedRecords(objects, records)
  const document = persisted.read(documentId)
  const { children } = document
  const settings = readDocumentSettings(document, bytes, diagnostics)
  const headersFooters = {
    slides: parseHeaderFooter(children, { bytes, limits, diagnostics }, 3),
    notes: parseHeaderFooter(children, { bytes, limits, diagnostics }, 4),
  }
  const lists = readSlideLists(document, bytes, limits.maxSlides)

  const drawingGroup = children.find(({ type }) => type === RT.PPDrawingGroup)
  const store = parsePictures(drawingGroup, bytes, pictures, diagnostics, limits)
  const assets = createAssetStore(limits.maxAssetBytes)
  assets.add(store.assets)
  const collector = createExtrasCollector({ limits, records, assets, slides: lists.slides, persisted })
  collector.add(parseDocumentExtras(children, bytes, collector.remainingLimits(), diagnostics))

  const textContext = readTextContext(children, {
    bytes,
    fonts: parseFonts(children, bytes),
    colors: defaultColors,
    diagnostics,
    limits,
    hyperlinkTargets: collector.hyperlinkTargets,
  })
  const shapeCount = { value: 0 }
  const pages = createPageReader({
    settings,
    persisted,
    outlineNumbers: readOutlineNumbers(children, records),
    collector,
    textContext,
    drawingContext: {
      limits,
      records,
      assets,
      pictureIds: store.pictureIds,
      inlineProblems: new Map(),
      shapeCount,
      work: { value: 0 },
    },
    headersFooters,
  })
  // Each kind of page needs those before it.
  const masters = pages.readMasters(lists.masters)
  if (settings.notesMasterId) pages.readNotesMaster(settings.notesMasterId)
  lists.notes.forEach(pages.readNotes)
  const slides = lists.slides.map(pages.readSlide)
  if (!slides.length) {
    // The second half of a record's head is its type.
    const isSlide = (offset: number) => bytes[offset + 2]! + 256 * bytes[offset + 3]! === RT.Slide
    if (latest.some(isSlide)) throw new PptError('SLIDE_LIST', 'The list of slides is damaged')
    const message = 'The current document slide list is empty.'
    diagnostics.push({ code: 'EMPTY_PRESENTATION', severity: 'info', message })
  }
  assets.list.forEach(ownBytes)

  const { size, firstSlideNumber, omitTitlePlace } = settings
  return {
    format: 'ppt',
    version: VERSION,
    size,
    slides,
    masters,
    fonts: [...textContext.fonts],
    assets: [...assets.list],
    extras: collector.extras,
    diagnostics,
    metadata: {
      ...readDocumentProperties(readOptionalStream(file, '\u0005SummaryInformation', diagnostics)),
      firstSlideNumber,
      omitTitlePlace,
      slideCount: slides.length,
      source: 'Microsoft PowerPoint 97–2003 binary format ([MS-PPT])',
    },
    stats: {
      inputBytes: inputBytes.length,
      streamBytes: bytes.length + pictures.length,
      recordCount: records.count,
      shapeCount: shapeCount.value,
      parseTimeMs: performance.now() - started,
      assetBytes: limits.maxAssetBytes - assets.remaining(),
    },
  }
}
