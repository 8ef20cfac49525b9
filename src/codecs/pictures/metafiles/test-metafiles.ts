// Small metafiles for the tests.

import type { ConvertedMetafile } from './vector-svg'

const concat = (parts: Uint8Array[]) => Uint8Array.from(Buffer.concat(parts))

/** 16-bit words; a number above 65,535 takes two. */
const words = (values: number[]) => {
  const data = new DataView(new ArrayBuffer(values.length * 4))
  let at = 0
  for (const value of values) {
    if (value > 0xffff) data.setUint32(at, value, true)
    else data.setInt16(at, value, true)
    at += value > 0xffff ? 4 : 2
  }
  return new Uint8Array(data.buffer, 0, at)
}

const long = (value: number) => [value & 0xffff, value >>> 16]

export const wmfRecord = (type: number, ...parameters: (number | Uint8Array)[]) => {
  const body = concat(parameters.map(part => (typeof part === 'number' ? words([part]) : part)))
  const length = Math.ceil(body.length / 2) + 3
  return concat([words([...long(length), type]), body, new Uint8Array(body.length % 2)])
}

interface WmfOptions {
  /** Left, top, right, bottom of a placeable header. */
  box?: number[]
  objects?: number
}

export const wmf = (records: Uint8Array[], { box, objects = 8 }: WmfOptions = {}) => {
  const placeable = box ? words([0xcdd7, 0x9ac6, 0, ...box, 1440, 0, 0, 0]) : new Uint8Array()
  return concat([placeable, words([1, 9, 0x300, 0, 0, objects, 0, 0, 0]), ...records])
}

/** An EMF record of 32-bit values and bytes. */
export const emfRecord = (type: number, ...parameters: (number | Uint8Array)[]) => {
  const body = concat(
    parameters.map(part => (typeof part === 'number' ? new Uint8Array(Int32Array.of(part).buffer) : part)),
  )
  const padding = -body.length & 3
  return concat(
    [Uint32Array.of(type, 8 + body.length + padding), body, new Uint8Array(padding)].map(
      part => new Uint8Array(part.buffer),
    ),
  )
}

/**
 * An EMF with the bounds 0, 0, 100, 50 unless told otherwise. A frame is in hundredths of a millimetre, of which a device
 * unit has 25.
 */
export const emf = (records: Uint8Array[], { box = [0, 0, 100, 50], frame = [0, 0, 0, 0], handles = 8 } = {}) => {
  const device = [1000, 1000, 250, 250]
  const header = emfRecord(1, ...box, ...frame, ...new Array(4).fill(0), handles, ...new Array(3).fill(0), ...device)
  return concat([header, ...records])
}

export const emfEnd = emfRecord(14, 0, 0, 0)

/** A 32-bit float as the record functions take it. */
export const float = (value: number) => new Uint8Array(Float32Array.of(value).buffer)

/** What is drawn: the elements of a converted metafile, definitions first. */
export const drawing = (converted: ConvertedMetafile | null) =>
  new TextDecoder()
    .decode(converted?.bytes)
    .replace(/^<\?xml.*\n<svg .*\n/, '')
    .replace(/\n<\/svg>$/, '')

/** The code of the error that a call throws. */
export const errorCode = (call: () => unknown) => {
  try {
    call()
  } catch (error) {
    return (error as { code?: string }).code
  }
}
