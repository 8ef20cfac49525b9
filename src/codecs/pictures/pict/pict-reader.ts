/*
 * Walks through the bytes of a picture with one shared position. Each read goes through `advance`,
 * which checks the length, moves the position and gives the place where the value starts. Points,
 * rectangles and colours are built from these reads, so the order of calls has to be the order of
 * the fields in the data.
 */
import { PptError } from '../../binary/errors'

export interface PictPoint {
  x: number
  y: number
}

export interface PictRectangle extends PictPoint {
  width: number
  height: number
}

/** Reads a QuickDraw picture from front to back. Its numbers are big-endian; a read past the end throws. */
export class PictReader {
  private readonly data: Uint8Array
  position: number
  private readonly view: DataView

  constructor(data: Uint8Array, position: number) {
    this.data = data
    this.position = position
    this.view = new DataView(data.buffer, data.byteOffset, data.length)
  }

  get isAtEnd() {
    return this.position >= this.data.length
  }

  /** The next bytes, in place. */
  bytes(length: number) {
    // Arguments are evaluated from left to right, so the position is already the end of the bytes
    // here.
    return this.data.subarray(this.advance(length), this.position)
  }

  skip(length: number) {
    this.advance(length)
  }

  u8() {
    return this.view.getUint8(this.advance(1))
  }

  i8() {
    return this.view.getInt8(this.advance(1))
  }

  u16() {
    return this.view.getUint16(this.advance(2))
  }

  i16() {
    return this.view.getInt16(this.advance(2))
  }

  u32() {
    return this.view.getUint32(this.advance(4))
  }

  point(): PictPoint {
    // The vertical part is stored first.
    const y = this.i16()
    return { x: this.i16(), y }
  }

  rectangle(): PictRectangle {
    const { x, y } = this.point()
    const end = this.point()
    // Stored as two corners, so width and height can come out as zero or negative; callers have to
    // deal with that.
    return { x, y, width: end.x - x, height: end.y - y }
  }

  /** A colour of three 16-bit parts, as 0xRRGGBB. */
  color() {
    // Dividing by 257 takes 0xffff to exactly 255.
    const part = () => Math.round(this.u16() / 257)
    const [red, green, blue] = [part(), part(), part()]
    return (red << 16) | (green << 8) | blue
  }

  private advance(length: number) {
    const start = this.position
    if (start + length > this.data.length) {
      throw new PptError('PICT_TRUNCATED', 'PICT operation exceeds its input', start)
    }
    this.position += length
    return start
  }
}
