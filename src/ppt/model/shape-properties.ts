// What the property tables of a shape say about its fill, line and picture (MS-ODRAW).

import { viewOf } from '../../codecs/binary/binary'
import { type Diagnostic, PptError } from '../../codecs/binary/errors'
import { emuPerPixel } from '../../codecs/drawing/values'
import {
  boolValue,
  mergeProperty,
  type OfficeArtProperties,
  officeArray,
  type PropertyValues,
  readProperties,
} from '../../codecs/office-art/properties'
import type { PptRecord } from '../../codecs/office-art/records'
import { clearPngColor } from '../../codecs/pictures/png-transparency'
import { backColor, channelsOf, colorOf, propertyColor } from './colors'
import type { DrawingContext } from './drawing-context'
import { parseInlinePicture } from './picture-store'
import { recolored } from './recoloring'
import type { PptArrow, PptFill, PptGradientStop, PptLine, PptPicture } from './types'

// --- Numbers ---

/** A number of 32 bits, half of them behind the point. */
export const fixed = (value: number) => (value | 0) / 65536

/**
 * Limits to the range from 0 to 1 unless told otherwise, as shares need.
 */
export const clamp = (value: number, min = 0, max = 1) => Math.min(Math.max(value, min), max)

/** A length of a property in pixels. */
export const pixels = (values: PropertyValues, id: number, fallback: number) =>
  ((values.get(id) ?? fallback) | 0) / emuPerPixel

/** A share between 0 and 1. */
export const share = (values: PropertyValues, id: number, fallback: number) => clamp(fixed(values.get(id) ?? fallback))

// --- Layers ---

/** Lays the values and blocks of a nearer table over earlier ones. */
export const layOver = (
  { values, complex }: OfficeArtProperties,
  nearer: Iterable<readonly [number, number]>,
  blocks: Iterable<readonly [number, Uint8Array]>,
) => {
  // Changes the earlier table in place. The old value is handed to mergeProperty along with the
  // new one, so that the merge can take both into account.
  for (const [id, value] of nearer) {
    values.set(id, mergeProperty(id, values.get(id), value))
    // An earlier block has to go when a nearer table sets the same property; readers such as
    // pictureOf prefer a block and would otherwise still find the old one.
    complex.delete(id)
  }
  // Blocks come after the values, because the loop above would delete a nearer block whose id is
  // also among the values.
  for (const [id, block] of blocks) complex.set(id, block)
}

/** What the tables of these types say together, later ones over earlier ones. */
export const readTables = (
  records: readonly PptRecord[],
  types: readonly number[],
  bytes: Uint8Array,
  diagnostics: Diagnostic[],
): OfficeArtProperties => {
  // The first matching table becomes the base and is then changed by layOver. What counts as later
  // is the order of the records, not that of `types`.
  let properties: OfficeArtProperties | undefined
  for (const record of records) {
    if (!types.includes(record.type)) continue
    const table = readProperties(record, bytes, diagnostics)
    if (properties) layOver(properties, table.values, table.complex)
    else properties = table
  }
  // Empty maps spare callers a test for shapes without tables.
  return properties ?? { values: new Map(), complex: new Map() }
}

// --- Pictures ---

/** Decodes a picture that a property holds, once for all shapes that inherit it, and gives its asset. */
const inlinePicture = (block: Uint8Array, context: DrawingContext, record: PptRecord, property: number) => {
  const { bytes, assets, diagnostics, inlineProblems } = context
  // The block must be a view of the same buffer as `bytes`; only then does the difference of the
  // two offsets give its place in them.
  const offset = block.byteOffset - bytes.byteOffset
  // Shapes that inherit the property hold the same block, so they arrive at the same id and share
  // one asset.
  const id = `inline-image-${offset}-${property}`
  if (assets.has(id)) return id
  // A picture that failed before isn't decoded again; its message is taken from here.
  let problem = inlineProblems.get(id)
  if (problem === undefined) {
    try {
      assets.add([parseInlinePicture(bytes, offset, block.length, id, diagnostics, assets.remaining())])
      return id
    } catch (error) {
      // Running out of room for assets must end the work. Other failures cost only this picture
      // and become a warning.
      if (error instanceof PptError && error.code === 'LIMIT_ASSETS') throw error
      problem = error instanceof Error ? error.message : String(error)
      inlineProblems.set(id, problem)
    }
  }
  // Reached on the first failure and on each later use, so each shape that shows the broken
  // picture gets a warning at its own offset.
  diagnostics.push({ code: 'INLINE_BLIP_INVALID', severity: 'warning', message: problem, offset: record.offset })
  return undefined
}

/** The asset of the picture that a property names or holds. */
const pictureOf = (
  property: number,
  { values, complex }: OfficeArtProperties,
  context: DrawingContext,
  record: PptRecord,
) => {
  const block = complex.get(property)
  // A block held by the property wins over its value, which is otherwise looked up as a picture's
  // number, 0 when missing.
  return block ? inlinePicture(block, context, record, property) : context.pictureIds.get(values.get(property) ?? 0)
}

/**
 * A stored value that means no colour is transparent, the same as a missing property.
 */
const NO_COLOR = 0xffffffff

/** The asset of a picture without the colour that its shape makes transparent, as clip art often has one. */
const withoutColor = (assetId: string, value: number | undefined, { assets, colors }: DrawingContext) => {
  if (value === undefined || value === NO_COLOR) return assetId
  const { color } = colorOf(value, colors)
  // The colour is part of the new id, so shapes that clear different colours from one picture
  // don't share a result: '#ffffff' adds '-without-ffffff'. Formats other than PNG have no pixels
  // to clear here and give undefined.
  return assets.addChanged(assetId, `${assetId}-without-${color.slice(1)}`, ({ mimeType, bytes }) =>
    mimeType === 'image/png' ? clearPngColor(bytes, channelsOf(color)) : undefined,
  )
}

/** The picture that a shape shows: undefined without one, null when it is missing. */
export const readPicture = (
  properties: OfficeArtProperties,
  context: DrawingContext,
  record: PptRecord,
): PptPicture | null | undefined => {
  const { values, complex } = properties
  // A value of 0 counts as no picture, unless a block is present.
  if (!values.get(260) && !complex.has(260)) return undefined
  const assetId = pictureOf(260, properties, context, record)
  // The shape does refer to a picture, but it isn't known or couldn't be decoded; null tells
  // callers this apart from having none.
  if (assetId === undefined) return null
  // Fractions of the picture, in the order of the ids: 16384 crops a quarter from that side.
  const [top, bottom, left, right] = [256, 257, 258, 259].map(id => fixed(values.get(id) ?? 0))
  // The transparent colour is cleared first, and recoloring works on the asset that results.
  // Brightness is a signed value over 32768, so 16384 gives 0.5; a contrast of 65536 gives 1,
  // which is also the default.
  return {
    assetId: recolored(withoutColor(assetId, values.get(263), context), record, context),
    crop: { top, bottom, left, right },
    brightness: clamp(((values.get(265) ?? 0) | 0) / 32768, -1, 1),
    contrast: Math.max(0, fixed(values.get(264) ?? 65536)),
  }
}

// --- Fill and line ---

const TEXT_BOX = 202
/**
 * By default a picture frame has neither fill nor line; its properties must switch them on.
 */
const PICTURE_FRAME = 75

/** Lines and connectors, which have no inside. */
const isOpen = (preset: number) => preset === 20 || (preset >= 32 && preset <= 40)

/** Whether a shape is filled where its properties don't say so. */
const isFilled = (preset: number) => !isOpen(preset) && preset !== TEXT_BOX && preset !== PICTURE_FRAME

/**
 * Fill types that show an image. Those absent both here and from the gradients end as a solid
 * fill.
 */
const pictureStyles = new Map([
  [1, 'pattern'],
  [2, 'texture'],
  [3, 'picture'],
] as const)

/**
 * Types 4, 7 and 8 all run in a line; 7 is told apart by gradientScaled.
 */
const gradientTypes = new Map([
  [4, 'linear'],
  [5, 'rectangular'],
  [6, 'shape'],
  [7, 'linear'],
  [8, 'linear'],
] as const)

/**
 * Flipping the positions reverses their order, so the list is reversed too and keeps rising: 0,
 * 0.3, 1 becomes 0, 0.7, 1.
 */
const mirror = (stops: readonly PptGradientStop[]) =>
  stops.map(stop => ({ ...stop, position: 1 - stop.position })).reverse()

/** Moves the end of a gradient inwards, so that it runs there and back. `focus` is a percentage of the way. */
const focusStops = (stops: PptGradientStop[], focus: number) => {
  // A full focus turns the gradient round. The general case would squeeze one half of it to no
  // length.
  if (Math.abs(focus) === 100) return mirror(stops)
  if (!focus) return stops
  // The place where the gradient turns. For stops A to B, a focus of 50 gives A, B, A with B at
  // 0.5, and -50 gives B, A, B; a focus of 25 turns at 0.75.
  const center = focus > 0 ? 1 - focus / 100 : -focus / 100
  const there = focus > 0 ? stops : mirror(stops)
  // The way back begins with the stop that the way there ends on, so that one is dropped.
  const back = mirror(there).slice(1)
  return [
    ...there.map(stop => ({ ...stop, position: stop.position * center })),
    ...back.map(stop => ({ ...stop, position: center + stop.position * (1 - center) })),
  ]
}

const readStops = ({ values, complex }: OfficeArtProperties, colors: readonly number[]): PptGradientStop[] => {
  const fore = propertyColor(values, 385, colors, 0xffffff, '#ffffff')
  const [foreOpacity, backOpacity] = [386, 388].map(id => share(values, id, 65536))
  const block = complex.get(407)
  const array = block && officeArray(block)
  // A list of stops counts only with entries of 8 bytes and at least two of them; otherwise the
  // two plain colours make the gradient.
  if (array?.elementSize === 8 && array.count > 1) {
    const view = viewOf(array.data)
    return Array.from({ length: array.count }, (_, index) => {
      // Each entry is a colour of 4 bytes followed by a position in fixed point, so 32768 lies at
      // 0.5.
      const position = clamp(fixed(view.getUint32(index * 8 + 4, true)))
      // Entries carry no opacity, so it is interpolated: from 1 to 0.5, a stop at 0.5 gets 0.75.
      const opacity = foreOpacity + (backOpacity - foreOpacity) * position
      return { position, ...colorOf(view.getUint32(index * 8, true), colors), opacity }
    }).sort((a, b) => a.position - b.position)
  }
  return [
    { position: 0, ...fore, opacity: foreOpacity },
    { position: 1, ...backColor(values, colors, fore.color), opacity: backOpacity },
  ]
}

const readGradient = (properties: OfficeArtProperties, context: DrawingContext, record: PptRecord): PptFill => {
  const { values } = properties
  // Present because readFill calls this only for types 4 to 8.
  const type = values.get(384)!
  const { offset } = record
  if (type === 8) {
    const message = 'Host-defined title gradient uses its saved linear angle and stops'
    context.diagnostics.push({ code: 'FILL_GRADIENT_TITLE_APPROXIMATED', severity: 'warning', message, offset })
  } else if (type === 5 || type === 6) {
    context.diagnostics.push({
      code: 'FILL_GRADIENT_SAMPLED',
      severity: 'info',
      message: 'Concentric gradient is rendered with 96 bounded color intervals',
      offset,
      details: { fillType: type, steps: 96 },
    })
  }
  // Edges of the inner rectangle as shares of the shape. Missing ones are 0, which puts the centre
  // in the upper left corner.
  const [left, top, right, bottom] = [397, 398, 399, 400].map(id => share(values, id, 0))
  const angle = fixed(values.get(395) ?? 0)
  // A signed percentage. With a negative angle the step below shifts it by 100: 30 becomes -70,
  // and 0 becomes 100, which turns the stops round.
  const focus = clamp((values.get(396) ?? 0) | 0, -100, 100)
  // With a negative angle the way is counted from its other end.
  const ownFocus = angle >= 0 ? focus : focus > 0 ? focus - 100 : focus + 100
  // The angle is turned and reversed, so a stored 0 gives -90 and a stored -90 gives 0. Opacity
  // stays 1 because each stop carries its own.
  return {
    kind: 'gradient',
    gradientType: gradientTypes.get(type as 4) ?? 'linear',
    gradientScaled: type === 7,
    gradientRect: { left, top, right, bottom },
    gradientCenter: { x: (left + right) / 2, y: (top + bottom) / 2 },
    rotateWithShape: boolValue(values, 447, 5, false),
    angle: -90 - angle,
    stops: focusStops(readStops(properties, context.colors), ownFocus),
    opacity: 1,
  }
}

export const readFill = (
  properties: OfficeArtProperties,
  context: DrawingContext,
  record: PptRecord,
  preset: number,
): PptFill => {
  const { values } = properties
  const { colors } = context
  const type = values.get(384) ?? 0
  // This comes first, since a fill that is switched off can still have a type and colours. Where
  // the flag is missing the preset decides, and type 9 counts as no fill.
  if (!boolValue(values, 447, 4, isFilled(preset)) || type === 9) return { kind: 'none' }
  if (type >= 4 && type <= 8) return readGradient(properties, context, record)

  const fore = propertyColor(values, 385, colors, 0xffffff, '#ffffff')
  const opacity = share(values, 386, 65536)
  const imageStyle = pictureStyles.get(type as 1)
  if (imageStyle) {
    const assetId = pictureOf(390, properties, context, record)
    // Without a usable image the code goes on to the warning and then to a solid fill in the
    // foreground colour.
    if (assetId !== undefined) {
      const picture = { kind: 'image', assetId, opacity, imageStyle } as const
      // Textures and pictures bring their own colours; only a pattern needs the foreground and
      // background added.
      if (imageStyle !== 'pattern') return picture
      const back = backColor(values, colors, fore.color)
      // The index is passed on only when the colour has one, so the key is absent instead of
      // undefined.
      const backIndex = 'colorIndex' in back ? { backColorIndex: back.colorIndex } : {}
      return { ...picture, ...fore, backColor: back.color, ...backIndex, backOpacity: share(values, 388, 65536) }
    }
    context.diagnostics.push({
      code: 'FILL_IMAGE_MISSING',
      severity: 'warning',
      message: 'Pattern or picture fill has no usable embedded image; using its saved foreground color',
      offset: record.offset,
    })
  }
  return { kind: 'solid', ...fore, opacity }
}

/** Dashes and gaps in widths of the line. */
const dashes = new Map([
  [1, [3, 1]],
  [2, [1, 1]],
  [3, [3, 1, 1, 1]],
  [4, [3, 1, 1, 1, 1, 1]],
  [5, [1, 3]],
  [6, [4, 3]],
  [7, [8, 3]],
  [8, [4, 3, 1, 3]],
  [9, [8, 3, 1, 3]],
  [10, [8, 3, 1, 3, 1, 3]],
])

/**
 * Indexed by the stored arrow number. Both 0 and numbers past the end give undefined, which leaves
 * the key out of the line.
 */
const arrows: readonly (PptArrow | undefined)[] = [undefined, 'triangle', 'stealth', 'diamond', 'oval', 'open']

/**
 * A missing property is read as 2, which lies past the end and so gives 'butt', as do higher
 * numbers.
 */
const caps = ['round', 'square'] as const

export const readLine = (values: PropertyValues, colors: readonly number[], preset: number): PptLine | undefined => {
  if (!boolValue(values, 511, 3, preset !== PICTURE_FRAME)) return undefined
  // One pixel when not given; a negative width becomes 0.
  const width = Math.max(0, pixels(values, 459, emuPerPixel))
  // The lengths grow with the line: dash 6 at a width of 2 gives 8 and 6. A width of 0 counts as 1
  // here, or dashes and gaps would have no length. Unknown numbers give a line without dashes.
  const dash = dashes.get(values.get(462) ?? 0)?.map(length => length * (width || 1))
  const [startArrow, endArrow] = [464, 465].map(id => arrows[values.get(id) ?? 0])
  return {
    ...propertyColor(values, 448, colors, 0, '#000000'),
    width,
    opacity: share(values, 449, 65536),
    ...(dash && { dash }),
    ...(startArrow && { startArrow }),
    ...(endArrow && { endArrow }),
    cap: caps[values.get(471) ?? 2] ?? 'butt',
  }
}
