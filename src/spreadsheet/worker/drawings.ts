// What floats over the cells of a worksheet: pictures and charts with their anchors.
import type { ReadChart } from './charts'
import type { AnchoredChart, AnchorMarker, DrawingAnchor, DrawingPicture } from './sheet'
import type { WorkbookPackage } from './workbook-package'
import {
  booleanAttribute,
  childOf,
  elementsOf,
  findElement,
  findElements,
  numberAttribute,
  relationshipId,
  textOf,
  type XmlElement,
} from './xml'

const readMarker = (marker: XmlElement): AnchorMarker => {
  const value = (name: string) => Number.parseInt(textOf(childOf(marker, name)), 10) || 0
  return { row: value('row'), col: value('col'), rowOff: value('rowOff'), colOff: value('colOff') }
}

const readDrawingAnchor = (anchor: XmlElement): DrawingAnchor => {
  const [from, to, pos] = ['from', 'to', 'pos'].map(name => childOf(anchor, name))
  // An object that is anchored by two cells keeps its size in its own transform only.
  const ext = childOf(anchor, 'ext') ?? findElements(anchor, 'ext').find(({ attributes }) => attributes.cx)
  const [cx, cy] = [numberAttribute(ext, 'cx'), numberAttribute(ext, 'cy')]
  return {
    ...(from && { from: readMarker(from) }),
    ...(to && { to: readMarker(to) }),
    ...(pos && { pos: { x: numberAttribute(pos, 'x') ?? 0, y: numberAttribute(pos, 'y') ?? 0 } }),
    ...(cx !== undefined && cy !== undefined && { ext: { cx, cy } }),
  }
}

/** Whether an object lies between two edges that are one, where its maker made it vanish. */
const isFlat = ({ from, to, ext }: DrawingAnchor) =>
  (ext?.cx === 0 && from?.col === to?.col && from?.colOff === to?.colOff) ||
  (ext?.cy === 0 && from?.row === to?.row && from?.rowOff === to?.rowOff)

/** Of content that is given in two forms, newer programs read the first. Both together would show twice. */
const withoutFallbacks = (element: XmlElement): XmlElement => ({
  ...element,
  children: element.children
    .flatMap(child =>
      typeof child !== 'string' && child.name === 'AlternateContent'
        ? (childOf(child, 'Choice')?.children ?? [])
        : [child],
    )
    .map(child => (typeof child === 'string' ? child : withoutFallbacks(child))),
})

interface PlacedPart {
  id: string
  /** Where the part is in the package. */
  path: string
  anchor: DrawingAnchor
}

/** Finds the parts that a drawing part shows over the cells. */
export const findDrawnParts = (archive: WorkbookPackage, path: string) => {
  const pictures: PlacedPart[] = []
  const charts: PlacedPart[] = []
  const root = archive.readXml(path)
  const relationships = archive.relationships(path)
  const anchors = root ? elementsOf(withoutFallbacks(root)).filter(({ name }) => name.endsWith('Anchor')) : []
  for (const element of anchors) {
    const anchor = readDrawingAnchor(element)
    const properties = findElement(element, 'cNvPr')
    if (booleanAttribute(properties, 'hidden')) continue
    for (const blip of isFlat(anchor) ? [] : findElements(element, 'blip')) {
      const id = relationshipId(blip, 'embed') ?? ''
      const part = relationships.get(id)
      if (part) pictures.push({ id, path: part.target, anchor })
    }
    const reference = findElement(element, 'chart')
    const part = relationships.get((reference && relationshipId(reference)) ?? '')
    if (part?.type === 'chart')
      charts.push({ id: properties?.attributes.name || part.target, path: part.target, anchor })
  }
  return { pictures, charts }
}

interface SheetDrawings {
  pictures: DrawingPicture[]
  charts: AnchoredChart[]
}

/** Reads a drawing part. Objects whose parts are missing or can't be read are left out. */
export const readDrawing = async (
  archive: WorkbookPackage,
  path: string,
  readChart: ReadChart,
): Promise<SheetDrawings> => {
  const found = findDrawnParts(archive, path)
  const pictures = found.pictures.flatMap(({ id, path, anchor }) => {
    const picture = archive.readPicture(path)
    return picture ? [{ id, ...picture, anchor }] : []
  })
  const charts: AnchoredChart[] = []
  for (const { id, path, anchor } of found.charts) {
    const model = await readChart(path)
    if (model?.series.some(({ values }) => values.length)) charts.push({ ...model, id, anchor })
  }
  return { pictures, charts }
}
