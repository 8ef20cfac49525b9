import { base64Length, writeBase64 } from './base64'

const encoder = new TextEncoder()

/** Texts, and bytes that are to be written as Base64. */
export type Utf8Part = string | Uint8Array

/** UTF-8 that grows as text is appended, without ever holding the whole text. */
export class Utf8Writer {
  length = 0
  private bytes = new Uint8Array(1024)

  /** Appends the parts when they take at most so many bytes; otherwise nothing changes and the answer is false. */
  append(parts: readonly Utf8Part[], room: number) {
    const start = this.length
    const limit = start + room
    const fits = parts.every(part =>
      typeof part === 'string' ? this.appendText(part, limit) : this.appendBase64(part, limit),
    )
    if (!fits) this.length = start
    return fits
  }

  private appendText(text: string, limit: number) {
    for (let read = 0; read < text.length; ) {
      // No character takes less than a byte for each of its UTF-16 units.
      const least = this.length + text.length - read
      if (least > limit) return false
      this.reserve(least + 3)
      const step = encoder.encodeInto(read ? text.slice(read) : text, this.bytes.subarray(this.length))
      read += step.read
      this.length += step.written
    }
    return this.length <= limit
  }

  private appendBase64(bytes: Uint8Array, limit: number) {
    const end = this.length + base64Length(bytes.length)
    if (end > limit) return false
    this.reserve(end)
    writeBase64(bytes, this.bytes.subarray(this.length))
    this.length = end
    return true
  }

  /** What has been written; valid until more is. */
  written() {
    return this.bytes.subarray(0, this.length)
  }

  private reserve(capacity: number) {
    if (capacity <= this.bytes.length) return
    const grown = new Uint8Array(Math.max(capacity, this.bytes.length * 2))
    grown.set(this.written())
    this.bytes = grown
  }
}

/** One UTF-8 document of texts and of what writers hold. */
export const joinUtf8 = (...parts: (string | Utf8Writer)[]) => {
  const encoded = parts.map(part => (typeof part === 'string' ? encoder.encode(part) : part.written()))
  const document = new Uint8Array(encoded.reduce((length, { length: more }) => length + more, 0))
  let end = 0
  for (const part of encoded) {
    document.set(part, end)
    end += part.length
  }
  return document
}
