// Files and objects that lie in a Word 97–2003 document, each in a storage of its own.

import { BinaryReader } from '../../codecs/binary/binary'
import type { DirectoryEntry, WordCompoundFile } from '../../codecs/packages/tolerant-compound-file'
import { type AttachmentAsset, createAttachment, type ImageAsset } from './assets'
import type { PictureResolver } from './inlines'
import { readPictureAsset, type WordBinaryParseOptions } from './pictures'
import { slugify } from './slugify'

const STORAGE = 1

const mimeTypes: Record<string, string> = {
  doc: 'application/msword',
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  xls: 'application/vnd.ms-excel',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  ppt: 'application/vnd.ms-powerpoint',
  pptx: 'application/vnd.openxmlformats-officedocument.presentationml.presentation',
  pdf: 'application/pdf',
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  bmp: 'image/bmp',
  zip: 'application/zip',
  txt: 'text/plain',
}

const mimeFromFileName = (name: string) =>
  new Map(Object.entries(mimeTypes)).get(/\.([a-z]+)$/i.exec(name)?.[1].toLowerCase() ?? '') ??
  'application/octet-stream'

interface NativeFile {
  label: string
  originalPath: string
  bytes: Uint8Array
}

/** The name of a packed file in Unicode, as newer programs write it behind the file, after another one; perhaps empty. */
const readWideName = (reader: BinaryReader, start: number) => {
  const at = start + 4 + reader.u32(start) * 2
  return reader.utf16le(at + 4, reader.u32(at) * 2)
}

/** Reads names that each end in a zero, and then the file. The usual layout has two numbers before the last name. */
const readNative = (stream: Uint8Array, start: number, isUsual: boolean): NativeFile | undefined => {
  const reader = new BinaryReader(stream)
  let at = start
  const nextName = () => {
    const end = stream.indexOf(0, at)
    const name = reader.latin1(at, end - at)
    at = end < 0 ? stream.length : end + 1
    return name
  }
  const [label, originalPath] = [nextName(), nextName()]
  if (isUsual) at += 8
  nextName()
  const size = reader.u32(at)
  const bytes = reader.slice(at + 4, size)
  return bytes.length ? { label: readWideName(reader, at + 4 + size) || label, originalPath, bytes } : undefined
}

/** A packed file (OLE1 native data); undefined when the stream holds none. */
const readOle10Native = (stream: Uint8Array) =>
  readNative(stream, 6, true) ?? readNative(stream, 4, false) ?? readNative(stream, 6, false)

const readAttachment = (file: WordCompoundFile, storage: DirectoryEntry) => {
  const streams = new Map(file.listChildren(storage).map(entry => [entry.name.toLowerCase(), entry]))
  const read = (name: string) => {
    const entry = streams.get(name)
    return entry && file.getStream(entry)
  }
  const stream = read('\x01ole10native')
  const native = stream && readOle10Native(stream)
  if (native) {
    const name = native.label || native.originalPath.split(/[\\/]/).pop() || `${storage.name}.bin`
    return createAttachment(native.bytes, mimeFromFileName(name), name, 'asset-ole')
  }
  const content = read('package') ?? read('contents') ?? read('content')
  const name = `${slugify(storage.name)}.bin`
  return content && createAttachment(content, mimeFromFileName(name), name, 'asset-pkg')
}

/** All that a document's assets may take together. */
const mostBytes = 256 * 1024 * 1024

/** Finds the pictures and files of a document as its text asks for them. */
export const createAssets = (file: WordCompoundFile, data: Uint8Array, options: WordBinaryParseOptions) => {
  const pool = new Map(
    file
      .listChildren('/ObjectPool')
      .filter(({ objectType }) => objectType === STORAGE)
      .map(storage => [storage.name, storage]),
  )
  const attachments = new Map<string, AttachmentAsset | undefined>()
  const pictures = new Map<number, ImageAsset | AttachmentAsset | undefined>()
  const shown = new Set<AttachmentAsset>()
  const assets: (ImageAsset | AttachmentAsset)[] = []
  let room = mostBytes

  const withinRoom = <Asset extends ImageAsset | AttachmentAsset>(asset: Asset | undefined) => {
    room -= asset?.bytes.length ?? 0
    return room > 0 ? asset : undefined
  }
  const attachmentIn = (name: string) => {
    const storage = pool.get(name)
    if (!storage || attachments.has(name)) return attachments.get(name)
    let attachment: AttachmentAsset | undefined
    try {
      attachment = withinRoom(readAttachment(file, storage))
    } catch {
      // A damaged object is missing alone.
    }
    attachments.set(name, attachment)
    return attachment
  }
  const objectAt = (offset: number) => {
    const hex = offset.toString(16)
    const name = [`_${offset}`, `_${hex}`, `_${hex.toUpperCase()}`].find(key => pool.has(key))
    return name === undefined ? undefined : attachmentIn(name)
  }

  const find: PictureResolver = ({ pictureOffset: offset, ole2, object, data: isData }) => {
    if (offset === undefined) return undefined
    const attachment = objectAt(offset)
    if (attachment && (ole2 || object || isData)) return attachment
    // What such a character points at are the settings of a field.
    if (isData) return undefined
    const picture = withinRoom(readPictureAsset(data, offset, options))
    const isRaw = picture?.mime === 'application/octet-stream'
    return picture && !isRaw ? picture : (attachment ?? picture)
  }

  return {
    assets,
    resolvePicture: (state => {
      const { pictureOffset } = state
      if (pictureOffset === undefined || pictures.has(pictureOffset)) return pictures.get(pictureOffset!)
      const found = find(state)
      pictures.set(pictureOffset, found)
      if (found) assets.push(found)
      if (found?.type === 'attachment') shown.add(found)
      return found
    }) as PictureResolver,

    /** The files that no place in the text has shown. */
    takeOthers() {
      const others = [...pool.keys()].map(attachmentIn).filter((item): item is AttachmentAsset => Boolean(item))
      const left = others.filter(item => !shown.has(item))
      assets.push(...left)
      return left
    },
  }
}
