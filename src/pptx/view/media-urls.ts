// The pictures, videos and sounds of a presentation as addresses of the page. Whoever makes the store releases it.

interface Media {
  mimeType: string
  buffer: ArrayBuffer
}

/** An address is made when something first shows it: making one takes milliseconds, and most slides are far away. */
const createUrlStore = ({ Blob, URL }: Window & typeof globalThis) => {
  const records = new Map<string, Media | { url: string }>()
  const remove = (id: string) => {
    const record = records.get(id)
    if (record && 'url' in record) URL.revokeObjectURL(record.url)
    records.delete(id)
  }
  return {
    add(id: string, media: Media) {
      remove(id)
      records.set(id, media)
    },
    get(id: string) {
      const record = records.get(id)
      if (!record || 'url' in record) return record?.url
      const url = URL.createObjectURL(new Blob([record.buffer], { type: record.mimeType }))
      // The bytes lie behind the address now.
      records.set(id, { url })
      return url
    },
    clear() {
      for (const id of [...records.keys()]) remove(id)
    },
  }
}

export const createMediaUrls = (view: Window & typeof globalThis) => {
  const pictures = createUrlStore(view)
  const media = createUrlStore(view)

  return {
    addPicture: ({ id, ...picture }: Media & { id: number }) => pictures.add(String(id), picture),
    /** Markup or CSS with the pictures' addresses in place of their names. */
    resolvePictures: (text: string) =>
      text.replace(
        /((?:src|href|poster)='|url\()pptx-picture:(\d+)/g,
        (_, before, id) => before + (pictures.get(id) ?? ''),
      ),
    addMedia: ({ id, ...played }: Media & { id: string }) => media.add(id, played),
    /** Gives players below an element what they play. */
    attach(root: Element) {
      for (const player of root.querySelectorAll<HTMLMediaElement>('[data-pptx-media-id]')) {
        const url = media.get(player.dataset.pptxMediaId ?? '')
        if (!url || player.src === url) continue
        player.src = url
        player.load?.()
      }
    },
    release() {
      pictures.clear()
      media.clear()
    },
  }
}
