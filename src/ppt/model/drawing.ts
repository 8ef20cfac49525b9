// The shapes of a page, back to front, as plain data (MS-ODRAW).

import { viewOf } from '../../codecs/binary/binary'
import { type Diagnostic, PptError } from '../../codecs/binary/errors'
import { boolValue, type OfficeArtProperties, type PropertyValues } from '../../codecs/office-art/properties'
import type { PptRecord } from '../../codecs/office-art/records'
import { RT } from './constants'
import { type DrawingContext, nested, spendWork } from './drawing-context'
import { customGeometry } from './geometry'
import { adjustedPresetGeometry } from './preset-geometry'
import { blockText, findLostShadow, readExtrusion, readShadow, readWordArt } from './shape-effects'
import { fixed, layOver, readFill, readLine, readPicture, readTables } from './shape-properties'
import { findMasterShape, readPlaceholder, textForShape } from './shape-text'
import type { PptBounds, PptShape } from './types'

const GROUP = 0x1
/** The group that holds everything on a page. */
const PATRIARCH = 0x4
const DELETED = 0x8
const OLE_OBJECT = 0x10
const FLIP_H = 0x40
const FLIP_V = 0x80
export const BACKGROUND = 0x400

const unitsPerPixel = 6

const propertyTables = [RT.OfficeArtFOPT, RT.OfficeArtSecondaryFOPT, RT.OfficeArtTertiaryFOPT]

/** The rectangle in an anchor or a group's record. Its right side may lie left of its left one. */
export const readAnchor = ({ type, length, dataOffset }: PptRecord, bytes: Uint8Array): PptBounds | undefined => {
  const isClient = type === RT.OfficeArtClientAnchor
  const isShort = isClient && length === 8
  if (!isShort && length < 16) return undefined
  const view = viewOf(bytes)
  const sides = [0, 1, 2, 3].map(index =>
    isShort ? view.getInt16(dataOffset + index * 2, true) : view.getInt32(dataOffset + index * 4, true),
  )
  const [left, top, right, bottom] = isClient ? [sides[1], sides[0], sides[2], sides[3]] : sides
  return {
    x: left / unitsPerPixel,
    y: top / unitsPerPixel,
    width: (right - left) / unitsPerPixel,
    height: (bottom - top) / unitsPerPixel,
  }
}

/** Whether a shape lies on its side: then its anchor is that of the turned shape, not of the upright one. */
const isOnItsSide = (rotation: number) => {
  const turn = ((rotation % 180) + 180) % 180
  return turn >= 45 && turn < 135
}

const turnAboutCentre = ({ x, y, width, height }: PptBounds): PptBounds => ({
  x: x + (width - height) / 2,
  y: y + (height - width) / 2,
  width: height,
  height: width,
})

const readShapeHeader = ({ children }: PptRecord, bytes: Uint8Array) => {
  const record = children.find(({ type }) => type === RT.OfficeArtFSP)
  if (!record || record.length < 8) return undefined
  const view = viewOf(bytes)
  const [id, flags] = [0, 4].map(at => view.getUint32(record.dataOffset + at, true))
  return { id, flags, preset: record.instance }
}

/** What the readers of a shape tell in words that are always the same. */
const messages = {
  SHAPE_ANCHOR_MISSING: 'Shape has no usable anchor or matching master placeholder',
  WORDART_ENVELOPE_APPROXIMATED:
    'WordArt is rendered by deforming browser glyphs through a bounded envelope mesh; Office-specific font fitting and custom envelope formulas are not fully reproduced',
  SHAPE_EFFECT_UNSUPPORTED:
    'Rich/shape/drawing shadow transforms or obscured unfilled interiors are preserved but not fully rendered',
  OLE_PREVIEW_ONLY: 'OLE object uses its saved presentation preview; embedded application behavior is not executed',
}

type Warn = (code: keyof typeof messages) => void

/** Outlines, gradients and text, which cost every shape that inherits them the more time the longer they are. */
const costlyBlocks = [192, 325, 326, 342, 407]
const workPerByte = 4

/**
 * What a shape ends up with: its own properties over those of the master's shape. The presentation has a table too, but
 * only for shapes that are still to be made.
 */
const gatherProperties = (own: OfficeArtProperties, { record, context, masterShape }: ShapeSources) => {
  const inherited = masterShape && context.master?.properties.get(masterShape)
  if (!inherited) return own
  const lengths = costlyBlocks.map(id => inherited.complex.get(id)?.length ?? 0)
  const bytes = lengths.reduce((sum, length) => sum + length, 0)
  spendWork(context, inherited.values.size + bytes * workPerByte, record.offset)
  const properties = { values: new Map(inherited.values), complex: new Map(inherited.complex) }
  layOver(properties, own.values, own.complex)
  return properties
}

/** Where a shape stands, and whether its anchor says so. An anchor may run from right to left: that flips the shape. */
const readPlace = ({ record, context, masterShape }: ShapeSources, flags: number, rotation: number) => {
  const anchor =
    record.children.find(({ type }) => type === RT.OfficeArtChildAnchor) ??
    record.children.find(({ type }) => type === RT.OfficeArtClientAnchor)
  const own = anchor && readAnchor(anchor, context.bytes)
  const { x, y, width, height } = own ?? masterShape?.bounds ?? { x: 0, y: 0, width: 0, height: 0 }
  const bounds = {
    x: Math.min(x, x + width),
    y: Math.min(y, y + height),
    width: Math.abs(width),
    height: Math.abs(height),
  }
  return {
    hasAnchor: anchor !== undefined,
    bounds: own && isOnItsSide(rotation) ? turnAboutCentre(bounds) : bounds,
    flipH: Boolean(flags & FLIP_H) !== width < 0,
    flipV: Boolean(flags & FLIP_V) !== height < 0,
  }
}

/** The adjustments of a preset outline, which drawing needs as they are stored. */
const adjustments = Array.from({ length: 10 }, (_, index) => 327 + index)

const readAdjustments = (values: PropertyValues) =>
  Object.fromEntries(adjustments.filter(id => values.has(id)).map(id => [id, values.get(id)!]))

interface ShapeSources {
  record: PptRecord
  context: DrawingContext
  /** The shape of the master that this one follows. */
  masterShape: PptShape | undefined
}

/** The shape in a container; undefined when it was deleted or has no header. */
const readShape = (record: PptRecord, context: DrawingContext): PptShape | undefined => {
  const { bytes, diagnostics, limits, colors, shapeCount } = context
  const { children, offset } = record
  const header = readShapeHeader(record, bytes)
  if (!header) {
    const message = 'Shape container is missing its OfficeArtFSP'
    diagnostics.push({ code: 'SHAPE_HEADER', severity: 'warning', message, offset })
    return undefined
  }
  if (++shapeCount.value > limits.maxShapes) {
    throw new PptError('LIMIT_SHAPES', 'Shape count exceeds the configured limit', offset)
  }
  const { id, flags, preset } = header
  if (flags & DELETED) return undefined
  const warn: Warn = code =>
    diagnostics.push({ code, severity: 'warning', message: messages[code], offset, shapeId: id })

  const own = readTables(children, propertyTables, bytes, diagnostics)
  const placeholder = readPlaceholder(children, context)
  const masterShape = findMasterShape(own.values.get(769), placeholder, context.master)
  const sources = { record, context, masterShape }
  const properties = gatherProperties(own, sources)
  const { values, complex } = properties
  const rotation = fixed(values.get(4) ?? 0)
  const { hasAnchor, ...place } = readPlace(sources, flags, rotation)
  if (!hasAnchor && !masterShape && !(flags & (GROUP | PATRIARCH | BACKGROUND))) warn('SHAPE_ANCHOR_MISSING')

  const name = complex.get(896)
  const line = readLine(values, colors, preset)
  const shadow = readShadow(values, colors)
  const shape: PptShape = {
    id,
    kind: flags & GROUP ? 'group' : 'shape',
    ...(name && { name: blockText(name) }),
    ...place,
    // Stored shapes are turned before they are flipped, ours afterwards.
    rotation: place.flipH === place.flipV ? rotation : -rotation || 0,
    preset,
    fill: readFill(properties, context, record, preset),
    ...(line && { line }),
    ...(shadow && { shadow }),
    ...(placeholder && { placeholder }),
    hidden: boolValue(values, 959, 1, false),
    source: {
      offset,
      recordType: record.type,
      shapeType: preset,
      properties: { ...readAdjustments(values), fspFlags: flags, hasAnchor: Number(hasAnchor) },
    },
  }
  const groupRecord = children.find(({ type }) => type === RT.OfficeArtFSPGR)
  const groupBounds = groupRecord && readAnchor(groupRecord, bytes)
  if (groupBounds) shape.groupBounds = groupBounds
  const text = textForShape(properties, context, record)
  if (text) shape.text = text
  const wordArt = readWordArt(properties, context, record, preset)
  if (wordArt) {
    shape.wordArt = wordArt
    warn('WORDART_ENVELOPE_APPROXIMATED')
  }
  const extrusion = readExtrusion(values, context, record, id)
  if (extrusion) shape.extrusion = extrusion
  addOutline(shape, properties, diagnostics)
  addPicture(shape, properties, context, record)

  const lostShadow = findLostShadow(values, shape)
  if (lostShadow) {
    shape.source.unsupportedProperties = lostShadow
    warn('SHAPE_EFFECT_UNSUPPORTED')
  }
  const alternative = own.complex.get(937)
  if (alternative) {
    diagnostics.push({
      code: 'DRAWINGML_ALTERNATE_IGNORED',
      severity: 'info',
      message:
        'Alternative DrawingML package is ignored as recommended by MS-ODRAW; its binary OfficeArt shape is used',
      offset,
      shapeId: id,
      details: { property: 937, byteLength: alternative.length },
    })
  }
  if (flags & OLE_OBJECT) warn('OLE_PREVIEW_ONLY')
  context.inheritable?.set(shape, properties)
  return shape
}

/** Gives a shape the outline that it brings along, or the one that its adjustments make of its preset. */
const addOutline = (shape: PptShape, properties: OfficeArtProperties, diagnostics: Diagnostic[]) => {
  const { id: shapeId, bounds, preset, source } = shape
  const custom = customGeometry(properties, diagnostics, shapeId, source.offset, bounds, preset)
  if (custom) {
    const { path, pathParts, pathBounds, noFill, noLine } = custom
    Object.assign(shape, { path, pathParts, pathBounds })
    if (noFill) shape.fill = { kind: 'none' }
    if (noLine) delete shape.line
    return
  }
  const adjusted = shape.wordArt ? undefined : adjustedPresetGeometry(preset, properties.values, bounds)
  if (!adjusted) return
  const { path, pathBounds, approximate } = adjusted
  Object.assign(shape, { path, pathBounds })
  if (!approximate) return
  diagnostics.push({
    code: 'PRESET_ADJUSTMENT_APPROXIMATED',
    severity: 'warning',
    message: `Preset ${preset} uses an analytic adjustable envelope; exact Office preset construction is not fully specified`,
    offset: source.offset,
    shapeId,
  })
}

/** Gives a shape its picture, or marks it as one whose picture is missing. */
const addPicture = (shape: PptShape, properties: OfficeArtProperties, context: DrawingContext, record: PptRecord) => {
  const image = readPicture(properties, context, record)
  if (image) Object.assign(shape, { kind: 'image', image })
  if (image !== null) return
  shape.kind = 'unsupported'
  context.diagnostics.push({
    code: 'SHAPE_IMAGE_MISSING',
    severity: 'warning',
    message: `Picture index ${properties.values.get(260)} has no available image bytes`,
    offset: record.offset,
    shapeId: shape.id,
  })
}

/** The group that a container's first shape makes of the others; they stand for themselves on a page's top level. */
const readGroup = (record: PptRecord, context: DrawingContext, walk: (records: readonly PptRecord[]) => PptShape[]) => {
  const first = record.children.find(({ type }) => type === RT.OfficeArtSpContainer)
  const group = first && readShape(first, context)
  const members = walk(record.children.filter(child => child !== first))
  if (!group || group.source.properties.fspFlags & PATRIARCH) return members
  const { groupBounds, bounds } = group
  Object.assign(group, { kind: 'group', children: members, fill: { kind: 'none' } })
  delete group.line
  if (groupBounds && !bounds.width && !bounds.height) group.bounds = { ...groupBounds }
  return [group]
}

/** The shapes of a page's drawing. Throws a PptError when a budget is exhausted. */
export const parseDrawing = (drawing: PptRecord, context: DrawingContext): PptShape[] => {
  const walk = (records: readonly PptRecord[], depth: number): PptShape[] => {
    if (depth > context.limits.maxDepth) {
      throw new PptError('LIMIT_DEPTH', 'OfficeArt group nesting exceeds limit', drawing.offset)
    }
    const shapes: PptShape[] = []
    for (const record of records) {
      if (record.type === RT.OfficeArtSpgrContainer) {
        for (const shape of readGroup(record, context, members => walk(members, depth + 1))) shapes.push(shape)
      } else if (record.type === RT.OfficeArtSpContainer) {
        const shape = readShape(record, context)
        if (shape) shapes.push(shape)
      } else if (record.type === RT.OfficeArtDgContainer || record.type === RT.PPDrawing) {
        for (const shape of walk(nested(record, context.records), depth + 1)) shapes.push(shape)
      }
    }
    return shapes
  }
  return walk(drawing.type === RT.OfficeArtDgContainer ? [drawing] : nested(drawing, context.records), 0)
}
