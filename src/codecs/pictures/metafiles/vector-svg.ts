// The SVG text of a metafile conversion: numbers, elements, definitions, clips and the finished document.

import { PptError } from '../../binary/errors'
import { dataUrlFromBytes } from '../../text/base64'
import { joinUtf8, type Utf8Part } from '../../text/utf8-writer'
import {
  FRAME_BYTES,
  type MetafileContext,
  mapPoint,
  NO_CLIPS,
  type Point,
  type Rectangle,
  rectHeight,
  rectWidth,
} from './vector-context'

export interface ConvertedMetafile {
  mime: 'image/svg+xml'
  bytes: Uint8Array
  /** `bytes` as a data URL, made when it is read. */
  readonly dataUrl: string
  width: number
  height: number
  sourceMime: string
  recordCount: number
  /** Nothing is drawn. */
  isBlank: boolean
  /** Runs of text that name glyphs of a font that isn't there, and so show nothing. */
  unresolvedGlyphRuns: number
  /** Types of the records that were skipped or only approximated, in ascending order. */
  unsupportedRecordTypes: number[]
}

const finite = (value: number) => {
  if (!Number.isFinite(value)) {
    throw new PptError('METAFILE_COORDINATE', 'Metafile contains a non-finite transformed coordinate')
  }
  return value
}

/** A coordinate or length, rounded to two decimals. */
export const numberCss = (value: number) => String(Math.round(finite(value) * 100) / 100)

/** An entry of a matrix that scales, where two decimals would not do. */
export const preciseNumber = (value: number) =>
  Number.isSafeInteger(value) ? String(value) : String(Number(finite(value).toPrecision(12)))

const pointAttr = ({ x, y }: Point) => `${numberCss(x)},${numberCss(y)}`

/** A logical point as it is written into the SVG. */
export const mappedPoint = (context: MetafileContext, point: Point) => pointAttr(mapPoint(context, point))

export const rectanglePath = (context: MetafileContext, { left, top, right, bottom }: Rectangle) => {
  const corners = [
    { x: left, y: top },
    { x: right, y: top },
    { x: right, y: bottom },
    { x: left, y: bottom },
  ]
  return `M${corners.map(corner => mappedPoint(context, corner)).join('L')}Z`
}

/** A colour whose lowest byte is red, then green, then blue. */
export const colorRefToCss = (value: number) => {
  const rgb = ((value & 0xff) << 16) | (value & 0xff00) | ((value >> 16) & 0xff)
  return `#${rgb.toString(16).padStart(6, '0')}`
}

/** How many bytes the SVG may still grow by. */
export const remainingOutput = ({ limits, nodes, defs, openClips }: MetafileContext) =>
  limits.maxOutputBytes - nodes.length - defs.length - closeGroups(openClips).length

/** Throws the message unless so many bytes are left of the output budget. */
export const requireOutput = (context: MetafileContext, bytes: number, message: string) => {
  if (bytes > remainingOutput(context)) throw new PptError('LIMIT_ASSETS', message)
}

const closeGroups = (groups: readonly string[]) => '</g>'.repeat(groups.length)

const MASK = '<g mask='
/** A mask takes a layer of its own, which costs a web view hundreds of times what a clipping path does. */
const MASK_COST = 500
const MAX_CLIP_COST = 25_000

/**
 * Adds an element to the drawing, inside the clips that are in force. Elements in a row share the groups of their clips:
 * a web view that has to clip thousands of elements one by one stands still.
 */
export const addNode = (context: MetafileContext, ...element: Utf8Part[]) => {
  const { nodes, openClips, state } = context
  const { clips } = state
  let shared = 0
  while (shared < openClips.length && openClips[shared] === clips[shared]) shared++
  const opened = clips.slice(shared)
  const cost = opened.reduce((sum, group) => sum + (group.startsWith(MASK) ? MASK_COST : 1), context.clipCost)
  if (cost > MAX_CLIP_COST) throw new PptError('METAFILE_CLIP_LIMIT', 'Metafile changes its clipping too often')

  const start = closeGroups(openClips.slice(shared)) + (nodes.length ? '\n' : '') + opened.join('')
  const room = remainingOutput(context) + closeGroups(openClips).length - closeGroups(clips).length
  if (!nodes.append([start, ...element], room)) {
    throw new PptError('LIMIT_ASSETS', 'Converted metafile exceeds the remaining asset byte budget')
  }
  context.openClips = clips
  context.clipCost = cost
}

export const addDefinition = (context: MetafileContext, definition: string) => {
  if (!context.defs.append([definition, '\n'], remainingOutput(context))) {
    throw new PptError('LIMIT_ASSETS', 'Metafile definitions exceed the SVG output budget')
  }
}

export const fillRule = ({ state }: MetafileContext) => (state.polygonFillMode === 2 ? 'nonzero' : 'evenodd')

const boxAttributes = ({ viewBox }: MetafileContext) =>
  `x="${numberCss(viewBox.left)}" y="${numberCss(viewBox.top)}"` +
  ` width="${numberCss(rectWidth(viewBox))}" height="${numberCss(rectHeight(viewBox))}"`

export const CLIP_INTERSECT = 1
export const CLIP_EXCLUDE = 4
const CLIP_COPY = 5
const MAX_CLIPS = 256

/**
 * Clips what follows by a path in output units, under the region modes intersect, exclude and copy (which first drops
 * the clips before it). Gives false, and changes nothing, for any other mode.
 */
export const clipPath = (context: MetafileContext, pathData: string, mode: number) => {
  if (mode !== CLIP_INTERSECT && mode !== CLIP_EXCLUDE && mode !== CLIP_COPY) return false
  const { state } = context
  if (mode === CLIP_COPY) state.clips = NO_CLIPS
  if (state.clips.length >= Math.min(MAX_CLIPS, context.limits.maxStateDepth)) {
    throw new PptError('METAFILE_CLIP_LIMIT', 'Metafile clipping stack exceeds its limit')
  }
  const id = `mf-clip-${++context.defSequence}`
  const path = `<path d="${pathData}"`
  if (mode === CLIP_EXCLUDE) {
    const box = boxAttributes(context)
    addDefinition(
      context,
      `<mask id="${id}" maskUnits="userSpaceOnUse" ${box} style="mask-type:luminance"><rect ${box} fill="white"/>` +
        `${path} fill="black" fill-rule="${fillRule(context)}"/></mask>`,
    )
  } else {
    addDefinition(
      context,
      `<clipPath id="${id}" clipPathUnits="userSpaceOnUse">${path} clip-rule="${fillRule(context)}"/></clipPath>`,
    )
  }
  state.clips = [...state.clips, `${mode === CLIP_EXCLUDE ? MASK : '<g clip-path='}"url(#${id})">`]
  return true
}

/** The finished drawing; `isBlank` tells when there is nothing in it. */
export const finalizeSvg = (
  context: MetafileContext,
  sourceMime: string,
  preserveAspectRatio: 'none' | 'xMinYMin meet',
): ConvertedMetafile => {
  const { viewBox, nodes, openClips, defs } = context
  const width = Math.max(1, Math.round(rectWidth(viewBox)))
  const height = Math.max(1, Math.round(rectHeight(viewBox)))
  const box = [viewBox.left, viewBox.top, rectWidth(viewBox), rectHeight(viewBox)].map(numberCss).join(' ')
  const head =
    '<?xml version="1.0" encoding="UTF-8"?>\n' +
    '<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"' +
    ` width="${width}" height="${height}" viewBox="${box}" preserveAspectRatio="${preserveAspectRatio}">\n`
  const frame = [defs.length ? `${head}<defs>` : head, defs.length ? '</defs>\n' : '', '\n</svg>']
  const reserved = context.tolerant ? FRAME_BYTES : 0
  requireOutput(context, frame.join('').length - reserved, 'Converted SVG exceeds the remaining asset byte budget')

  const bytes = joinUtf8(frame[0], defs, frame[1], nodes, closeGroups(openClips), frame[2])
  return {
    mime: 'image/svg+xml',
    bytes,
    get dataUrl() {
      return dataUrlFromBytes(bytes, 'image/svg+xml')
    },
    width,
    height,
    sourceMime,
    recordCount: context.recordCount,
    isBlank: !nodes.length,
    unresolvedGlyphRuns: context.unresolvedGlyphRuns,
    unsupportedRecordTypes: [...context.unsupportedRecordTypes].sort((a, b) => a - b),
  }
}
