// Builds small PowerPoint 97–2003 files for the tests. Works in a page too.

import { officeArtTypes } from '../codecs/office-art/records'
import {
  atom,
  concat,
  container,
  type Part,
  type Properties,
  propertyTable,
  u8,
  u16,
  u32,
  utf16,
} from '../codecs/office-art/test-records'
import { compoundFile } from '../codecs/packages/test-compound-file'
import { RT } from './model/constants'

export * from '../codecs/office-art/test-records'

interface ShapeOptions {
  id?: number
  /** The number of the preset shape: 1 rectangle, 202 text box. */
  preset?: number
  flags?: number
  /** In pixels: left, top, width, height. */
  box?: [number, number, number, number]
  /** The box counts in the coordinates of the group that holds the shape. */
  isMember?: boolean
  properties?: Properties
  /** Records that the shape holds besides. */
  children?: Part
}

export const shape = ({
  id = 1,
  preset = 1,
  flags = 0,
  box,
  isMember,
  properties,
  children = [],
}: ShapeOptions = {}) => {
  const [left, top, width, height] = (box ?? [0, 0, 0, 0]).map(value => value * 6)
  const [right, bottom] = [left + width, top + height]
  const anchor = isMember
    ? atom(officeArtTypes.OfficeArtChildAnchor, u32(left, top, right, bottom))
    : atom(officeArtTypes.OfficeArtClientAnchor, u16(top, left, right, bottom))
  return container(officeArtTypes.OfficeArtSpContainer, [
    atom(officeArtTypes.OfficeArtFSP, u32(id, flags), { instance: preset, version: 2 }),
    properties ? propertyTable(properties) : [],
    box ? anchor : [],
    children,
  ])
}

/** A group: its own shape first, with flag 1, and then its members. */
export const group = (header: Uint8Array, ...members: Uint8Array[]) =>
  container(officeArtTypes.OfficeArtSpgrContainer, [header, ...members])

/** The drawing of a page: a group of everything that dissolves into its members. */
export const drawing = (...shapes: Uint8Array[]) =>
  container(RT.PPDrawing, [
    container(officeArtTypes.OfficeArtDgContainer, [group(shape({ id: 1024, flags: 5 }), ...shapes)]),
  ])

/** The records of a shape's text, which a text box or a slide's list entry holds. Types: 0 title, 1 body, 4 other. */
export const text = (characters: string, type = 4, ...more: Uint8Array[]) =>
  concat([atom(RT.TextHeaderAtom, u32(type)), atom(RT.TextCharsAtom, utf16(characters)), ...more])

export const textBox = (...records: Uint8Array[]) => container(officeArtTypes.OfficeArtClientTextBox, records)

/** Marks a shape as a placeholder. */
export const placeholder = (type: number, position = 0) =>
  container(officeArtTypes.OfficeArtClientData, atom(RT.OEPlaceholderAtom, [u32(position), u8(type, 0, 0, 0)]))

// --- Presentations ---

interface Page {
  id?: number
  masterId?: number
  notesId?: number
  layout?: number
  /** 1 the master's shapes, 2 its colours, 4 its background. */
  flags?: number
  /** Records of the page, such as its drawing. */
  children?: Part
  /** Text that the list of pages holds for this one. */
  texts?: Part
}

export interface PresentationParts {
  slides?: Page[]
  masters?: Page[]
  notes?: Page[]
  notesMaster?: Page
  /** In pixels. */
  size?: [number, number]
  firstSlideNumber?: number
  omitTitlePlace?: boolean
  /** Records of the document, such as its fonts, pictures and links. */
  document?: Part
  /** Records that others name by number; the first has number 2. */
  objects?: Uint8Array[]
  /** What the "Pictures" stream holds. */
  pictures?: Uint8Array
  /** Further streams of the file. */
  streams?: Record<string, Uint8Array>
}

/**
 * The file of a presentation: one slide without content, unless told otherwise. Masters get the ids 2147483648 and up,
 * slides 256 and up, notes 512 and up; slides follow the first master.
 */
export const presentation = (parts: PresentationParts = {}) => {
  const { slides = [{}], masters = [], notes = [], notesMaster, objects = [], size = [960, 720] } = parts
  const persisted: Uint8Array[] = [...objects]
  const persist = (record: Uint8Array) => persisted.push(record) + 1

  const list = (pages: Page[], instance: number, type: number, firstId: number, masterId: number) => {
    const entries = pages.map((page, index) => {
      const id = page.id ?? firstId + index
      const { layout = 16, flags = 7, notesId = 0, children = [] } = page
      const master = page.masterId ?? masterId
      const info =
        type === RT.Notes
          ? atom(RT.NotesAtom, [u32(master), u16(flags, 0)], { version: 1 })
          : atom(RT.SlideAtom, [u32(layout, 0, 0, master, notesId), u16(flags, 0)], { version: 2 })
      const number = persist(container(type, [info, children]))
      return [atom(RT.SlidePersistAtom, u32(number, 0, 0, id, 0)), page.texts ?? []]
    })
    return pages.length ? container(RT.SlideListWithText, entries, { instance }) : []
  }
  const firstMaster = masters.length ? (masters[0].id ?? 2 ** 31) : 0
  const lists = [
    list(masters, 1, RT.MainMaster, 2 ** 31, 0),
    list(slides, 0, RT.Slide, 256, firstMaster),
    list(notes, 2, RT.Notes, 512, 0),
  ]
  const notesMasterNumber = notesMaster
    ? persist(
        container(RT.Notes, [atom(RT.NotesAtom, [u32(0), u16(notesMaster.flags ?? 7, 0)]), notesMaster.children ?? []]),
      )
    : 0
  const [width, height] = size.map(value => Math.round(value * 6))
  const documentRecord = container(RT.Document, [
    atom(
      RT.DocumentAtom,
      [
        u32(width, height, height, width, 1, 2, notesMasterNumber, 0),
        u16(parts.firstSlideNumber ?? 1, 0),
        u8(0, parts.omitTitlePlace ? 1 : 0, 0, 0),
      ],
      { version: 1 },
    ),
    parts.document ?? [],
    lists,
  ])
  return presentationFile([[documentRecord, ...persisted]], parts)
}

/**
 * A file of several saved states, the oldest first. Each lists the records that it stores anew, the first with number 1;
 * undefined leaves a record as an older state has it.
 */
export const presentationFile = (
  edits: (Uint8Array | undefined)[][],
  { pictures, streams }: Pick<PresentationParts, 'pictures' | 'streams'> = {},
) => {
  const stream: Uint8Array[] = []
  let length = 0
  const write = (record: Uint8Array) => {
    stream.push(record)
    length += record.length
    return length - record.length
  }
  let lastEdit = 0
  for (const records of edits) {
    const entries = records.flatMap((record, index) => (record ? [u32((1 << 20) | (index + 1), write(record))] : []))
    const directory = write(atom(RT.PersistDirectoryAtom, entries))
    lastEdit = write(atom(RT.UserEditAtom, u32(0, 0x03000000, lastEdit, directory, 1, records.length + 1, 0)))
  }
  return compoundFile({
    'PowerPoint Document': concat(stream),
    'Current User': atom(RT.CurrentUserAtom, [u32(20, 0xe391c05f, lastEdit), u16(0, 0x3f4), u8(3, 0, 0, 0)]),
    ...(pictures && { Pictures: pictures }),
    ...streams,
  })
}
