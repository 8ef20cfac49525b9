// The shapes of a page, back to front, as plain data (MS-ODRAW).

import { PptError } from '../../codecs/binary/errors'
import { boolValue, type OfficeArtProperties } from '../../codecs/office-art/properties'
import type { PptRecord } from '../../codecs/office-art/records'
import { RT } from './constants'
import { type DrawingContext, nested } from './drawing-context'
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

const viewOf = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)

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

const readShapeHeader = ({ children }: PptRecord, bytes: Uint8Array) => {
  const record = children.find(({ type }) => type === RT.OfficeArtFSP)
  if (!record || record.length < 8) return undefined
  const view = viewOf(bytes)
  const [id, flags] = [0, 4].map(at => view.getUint32(record.dataOffset + at, true))
  return { id, flags, preset: record.instance }
}

/** Numbered values of a shape, without what else stands among them. */
function* inheritedValues({ source }: PptShape): Generator<[number, number], void> {
  for (const [name, value] of Object.entries(source.properties)) {
    const id = Number(name)
    if (!Number.isNaN(id)) yield [id, Number(value)]
  }
}

/** The shape in a container; undefined when it was deleted or has no header. */
const readShape = (record: PptRecord, context: DrawingContext): PptShape | undefined => {
  const { bytes, diagnostics, limits, colors, shapeCount, drawingDefaults } = context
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
  const report = (code: string, message: string, severity: 'warning' | 'info' = 'warning') =>
    diagnostics.push({ code, severity, message, offset, shapeId: id })

  const own = readTables(children, propertyTables, bytes, diagnostics)
  const placeholder = readPlaceholder(children, context)
  const masterShape = findMasterShape(own.values.get(769), placeholder, context.master)
  const properties: OfficeArtProperties = {
    values: new Map(drawingDefaults.values),
    complex: new Map(drawingDefaults.complex),
  }
  if (masterShape) {
    layOver(properties, inheritedValues(masterShape), context.shapeBlocks.get(masterShape) ?? [])
  }
  layOver(properties, own.values, own.complex)
  const { values, complex } = properties

  const anchor =
    children.find(({ type }) => type === RT.OfficeArtChildAnchor) ??
    children.find(({ type }) => type === RT.OfficeArtClientAnchor)
  const bounds = (anchor && readAnchor(anchor, bytes)) ?? { x: 0, y: 0, width: 0, height: 0, ...masterShape?.bounds }
  if (!anchor && !masterShape && !(flags & (GROUP | PATRIARCH | BACKGROUND))) {
    report('SHAPE_ANCHOR_MISSING', 'Shape has no usable anchor or matching master placeholder')
  }
  const isTurned = { x: bounds.width < 0, y: bounds.height < 0 }
  if (isTurned.x) Object.assign(bounds, { x: bounds.x + bounds.width, width: -bounds.width })
  if (isTurned.y) Object.assign(bounds, { y: bounds.y + bounds.height, height: -bounds.height })

  const nameBlock = complex.get(896)
  const line = readLine(values, colors, preset)
  const shadow = readShadow(values, colors)
  const shape: PptShape = {
    id,
    kind: flags & GROUP ? 'group' : 'shape',
    ...(nameBlock && { name: blockText(nameBlock) }),
    bounds,
    rotation: fixed(values.get(4) ?? 0),
    flipH: Boolean(flags & FLIP_H) !== isTurned.x,
    flipV: Boolean(flags & FLIP_V) !== isTurned.y,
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
      properties: { ...Object.fromEntries(values), fspFlags: flags, hasAnchor: anchor ? 1 : 0 },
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
    report(
      'WORDART_ENVELOPE_APPROXIMATED',
      'WordArt is rendered by deforming browser glyphs through a bounded envelope mesh; Office-specific font fitting and custom envelope formulas are not fully reproduced',
    )
  }
  const extrusion = readExtrusion(values, context, record, id)
  if (extrusion) shape.extrusion = extrusion
  readOutline(shape, properties, context, report)

  const picture = readPicture(properties, context, record)
  if (picture) Object.assign(shape, { kind: 'image', image: picture })
  else if (picture === null) {
    shape.kind = 'unsupported'
    report('SHAPE_IMAGE_MISSING', `Picture index ${values.get(260)} has no available image bytes`)
  }
  const lostShadow = findLostShadow(values, shape)
  if (lostShadow) {
    shape.source.unsupportedProperties = lostShadow
    report(
      'SHAPE_EFFECT_UNSUPPORTED',
      'Rich/shape/drawing shadow transforms or obscured unfilled interiors are preserved but not fully rendered',
    )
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
  if (flags & OLE_OBJECT) {
    report(
      'OLE_PREVIEW_ONLY',
      'OLE object uses its saved presentation preview; embedded application behavior is not executed',
    )
  }
  context.shapeBlocks.set(shape, complex)
  return shape
}

/** Gives a shape the outline that it brings along, or the one that its adjustments make of its preset. */
const readOutline = (
  shape: PptShape,
  properties: OfficeArtProperties,
  { diagnostics }: DrawingContext,
  report: (code: string, message: string) => void,
) => {
  const { id, bounds, preset, source } = shape
  const custom = customGeometry(properties, diagnostics, id, source.offset, bounds)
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
  report(
    'PRESET_ADJUSTMENT_APPROXIMATED',
    `Preset ${preset} uses an analytic adjustable envelope; exact Office preset construction is not fully specified`,
  )
}

/** The group that a container's first shape makes of the others; they stand for themselves on a page's top level. */
const readGroup = (record: PptRecord, context: DrawingContext, walk: (records: readonly PptRecord[]) => PptShape[]) => {
  const first = record.children.find(({ type }) => type === RT.OfficeArtSpContainer)
  const group = first && readShape(first, context)
  const members = walk(record.children.filter(child => child !== first))
  if (!group || Number(group.source.properties.fspFlags) & PATRIARCH) return members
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
