// The text of a shape, the placeholder that it fills, and the shape of the master that it follows (MS-PPT, MS-ODRAW).

import { viewOf } from '../../codecs/binary/binary'
import { boolValue, type OfficeArtProperties, type PropertyValues } from '../../codecs/office-art/properties'
import { childrenOf, type PptRecord } from '../../codecs/office-art/records'
import { propertyColor } from './colors'
import { RT } from './constants'
import { type DrawingContext, type MasterShapes, nested, spendWork } from './drawing-context'
import { numberShapeText } from './list-numbers'
import { blockText, readShapeText, readShapeTextSize } from './shape-effects'
import { pixels } from './shape-properties'
import { applyRuler, parseTextFrames } from './text-frames'
import type { PptShape, PptTextFrame } from './types'

// --- Placeholders and masters ---

/** Stands for any position. */
const anyPosition = 0xffffffff

type Placeholder = NonNullable<PptShape['placeholder']>

/** The placeholder of the master that a shape fills; `records` are the shape's. */
export const readPlaceholder = (records: readonly PptRecord[], context: DrawingContext): Placeholder | undefined => {
  for (const record of records) {
    if (record.type !== RT.OfficeArtClientData) continue
    const found = nested(record, context.records).find(
      ({ type, length }) => type === RT.OEPlaceholderAtom && length >= 8,
    )
    if (!found) continue
    const view = viewOf(context.bytes)
    return { position: view.getUint32(found.dataOffset, true), type: view.getUint8(found.dataOffset + 4) }
  }
  return undefined
}

const placeholderKey = ({ type, position }: Placeholder) =>
  position === anyPosition ? `${type}` : `${type} ${position}`

/** Every shape of a tree, each group before its members. */
export function* flatten(shapes: readonly PptShape[]): Generator<PptShape, void> {
  for (const shape of shapes) {
    yield shape
    if (shape.children) yield* flatten(shape.children)
  }
}

/** `properties` are what the shapes ended up with. */
export const indexMasterShapes = (
  shapes: readonly PptShape[],
  properties: MasterShapes['properties'],
): MasterShapes => {
  const byId = new Map<number, PptShape>()
  const byPlaceholder = new Map<string, PptShape>()
  for (const shape of flatten(shapes)) {
    const { id, placeholder } = shape
    if (!byId.has(id)) byId.set(id, shape)
    if (!placeholder) continue
    for (const key of [`${placeholder.type}`, `${placeholder.type} ${placeholder.position}`]) {
      if (!byPlaceholder.has(key)) byPlaceholder.set(key, shape)
    }
  }
  return { byId, byPlaceholder, properties }
}

/** The master's shape that a shape names, or else the one whose placeholder it fills. */
export const findMasterShape = (
  masterId: number | undefined,
  placeholder: Placeholder | undefined,
  master: MasterShapes | undefined,
) => {
  if (masterId) return master?.byId.get(masterId)
  return placeholder && master?.byPlaceholder.get(placeholderKey(placeholder))
}

// --- Text ---

/** The text of the slide's outline that a text box refers to. */
const readOutlineText = (records: readonly PptRecord[], context: DrawingContext) => {
  const reference = records.find(({ type, length }) => type === RT.OutlineTextRefAtom && length >= 4)
  if (!reference) return undefined
  const index = viewOf(context.bytes).getUint32(reference.dataOffset, true)
  const frame = context.slideTexts[index]
  if (frame) {
    // Many shapes can show the same long text.
    spendWork(context, frame.paragraphs.length, reference.offset)
    return applyRuler(frame, records, context)
  }
  const message = `Text outline index ${index} is not present in the slide text list`
  context.diagnostics.push({ code: 'OUTLINE_TEXT_MISSING', severity: 'warning', message, offset: reference.offset })
  return undefined
}

/** Text that is bent into shape, as plain text. */
const frameShapeText = (
  properties: OfficeArtProperties,
  context: DrawingContext,
  record: PptRecord,
): PptTextFrame | undefined => {
  const text = readShapeText(properties, context, record)
  if (text === undefined) return undefined
  const { values, complex } = properties
  const family = complex.get(197)
  const style = {
    ...(family && { fontFamily: blockText(family) }),
    fontSize: readShapeTextSize(values),
    ...propertyColor(values, 385, context.colors, 0, '#000000'),
  }
  const run = { text, style, sourceStart: 0, sourceEnd: text.length }
  return {
    paragraphs: [{ level: 0, runs: [run], style: { alignment: 'center' } }],
    ...readBox(values),
    sourceText: text,
    textType: 4,
  }
}

const findText = (properties: OfficeArtProperties, context: DrawingContext, record: PptRecord) => {
  let frame: PptTextFrame | undefined
  for (const box of childrenOf(record, RT.OfficeArtClientTextBox)) {
    const content = nested(box, context.records)
    const outline = readOutlineText(content, context)
    frame = parseTextFrames(content, context)[0] ?? outline ?? frame
  }
  return frame ?? frameShapeText(properties, context, record)
}

const centeredAnchors = [3, 4, 5, 8, 9]
const middleAnchors = [1, 4]
const bottomAnchors = [2, 5, 7, 9]
const verticalFlows = [1, 3, 5]

/** How a shape holds its text. */
const readBox = (values: PropertyValues) => {
  const [left, top, right, bottom] = [129, 130, 131, 132].map(id => pixels(values, id, id % 2 ? 91440 : 45720))
  const anchor = values.get(135) ?? 0
  const flow = values.get(136) ?? 0
  return {
    margins: { left, top, right, bottom },
    ...(centeredAnchors.includes(anchor) && { isCentered: true }),
    verticalAlignment: middleAnchors.includes(anchor) ? 'middle' : bottomAnchors.includes(anchor) ? 'bottom' : 'top',
    wrap: values.get(133) !== 2,
    autofit: boolValue(values, 191, 1, false) ? 'resize' : 'none',
    ...(verticalFlows.includes(flow) && { direction: 'vertical' }),
    ...(flow === 2 && { direction: 'vertical270' }),
  } as const satisfies Partial<PptTextFrame>
}

/** The text of a shape whose container is `record`, or undefined when it has none. */
export const textForShape = (
  properties: OfficeArtProperties,
  context: DrawingContext,
  record: PptRecord,
): PptTextFrame | undefined => {
  const frame = findText(properties, context, record)
  if (!frame) return undefined
  const data = childrenOf(record, RT.OfficeArtClientData).flatMap(each => nested(each, context.records))
  return { ...numberShapeText(frame, data, context.records), ...readBox(properties.values) }
}
