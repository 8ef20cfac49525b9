// What the properties of a shape say about its shadow, its depth, and text that is bent into shape (MS-ODRAW).

import { trimTrailingNulls } from '../../codecs/binary/binary'
import { PptError } from '../../codecs/binary/errors'
import { boolValue, type OfficeArtProperties, type PropertyValues } from '../../codecs/office-art/properties'
import type { PptRecord } from '../../codecs/office-art/records'
import { propertyColor } from './colors'
import type { DrawingContext } from './drawing-context'
import { clamp, fixed, pixels, share } from './shape-properties'
import type { PptExtrusion, PptShadow, PptShape, PptWordArt } from './types'

// --- Shadow ---

const SHADOW_FLAGS = 575
/**
 * Shadow types that are read; with another type the shape gets no shadow, and findLostShadow
 * reports it if the shadow was switched on.
 */
const shadowTypes = [0, 1, 5] as const

const isObscured = (values: PropertyValues) => boolValue(values, SHADOW_FLAGS, 0, false)

export const readShadow = (values: PropertyValues, colors: readonly number[]): PptShadow | undefined => {
  // A missing type counts as 0. Since 0 is also a valid result, the test below compares with
  // undefined instead of checking for a falsy value.
  const type = shadowTypes.find(known => known === (values.get(512) ?? 0))
  if (!boolValue(values, SHADOW_FLAGS, 1, false) || type === undefined) return undefined
  const obscured = isObscured(values)
  // Both offsets are 25400 EMU, or two points, where the shape doesn't give them.
  const [offsetX, offsetY] = [517, 518].map(id => pixels(values, id, 25400))
  const shadow = {
    type,
    ...propertyColor(values, 513, colors, 0x808080, '#808080'),
    opacity: share(values, 516, 65536),
    offsetX,
    offsetY,
    blur: 0,
    obscured,
  }
  // Type 0 needs a second offset and a highlight only when it is obscured; types 1 and 5 get them
  // in either case.
  if (!type && !obscured) return shadow
  const highlight = propertyColor(values, 514, colors, 0xcbcbcb, '#cbcbcb')
  // For type 5 the second offset mirrors the first, so 3 and 4 give -3 and -4, and properties 519
  // and 520 are ignored.
  return {
    ...shadow,
    secondOffsetX: type === 5 ? -offsetX : pixels(values, 519, 0),
    secondOffsetY: type === 5 ? -offsetY : pixels(values, 520, 0),
    highlightColor: highlight.color,
    ...(highlight.colorIndex !== undefined && { highlightColorIndex: highlight.colorIndex }),
  }
}

/** The properties of a shadow that can't be shown as it is meant; undefined when it can. */
export const findLostShadow = (values: PropertyValues, { shadow, fill }: PptShape) => {
  // A shadow is lost when it is switched on but has a type that isn't read, or when it is obscured
  // and the shape has no fill. The shape must therefore have its fill and shadow set before this
  // is called.
  const isLost = boolValue(values, SHADOW_FLAGS, 1, false) && (!shadow || (isObscured(values) && fill.kind === 'none'))
  // Lists the ids that are present between 512 and 575, the flags included.
  return isLost ? [...values.keys()].filter(id => id >= 512 && id <= SHADOW_FLAGS) : undefined
}

// --- WordArt ---

const wideText = new TextDecoder('utf-16le')

/** Text that a property holds. */
export const blockText = (block: Uint8Array) => trimTrailingNulls(wideText.decode(block))

/** The text that a shape is made of. Throws a PptError "LIMIT_TEXT" when it is too long. */
export const readShapeText = ({ complex }: OfficeArtProperties, context: DrawingContext, record: PptRecord) => {
  const block = complex.get(192)
  // UTF-16 takes two bytes for each unit, hence the doubled limit. The check precedes decoding, so
  // text that is too long is never turned into a string.
  if (block && block.length > context.limits.maxTextLength * 2) {
    throw new PptError('LIMIT_TEXT', 'WordArt text exceeds the configured character limit', record.offset)
  }
  return block && blockText(block)
}

/** In pixels; 36 points unless told otherwise. */
export const readShapeTextSize = (values: PropertyValues) => (fixed(values.get(195) ?? 36 * 65536) * 4) / 3

/**
 * Indexed by property 194. A missing value is read as 1, and one past the end also gives 'center'.
 */
const alignments = ['justify', 'center', 'left', 'right', 'justify', 'justify'] as const

export const readWordArt = (
  properties: OfficeArtProperties,
  context: DrawingContext,
  record: PptRecord,
  preset: number,
): PptWordArt | undefined => {
  const { values, complex } = properties
  // WordArt is on unless flag 14 says otherwise; what makes a shape WordArt is then the text
  // block.
  if (!boolValue(values, 255, 14, true)) return undefined
  const text = readShapeText(properties, context, record)
  // Only a missing block ends here; an empty text still gives WordArt.
  if (text === undefined) return undefined
  const family = complex.get(197)
  // The size is kept at 1 pixel or more, and a missing one gives 48 (36 points times 4/3). Spacing
  // is a factor, 1 by default. Of the eight adjustments the first defaults to 5400 and the others
  // to 0, all read as signed numbers.
  return {
    text,
    fontFamily: family ? blockText(family) : 'Arial',
    fontSize: Math.max(1, readShapeTextSize(values)),
    spacing: clamp(fixed(values.get(196) ?? 65536), 0, 5),
    bold: boolValue(values, 255, 5, false),
    italic: boolValue(values, 255, 4, false),
    vertical: boolValue(values, 255, 13, false),
    alignment: alignments[values.get(194) ?? 1] ?? 'center',
    warpPreset: preset,
    adjustments: Array.from({ length: 8 }, (_, index) => (values.get(327 + index) ?? (index ? 0 : 5400)) | 0),
  }
}

// --- Depth ---

const OBJECT_FLAGS = 703
const STYLE_FLAGS = 767

/** A system colour that stands for the fill's. */
const fillColor = 0x100000f7

/**
 * The properties that readExtrusion uses. Other ids from 640 to 767 are reported as unsupported,
 * so an id belongs here as soon as it is read.
 */
const depthProperties = new Set([
  641,
  644,
  645,
  647,
  OBJECT_FLAGS,
  704,
  705,
  715,
  716,
  717,
  718,
  719,
  720,
  721,
  722,
  STYLE_FLAGS,
])

export const readExtrusion = (
  values: PropertyValues,
  context: DrawingContext,
  record: PptRecord,
  shapeId: number,
): PptExtrusion | undefined => {
  // Leaving before the diagnostics keeps shapes without depth free of warnings.
  if (!boolValue(values, OBJECT_FLAGS, 3, false)) return undefined
  const { colors, diagnostics } = context
  const isConstrained = boolValue(values, STYLE_FLAGS, 4, true)
  const parallel = boolValue(values, STYLE_FLAGS, 2, true)
  const warn = (code: string, message: string, details?: Record<string, unknown>) =>
    diagnostics.push({
      code,
      severity: 'warning',
      message,
      offset: record.offset,
      shapeId,
      ...(details && { details }),
    })

  const unread = [...values.keys()].filter(id => id >= 640 && id <= STYLE_FLAGS && !depthProperties.has(id))
  if (!isConstrained || unread.length) {
    warn(
      'EXTRUSION_PARAMETERS_UNSUPPORTED',
      'Custom rotation axes, light vectors, bevel, or specular parameters are retained; supported extrusion uses constrained rotations and diffuse shading',
      { properties: unread, constrainedRotation: isConstrained },
    )
  }
  // Unlike the warnings around it this one has no condition, so it comes with each extruded shape.
  warn(
    'EXTRUSION_SHADING_APPROXIMATED',
    '3D shape uses a tessellated side mesh with diffuse lighting; Office material and lighting parity is not claimed',
  )
  if (!parallel) {
    warn(
      'EXTRUSION_CAMERA_UNITS_COMPAT',
      'Perspective camera uses signed EMU magnitudes consistent with saved binary defaults; the published FixedPoint unit wording is ambiguous',
    )
  }

  const fill = propertyColor(values, 385, colors, 0xffffff, '#ffffff')
  // Without its own colour the depth takes the fill's. With the flag set but property 647 missing,
  // the default is the system colour that refers back to the fill.
  const hasOwnColor = boolValue(values, OBJECT_FLAGS, 1, false)
  // Free rotations aren't converted: both angles become 0, and the warning above tells of it.
  const angle = (id: number) => (isConstrained ? clamp(fixed(values.get(id) ?? 0), -90, 90) : 0)
  // Missing values give a depth of 457200 EMU (half an inch), a skew of 50 percent at -135
  // degrees, and ambient light of 20000/65536, about 0.31. Camera and origin are present only in
  // perspective.
  return {
    depth: clamp(pixels(values, 645, 457200), 0, 12800),
    forward: clamp(pixels(values, 644, 0), 0, 800),
    rotationY: angle(704),
    rotationX: angle(705),
    skewAngle: fixed(values.get(720) ?? -135 * 65536),
    skewAmount: clamp((values.get(721) ?? 50) | 0, -100, 100),
    ...(hasOwnColor ? propertyColor(values, 647, colors, fillColor, fill.color) : fill),
    ambient: share(values, 722, 20000),
    diffuse: share(values, 641, 65536),
    metallic: boolValue(values, OBJECT_FLAGS, 2, false),
    parallel,
    ...(!parallel && {
      camera: {
        x: pixels(values, 715, 1250000),
        y: pixels(values, 716, -1250000),
        z: pixels(values, 717, 9000000),
      },
      origin: { x: fixed(values.get(718) ?? 32768), y: fixed(values.get(719) ?? -32768) },
    }),
  }
}
