// Answers the page's one request: reads a presentation and sends it slide by slide.

import { pixelsPerEmu } from '../../codecs/drawing/shape-geometry'
import { type OfficePackage, openOfficePackage } from '../../codecs/packages/office-package'
import { dataUrlFromBytes } from '../../codecs/text/base64'
import { createPptxDiagnosticError, type PptxDiagnosticError, toDiagnosticError } from '../diagnostic-error'
import type { PptxReply, PptxRequest } from '../protocol'
import { createCssClasses } from './css-classes'
import { readSlideList, readSourcePart, type SourcePart } from './package-parts'
import { createPictureStore, largestMedia } from './picture-store'
import type { Deck } from './scene'
import { processSlide } from './slide'
import { childOf, numberOf, parseXml, toNumber } from './xml'

/**
 * `transfer` lists buffers to hand over instead of copying, so a sender has to be done with them
 * by the time it posts.
 */
type Post = (reply: PptxReply, transfer?: Transferable[]) => void

/**
 * Missing data and anything under 10 bytes count as an empty file; whatever goes wrong while
 * opening longer data is reported as an invalid zip, with the cause attached.
 */
const openPptxPackage = (data: ArrayBuffer | undefined): OfficePackage => {
  if (!(data?.byteLength !== undefined && data.byteLength >= 10)) {
    throw createPptxDiagnosticError('PPTX_FILE_EMPTY', 'read-zip', `byteLength=${data?.byteLength ?? 'unknown'}`)
  }
  try {
    return openOfficePackage(data, parseXml)
  } catch (error) {
    throw createPptxDiagnosticError('PPTX_INVALID_ZIP', 'read-zip', error)
  }
}

const requirePart = (archive: OfficePackage, path: string, ...[code, stage]: [PptxDiagnosticError['code'], string]) => {
  if (!archive.has(path)) throw createPptxDiagnosticError(code, stage, path)
}

/**
 * Takes whole decimal numbers with an optional sign, so "0" and "-3" stand. Missing or other text
 * gives 1, and so does a number beyond 32 bits: 2147483648 | 0 is -2147483648, which no longer
 * equals it.
 */
const firstSlideNumber = (text: string | undefined) => {
  const number = /^[+-]?\d+$/.test(text ?? '') ? Number(text) : 1
  return number === (number | 0) ? number : 1
}

/** The largest side that the format allows. */
const largestSide = 51_206_400

/**
 * A side that is missing, zero, negative or too large gives way to the usual one, each side by
 * itself.
 */
const slideSide = (emu: number | undefined, usual: number) => (emu && emu > 0 && emu <= largestSide ? emu : usual)

const createDeck = (archive: OfficePackage, options: PptxRequest['options']): Deck => {
  const presentation = archive.xml('ppt/presentation.xml')
  const size = childOf(presentation, 'p:sldSz')
  // The extra is in pixels: it joins after the side is converted from EMU and before the sum is
  // cut to a whole number.
  const extra = (side: 'width' | 'height') => toNumber(String(options.incSlide?.[side])) ?? 0
  const shared = new Map<string, SourcePart>()
  let lastId = 0
  return {
    archive,
    size: {
      width: Math.trunc(slideSide(numberOf(size, 'cx'), 9_144_000) * pixelsPerEmu + extra('width')),
      height: Math.trunc(slideSide(numberOf(size, 'cy'), 6_858_000) * pixelsPerEmu + extra('height')),
    },
    firstSlideNumber: firstSlideNumber(presentation?.attributes.firstSlideNum),
    defaultTextStyle: childOf(presentation, 'p:defaultTextStyle'),
    tableStyles: archive.xml('ppt/tableStyles.xml'),
    playsMedia: [true, 1, '1'].includes(options.mediaProcess as boolean),
    background:
      options.themeProcess === true ? 'full' : options.themeProcess === 'colorsAndImageOnly' ? 'plain' : 'none',
    classes: createCssClasses(),
    pictures: createPictureStore(archive, { separate: options.separatePictures === true }),
    charts: { MsgQueue: [], isDone: false },
    chartModels: new Map(),
    media: [],
    // Counts from 1 across all slides, because markup ids such as those of SVG paints are built
    // from it and must not repeat between slides.
    nextId: () => ++lastId,
    // The part is read at the first request for its path; later slides get the same object, so a
    // change to it would show in all of them.
    sharedPart(path) {
      let part = shared.get(path)
      if (!part) shared.set(path, (part = readSourcePart(archive, path)))
      return part
    },
  }
}

/**
 * A package without a thumbnail is no error. The page gets the bare base64, cut from behind the
 * comma of the data URL.
 */
const sendThumbnail = (archive: OfficePackage, post: Post) => {
  const picture = archive.bytes('docProps/thumbnail.jpeg', largestMedia)
  if (!picture) return
  const [, base64] = dataUrlFromBytes(picture).split(',')
  post({ type: 'pptx-thumb', data: base64, slide_num: -1 })
}

/** Letters of markup that a page takes in without standing still; real slides have a hundredth of it. */
const largestSlide = 8_000_000

/**
 * "ppt/slides/slide12.xml" becomes "slide12"; only the last extension goes.
 */
const fileNameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1).replace(/\.[^.]*$/, '')

/**
 * Has to cover every entity that the renderers write: a name without an entry would come out as
 * the word "undefined".
 */
const characters: Readonly<Record<string, string>> = { amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'" }

/** The text between the tags of markup that we wrote ourselves, whose attributes hold no ">". */
const textOfMarkup = (html: string) =>
  html
    .replace(/<\/div>/g, '\n')
    .replace(/<[^>]*>/g, '')
    .replace(/&(#?\w+);/g, (_, name) => characters[name])
    .replace(/\s*\n\s*/g, '\n')
    .trim()

/** Sends what a slide needs and then the slide, or why there is none. Answers whether there is one. */
const sendSlide = (deck: Deck, path: string, index: number, post: Post) => {
  const place = { slide_num: index + 1, file_name: fileNameOf(path) }
  post({ type: 'INFO', data: `Processing slide${index + 1}` })
  // Emptied in place, which also drops what a failed slide had gathered before it broke off.
  deck.media.length = 0
  let html: string
  try {
    html = processSlide(deck, path, index)
    // Thrown inside the `try`, so an oversized slide is reported like one that fails to render.
    if (html.length > largestSlide) throw new Error('The slide holds more than can be shown')
  } catch (error) {
    post({
      type: 'slide-error',
      data: createPptxDiagnosticError('PPTX_SLIDE_RENDER_FAILED', 'render-slide', error),
      ...place,
    })
    return false
  }
  // Media, pictures and CSS rules leave before the markup that refers to them.
  for (const data of deck.media) post({ type: 'media', data }, [data.buffer])
  for (const data of deck.pictures.takeNewPictures()) post({ type: 'picture', data }, [data.buffer])
  const rules = deck.classes.takeNewRules()
  if (rules) post({ type: 'globalCSS', data: rules })
  post({ type: 'slide', data: html, text: textOfMarkup(html), ...place })
  return true
}

/**
 * Checks the package, announces the slide size, then sends the slides in order. Whatever it throws
 * ends the run and reaches the page through `answerRequest`.
 */
const sendPresentation = ({ data, options }: PptxRequest, post: Post) => {
  const archive = openPptxPackage(data)
  // Started once the package is open, so the reported time leaves out opening it.
  const start = performance.now()
  requirePart(archive, '[Content_Types].xml', 'PPTX_MISSING_CONTENT_TYPES', 'read-content-types')
  requirePart(archive, 'ppt/presentation.xml', 'PPTX_MISSING_PRESENTATION', 'read-presentation')
  sendThumbnail(archive, post)
  const slides = readSlideList(archive)
  if (!slides.length) throw createPptxDiagnosticError('PPTX_NO_SLIDES', 'read-slide-list', 'slides.length=0')
  const deck = createDeck(archive, options)
  post({ type: 'slideSize', data: deck.size, slide_num: 0 })
  // A deck that lacks a part is refused before its reader sees anything of it.
  for (const path of slides) requirePart(archive, path, 'PPTX_MISSING_SLIDE', 'read-slide')
  let rendered = 0
  slides.forEach((path, index) => {
    // A failed slide has already been reported and doesn't stop the rest; progress moves on for it
    // too.
    if (sendSlide(deck, path, index, post)) rendered++
    const data = ((index + 1) * 100) / slides.length
    // Numbers continue after those of the slides: with 4 slides, the second step reports 50 under
    // number 6.
    post({ type: 'progress-update', data, slide_num: slides.length + index + 1 })
  })
  // Some failed slides are tolerated, but a deck in which none succeeded ends in an error instead
  // of a finishing message.
  if (!rendered) {
    throw createPptxDiagnosticError('PPTX_NO_RENDERABLE_SLIDES', 'render-slide', `failedSlides=${slides.length}`)
  }
  // The chart queue belongs to the whole deck, so it goes out once, after the last slide.
  post({ type: 'ExecutionTime', data: performance.now() - start, charts: deck.charts })
}

/** Answers a request, whatever it holds, with slides or with an error; other messages get no answer. */
export const answerRequest = (request: PptxRequest | undefined, post: Post) => {
  if (request?.type !== 'processPPTX') return
  try {
    sendPresentation(request, post)
  } catch (error) {
    console.error('AN ERROR HAPPENED DURING processPPTX', error)
    post({ type: 'ERROR', data: toDiagnosticError(error) })
  }
}
