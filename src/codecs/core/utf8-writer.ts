const encoder = new TextEncoder()

/** UTF-8 that grows as text is appended, without ever holding the whole text. */
export class Utf8Writer {
  length = 0
  private bytes = new Uint8Array(1024)

  /** Appends the text when it takes at most so many bytes; otherwise nothing changes and the answer is false. */
  append(text: string, room: number) {
    const limit = this.length + room
    let end = this.length
    for (let read = 0; read < text.length; ) {
      // No character takes less than a byte for each of its UTF-16 units.
      const least = end + text.length - read
      if (least > limit) return false
      this.reserve(least + 3)
      const step = encoder.encodeInto(read ? text.slice(read) : text, this.bytes.subarray(end))
      read += step.read
      end += step.written
    }
    if (end > limit) return false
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
