// Pictures that stand in cells: as rich values that a cell's metadata points to, or called by a DISPIMG formula.
import { columnLetters } from './cell-address'
import type { CellPicture, CellRecord, SheetRow } from './sheet'
import type { WorkbookPackage } from './workbook-package'
import {
  childOf,
  elementsOf,
  findElement,
  findElements,
  numberAttribute,
  relationshipId,
  textOf,
  type XmlElement,
} from './xml'

/**
 * For a rich value the id is that of the relationship that leads to the picture; for a DISPIMG
 * picture it is the name that the formula calls. `findIn` puts the cell's address before it.
 */
interface Picture {
  id: string
  src: string
  contentType: string
}

const richValueType = 'XLRICHVALUE'

/** The rich value at each place of the value metadata, with holes. */
const readRichValueMetadata = (metadata: XmlElement | undefined) => {
  // Records count metadata types from 1, so the index is raised by one. A missing type gives 0,
  // which the check below treats as absent.
  const types = elementsOf(childOf(metadata, 'metadataTypes'), 'metadataType')
  const typeNumber = types.findIndex(type => type.attributes.name === richValueType) + 1
  const future = elementsOf(metadata, 'futureMetadata').find(list => list.attributes.name === richValueType)
  if (!typeNumber || !future) return []
  // Goes from the position in the future metadata to the number of a rich value. A value record
  // reaches it through its `v`, counted from 0.
  const values = elementsOf(future, 'bk').map(block => numberAttribute(findElement(block, 'rvb'), 'i'))
  // Blocks without a fitting record stay in the list as undefined. Filtering them out would shift
  // the later places, and cells find their picture by place.
  return elementsOf(childOf(metadata, 'valueMetadata'), 'bk').map(block => {
    const record = elementsOf(block, 'rc').find(candidate => numberAttribute(candidate, 't') === typeNumber)
    return values[numberAttribute(record, 'v') ?? -1]
  })
}

const readRichValuePictures = (archive: WorkbookPackage, partOf: (type: string) => string | undefined) => {
  const pictures = new Map<number, Picture>()
  const [metadata, values, structures, links] = [
    'sheetmetadata',
    'rdrichvalue',
    'rdrichvaluestructure',
    'richvaluerel',
  ].map(partOf)
  // A picture is reached through all four parts: metadata gives the rich value, its structure
  // tells which field holds the link number, and the link list gives the relationship. With one
  // part missing, no picture can be found.
  if (!metadata || !values || !structures || !links) return pictures
  // The keys of a structure stand in the same order as the `v` elements of its values, so the
  // key's place is also that of the link number. If the identifier is the second key, `place` is 1
  // and the second `v` is read.
  const kinds = elementsOf(archive.readXml(structures), 's').map(structure => ({
    isPicture: structure.attributes.t === '_localImage',
    place: elementsOf(structure, 'k').findIndex(key => key.attributes.n?.endsWith('LocalImageIdentifier')),
  }))
  const relationships = archive.relationships(links)
  const ids = elementsOf(archive.readXml(links), 'rel').map(link => relationshipId(link))
  const byRichValue = elementsOf(archive.readXml(values), 'rv').map((value): Picture | undefined => {
    const kind = kinds[numberAttribute(value, 's') ?? -1]
    if (!kind?.isPicture || kind.place < 0) return undefined
    // `Number` would turn an empty text into 0 and so pick the first link; -1 picks none. The text
    // "0" is not empty and still means the first link.
    const id = ids[Number(textOf(elementsOf(value, 'v')[kind.place]) || -1)]
    const target = relationships.get(id ?? '')?.target
    const picture = target && archive.readPicture(target)
    return picture ? { id: id!, ...picture } : undefined
  })
  // The keys are places in the value metadata, counted from 0, not numbers of rich values. Several
  // places may share one picture.
  readRichValueMetadata(archive.readXml(metadata)).forEach((richValue, place) => {
    const picture = byRichValue[richValue ?? -1]
    if (picture) pictures.set(place, picture)
  })
  return pictures
}

const readNamedPictures = (archive: WorkbookPackage, path: string | undefined) => {
  const pictures = new Map<string, Picture>()
  if (!path) return pictures
  const relationships = archive.relationships(path)
  for (const image of findElements(archive.readXml(path), 'cellImage')) {
    const id = findElement(image, 'cNvPr')?.attributes.name
    const blip = findElement(image, 'blip')
    // Takes the plain `embed` attribute when no relationship id is found under that name.
    const link = blip && (relationshipId(blip, 'embed') ?? blip.attributes.embed)
    const target = relationships.get(link ?? '')?.target
    const picture = target && archive.readPicture(target)
    // When two pictures have the same name, the later one replaces the earlier.
    if (id && picture) pictures.set(id, { id, ...picture })
  }
  return pictures
}

/**
 * It isn't anchored, so a call inside a longer formula is found too. The name is in the first
 * group for double quotes and in the second for single ones. Without the global flag, `exec` keeps
 * no position from one cell to the next.
 */
const pictureCall = /(?:_xlfn\.)?(?:_xlws\.)?DISPIMG\s*\(\s*(?:"([^"]+)"|'([^']+)')/i

/** Reads the workbook's pictures for cells; the answer finds the picture of a cell. Throws for broken parts. */
export const readCellImages = (archive: WorkbookPackage, workbookPath: string) => {
  const relationships = archive.relationships(workbookPath)
  // Only the relationship's side is put in lower case, so the types asked for must be written in
  // lower case.
  const partOf = (type: string) =>
    [...relationships.values()].find(relationship => relationship.type.toLowerCase() === type)?.target
  const byMetadata = readRichValuePictures(archive, partOf)
  const byName = readNamedPictures(archive, partOf('cellimage'))

  const pictureOf = ({ vm, f }: CellRecord) => {
    const call = f && byName.size ? pictureCall.exec(f) : undefined
    // `vm` counts from 1: a cell with `vm` 2 takes the picture at place 1, and 0 is treated like
    // 1. The formula's picture counts only if the metadata leads to none.
    return (vm !== undefined && byMetadata.get(Math.max(0, vm - 1))) || (call && byName.get(call[1] ?? call[2]))
  }
  return {
    isEmpty: !byMetadata.size && !byName.size,
    findIn(rows: ReadonlyMap<number, SheetRow>) {
      const found: CellPicture[] = []
      for (const [row, { cells }] of rows) {
        cells.forEach((cell, col) => {
          const picture = cell && pictureOf(cell)
          if (!picture) return
          // The new id must come after the spread to replace the picture's own. With the address
          // in it, one picture shown in several cells gets a different id for each of them.
          found.push({ ...picture, id: `cell-image-${columnLetters(col)}${row + 1}-${picture.id}`, row, col })
        })
      }
      return found
    },
  }
}

export type CellImages = ReturnType<typeof readCellImages>
