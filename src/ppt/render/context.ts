// What the drawing of one slide shares: its options, definitions, ids, warnings and colours.

import type { Diagnostic, PptAsset, PptPresentation, PptShape, PptSize, PptSlide, PptTextFrame } from '../model/types'
import type { TextMeasurer } from './measure'
import { color, schemeColor } from './safe'

export interface SlideRenderOptions {
  /** Further class names of the root element. */
  className?: string
  /** False leaves out the shapes of the slide's master. */
  includeMaster?: boolean
  /** What date fields show instead of now. */
  fieldDate?: Date
  /** The language of all dates, as a language tag. */
  fieldLocale?: string
  /** Gives pictures and media an address; without it they are part of the markup. */
  assetUrl?: (asset: PptAsset) => string | undefined
  /** False draws the picture of a film or sound without a player. */
  mediaControls?: boolean
  /** False leaves out the boxes that stand for what can't be shown. */
  showUnsupported?: boolean
  /** "measured" places each word; otherwise the web view breaks the lines. */
  textLayout?: string
  /** "svg" writes text without HTML, as an SVG needs it that is shown as a picture. */
  textOutput?: string
  textMeasurer?: TextMeasurer | undefined
}

export interface SlideRenderContext {
  slide: PptSlide
  options: SlideRenderOptions
  /** The moment that date fields show. */
  date: Date
  /** Markup of gradients, clip paths and the like, in the order in which they were made. */
  defs: string[]
  prefix: string
  seq: number
  assets: Map<string, PptAsset>
  /** Addresses by asset, also where there is none. */
  urls: Map<string, string | undefined>
  /** The element that first drew an asset's picture. */
  pictures: Map<string, { id: string; x: number; y: number; width: number; height: number }>
  warnings: Diagnostic[]
  animationTargets: Set<number>
  /** How much more the slide may hold, as `takeRoom` counts it. */
  room: number
}

/** The fullest slides that people make take a tenth of it. More would hold the page's thread for seconds. */
const mostOnSlide = 20_000

/** What gradients, shadows, WordArt and extrusions need to know. */
export interface EffectContext {
  /** New in the page, for the definition that the effect makes. */
  id: string
  defs: string[]
  resolveColor: (value: unknown, index?: number, fallback?: string) => string
  warnings?: Diagnostic[]
  slideId?: number
  textMeasurer?: TextMeasurer | undefined
  /** The slide's size. */
  bounds: PptSize
}

/** Tells what an effect couldn't do for a shape as it should. */
export const warnOfEffect = ({ warnings, slideId }: EffectContext, shapeId: number, code: string, message: string) => {
  warnings?.push({ code, severity: 'warning', message, ...(slideId !== undefined && { slideId }), shapeId })
}

/** Counts the renders of the page's life, so that no two slides share an id. */
let renderSequence = 0

export const createRenderContext = (
  presentation: PptPresentation,
  index: number,
  options: SlideRenderOptions,
): SlideRenderContext => {
  const slide = presentation.slides[index]
  return {
    slide,
    options,
    date: options.fieldDate ?? new Date(),
    defs: [],
    prefix: `ppt-${++renderSequence}-${index}`,
    seq: 0,
    assets: new Map(presentation.assets.map(asset => [asset.id, asset])),
    urls: new Map(),
    pictures: new Map(),
    warnings: [],
    animationTargets: new Set(slide.timeline?.effects.map(({ targetShapeId }) => targetShapeId)),
    room: mostOnSlide,
  }
}

const lengthOf = ({ paragraphs }: PptTextFrame) =>
  paragraphs.reduce((sum, { runs }) => runs.reduce((length, { text }) => length + text.length, sum), 0)

/** Whether a shape still has room on its slide. Text takes longer to draw than what is around it. */
export const takeRoom = (context: SlideRenderContext, { text }: PptShape) => {
  if (context.room < 0) return false
  context.room -= text ? 8 + lengthOf(text) / 50 : 1
  if (context.room < 0) warn(context, 'RENDER_LIMIT', 'The slide holds more than can be drawn')
  return context.room >= 0
}

export const nextId = (context: SlideRenderContext) => `${context.prefix}-${++context.seq}`

export const warn = (
  { warnings, slide }: SlideRenderContext,
  code: string,
  message: string,
  detail?: Pick<Diagnostic, 'shapeId' | 'details'>,
) => {
  warnings.push({ code, severity: 'warning', message, slideId: slide.id, ...detail })
}

/** A colour of the drawn slide's scheme where it is one, also for shapes that come from a master. */
export const sceneColor = ({ slide }: SlideRenderContext, value: unknown, index?: number, fallback?: string) =>
  schemeColor(slide.colorScheme, index) ?? color(value, fallback)

export const effectContext = (context: SlideRenderContext): EffectContext => ({
  id: nextId(context),
  defs: context.defs,
  resolveColor: (value, index, fallback) => sceneColor(context, value, index, fallback),
  warnings: context.warnings,
  slideId: context.slide.id,
  textMeasurer: context.options.textMeasurer,
  bounds: context.slide.size,
})
