// Slides place a JPEG picture by its stored pixels, but a web view turns it as its Exif data ask for. So the orientation
// in the data is set to "as stored".

interface OrientationValue {
  offset: number
  littleEndian: boolean
  orientation: number
}

const orientationTag = 274

const readTiffHeader = (view: DataView, start: number, end: number): OrientationValue | undefined => {
  const order = view.getUint16(start)
  const littleEndian = order === 0x4949
  if ((!littleEndian && order !== 0x4d4d) || view.getUint16(start + 2, littleEndian) !== 42) return undefined
  const directory = start + view.getUint32(start + 4, littleEndian)
  if (directory + 2 > end) return undefined
  const count = view.getUint16(directory, littleEndian)
  for (let entry = directory + 2; entry + 12 <= Math.min(end, directory + 2 + count * 12); entry += 12) {
    if (view.getUint16(entry, littleEndian) !== orientationTag) continue
    const isShort = view.getUint16(entry + 2, littleEndian) === 3 && view.getUint32(entry + 4, littleEndian) >= 1
    return isShort
      ? { offset: entry + 8, littleEndian, orientation: view.getUint16(entry + 8, littleEndian) }
      : undefined
  }
  return undefined
}

/** Where the Exif data of a JPEG hold its orientation; undefined when they don't. */
const findExifOrientation = (bytes: Uint8Array): OrientationValue | undefined => {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  if (bytes.length < 4 || view.getUint16(0) !== 0xffd8) return undefined
  let at = 2
  while (at + 4 <= bytes.length) {
    if (bytes[at] !== 0xff) {
      at++
      continue
    }
    const marker = bytes[at + 1]
    at += 2
    if (marker === 0xd9 || marker === 0xda) return undefined
    if (marker <= 0x01 || (marker >= 0xd0 && marker <= 0xd7)) continue
    const end = at + view.getUint16(at)
    if (end < at + 2 || end > bytes.length) return undefined
    const isExif = marker === 0xe1 && end - at >= 16 && view.getUint32(at + 2) === 0x45786966 && !view.getUint16(at + 6)
    const found = isExif && readTiffHeader(view, at + 8, end)
    if (found) return found
    at = end
  }
  return undefined
}

/** The picture with orientation 1, and the orientation that it had. The input stays as it is. */
export const resetJpegOrientation = (bytes: Uint8Array) => {
  const found = findExifOrientation(bytes)
  const orientation = found?.orientation || 1
  if (!found || orientation < 2 || orientation > 8) return { bytes, orientation }
  const copy = bytes.slice()
  new DataView(copy.buffer).setUint16(found.offset, 1, found.littleEndian)
  return { bytes: copy, orientation }
}
