// Slides, masters and notes pages: one reader makes them all. A page is read after the master that it follows.

import { type Diagnostic, isLimitError, PptError } from '../../codecs/binary/errors'
import type { OfficeArtProperties } from '../../codecs/office-art/properties'
import type { PptRecord } from '../../codecs/office-art/records'
import { colorRefToCss } from '../../codecs/pictures/metafiles/vector-svg'
import { parseLegacyAnimations } from './animation'
import type { createExtrasCollector } from './collected-extras'
import { RT } from './constants'
import { BACKGROUND, parseDrawing } from './drawing'
import type { MasterShapes, SharedDrawingContext } from './drawing-context'
import { parseSlideExtras } from './extras'
import { parseHeaderFooter, resolveHeaderFooter } from './headers-footers'
import { bindShapeInteractions } from './interactions'
import { numberOutline, type OutlineNumbers } from './list-numbers'
import {
  type DocumentSettings,
  defaultColors,
  readColorScheme,
  readPageSettings,
  readTransition,
} from './page-settings'
import type { PersistedRecords, SlideReference } from './persist-directory'
import { flatten, indexMasterShapes } from './shape-text'
import { parseTextFrames } from './text-frames'
import type { PptMasterTextStyles, PptTextContext } from './text-reader'
import { parseMasterTextStyles } from './text-styles'
import type { PptFill, PptHeadersFooters, PptShape, PptSlide, PptTextFrame } from './types'

/** What all pages of a presentation share. */
interface PageSources {
  /** What the document says of the numbered lists in the texts of all slides. */
  outlineNumbers: OutlineNumbers
  settings: DocumentSettings
  persisted: PersistedRecords
  collector: ReturnType<typeof createExtrasCollector>
  /** What a page's texts inherit from the document. */
  textContext: PptTextContext
  drawingContext: SharedDrawingContext
  /** The document's settings for slides and for notes. */
  headersFooters: { slides?: PptHeadersFooters; notes?: PptHeadersFooters }
}

/** A page that others follow. */
interface Master {
  page: PptSlide
  shapes: MasterShapes
  textStyles: PptMasterTextStyles
}

const pageTypes: readonly number[] = [RT.Slide, RT.MainMaster, RT.Notes]

/** Records of animation that is stored as a tree of steps. */
const isTimeNode = (type: number) => type >= 0xf125 && type <= 0xf145

/** Pages lie side by side in the document. Where they overlap, a small file can ask for work without end. */
const maxReadings = 4

const maxNameLength = 200

const nameOf = (texts: readonly PptTextFrame[]) =>
  texts.find(({ sourceText }) => /\S/.test(sourceText))?.sourceText.slice(0, maxNameLength)

const isBackground = ({ source }: PptShape) => (source.properties.fspFlags & BACKGROUND) !== 0

/** What a page without its master's background has: that of its drawing, or else of its colour scheme. */
const ownBackground = (shapes: readonly PptShape[], colors: readonly number[]): PptFill =>
  shapes.filter(isBackground).pop()?.fill ?? { kind: 'solid', color: colorRefToCss(colors[0]), opacity: 1 }

export const createPageReader = (sources: PageSources) => {
  const { settings, persisted, collector, textContext, drawingContext, headersFooters } = sources
  const { limits, records } = drawingContext
  const { bytes, diagnostics } = records
  const defaultStyles: PptMasterTextStyles = textContext.masterStyles ?? new Map()

  const listed = new Map<number, { reference: SlideReference; index: number }>()
  const masters = new Map<number, Master>()
  const resolving = new Set<number>()
  let notesMaster: Master | undefined
  let notesStyles = defaultStyles
  const notesTexts = new Map<number, PptTextFrame[]>()
  let pageBytes = 0

  /** The master with a slide id, read when it is first needed; undefined when the list of masters lacks it. */
  const resolveMaster = (id: number): Master | undefined => {
    const entry = listed.get(id)
    if (!id || !entry || masters.has(id)) return masters.get(id)
    if (resolving.has(id)) throw new PptError('MASTER_CYCLE', 'Cycle in slide master inheritance')
    if (resolving.size >= limits.maxDepth) {
      throw new PptError('LIMIT_DEPTH', 'Slide master inheritance exceeds the configured nesting limit')
    }
    resolving.add(id)
    const master = readMaster(entry.reference, entry.index)
    resolving.delete(id)
    masters.set(id, master)
    return master
  }

  const readMaster = (reference: SlideReference, index: number): Master => {
    const inheritable = new Map<PptShape, OfficeArtProperties>()
    const { page, textStyles } = readPage(reference, index, inheritable)
    return { page, textStyles, shapes: indexMasterShapes(page.shapes, inheritable) }
  }

  const readContainer = (persistId: number) => {
    const record = persisted.read(persistId)
    if (!pageTypes.includes(record.type)) {
      throw new PptError('SLIDE_OBJECT', 'Slide list references a non-slide object', record.offset)
    }
    pageBytes += record.length
    if (pageBytes > bytes.length * maxReadings) {
      throw new PptError('LIMIT_RECORDS', 'Pages share more of the document than the configured limit', record.offset)
    }
    return record
  }

  /** The effects that can be played, and the types of the page's animation records where that isn't all of them. */
  const readTimeline = (children: readonly PptRecord[], shapes: readonly PptShape[], types: number[], id: number) => {
    const firstDiagnostic = diagnostics.length
    const effects = parseLegacyAnimations(children, bytes, shapes, diagnostics, id, types.some(isTimeNode))
    const isWhole = diagnostics.slice(firstDiagnostic).every(({ severity }) => severity !== 'warning')
    return {
      ...(effects.length && { timeline: { effects } }),
      ...(types.length && !isWhole && { unsupportedRecordTypes: types }),
    }
  }

  /** With `inheritable` the page is a master, and notes there what others may take from its shapes. */
  const readPage = (
    { id, persistId, texts }: SlideReference,
    index: number,
    inheritable?: Map<PptShape, OfficeArtProperties>,
  ) => {
    const isMaster = inheritable !== undefined
    const firstDiagnostic = diagnostics.length
    const record = readContainer(persistId)
    const { children } = record
    const isNotes = record.type === RT.Notes
    const { masterId, notesId, layoutType, ...uses } = readPageSettings(record, bytes)
    const master = isNotes ? notesMaster : resolveMaster(masterId)
    const ownColors = uses.usesMasterColors && master ? undefined : readColorScheme(record, bytes)
    const colors = [...(ownColors ?? master?.page.colorScheme ?? defaultColors)]

    // Texts need the links, and what is bound to shapes needs the shapes.
    const found = parseSlideExtras(children, bytes, collector.remainingLimits(), diagnostics, id)
    collector.add(found)
    const { extras, hyperlinkTargets } = collector

    const inheritedStyles = isNotes ? notesStyles : (master?.textStyles ?? defaultStyles)
    const textStyles = isMaster
      ? parseMasterTextStyles(children, { ...textContext, colors, masterStyles: inheritedStyles })
      : inheritedStyles
    const context = { ...textContext, ...drawingContext, colors, masterStyles: textStyles }
    const slideTexts = numberOutline(parseTextFrames(texts, context), id, sources.outlineNumbers, bytes)
    const drawing = children.find(({ type }) => type === RT.PPDrawing)
    const shapes = drawing ? parseDrawing(drawing, { ...context, slideTexts, master: master?.shapes, inheritable }) : []
    bindShapeInteractions(children, bytes, shapes, extras, hyperlinkTargets, diagnostics, id)
    if (!drawing && slideTexts.length) {
      diagnostics.push({
        code: 'SLIDE_NO_DRAWING',
        severity: 'warning',
        message: 'Text exists but the slide has no drawing container; original positioning is unavailable.',
      })
    }

    const name = nameOf(slideTexts)
    const notes = notesTexts.get(notesId)
    const ownSettings = parseHeaderFooter(children, context)
    const documentSettings = isNotes ? headersFooters.notes : headersFooters.slides
    const pageSettings = resolveHeaderFooter(documentSettings, master?.page.headersFooters, ownSettings)

    const timeline = readTimeline(children, shapes, found.animationRecordTypes, id)
    for (const diagnostic of diagnostics.slice(firstDiagnostic)) diagnostic.slideId ??= id

    const page: PptSlide = {
      id,
      persistId,
      index,
      ...(name !== undefined && { name }),
      size: isNotes ? settings.notesSize : settings.size,
      ...(masterId && { masterId }),
      shapes: shapes.filter(shape => !isBackground(shape)),
      background: uses.usesMasterBackground && master ? master.page.background : ownBackground(shapes, colors),
      showMasterShapes: uses.usesMasterShapes,
      colorScheme: colors,
      ...(pageSettings && { headersFooters: pageSettings }),
      displayNumber: settings.firstSlideNumber + index,
      ...(layoutType !== undefined && { layoutType }),
      suppressHeaderFooter: !isMaster && !isNotes && layoutType === 0 && settings.omitTitlePlace,
      ...timeline,
      ...readTransition(record, bytes),
      ...(notesId && notes && { notes }),
    }
    return { page, textStyles }
  }

  /** What is wrong with notes never costs the slides, but for an exhausted budget. */
  const readOrWarn = (read: () => void) => {
    try {
      read()
    } catch (error) {
      if (!(error instanceof PptError) || isLimitError(error)) throw error
      const { code, message, offset } = error
      diagnostics.push({ code, severity: 'warning', message, ...(offset !== undefined && { offset }) })
    }
  }

  return {
    /** All masters, in the order of their list. */
    readMasters(references: readonly SlideReference[]) {
      for (const [index, reference] of references.entries()) listed.set(reference.id, { reference, index })
      for (const { id } of references) resolveMaster(id)
      notesStyles = masters.get(references[0]?.id)?.textStyles ?? defaultStyles
      return [...masters.values()].map(({ page }) => page).sort((a, b) => a.index - b.index)
    },
    /** The master of the notes comes before them, and they before the slides that they belong to. */
    readNotesMaster(persistId: number) {
      const warn = (code: string, message: string, more: Partial<Diagnostic>) =>
        diagnostics.push({ code, severity: 'warning', message, ...more })
      readOrWarn(() => {
        const record = persisted.find(persistId)
        if (!record) {
          warn('NOTES_MASTER_MISSING', 'The notes master persist ID is missing', { details: { persistId } })
        } else if (record.type !== RT.Notes) {
          const message = 'The notes master persist ID does not refer to a NotesContainer'
          warn('NOTES_MASTER_TYPE', message, { offset: record.offset })
        } else {
          notesMaster = readMaster({ persistId, id: 0, textCount: 0, texts: [] }, -1)
          notesStyles = notesMaster.textStyles
        }
      })
    },
    readNotes(reference: SlideReference, index: number) {
      readOrWarn(() => {
        const { page } = readPage(reference, index)
        const texts = [...flatten(page.shapes)].flatMap(({ text }) => text ?? [])
        notesTexts.set(page.id, texts)
      })
    },
    readSlide: (reference: SlideReference, index: number) => readPage(reference, index).page,
  }
}
