// The pictures, videos and sounds of a presentation as addresses of the page. Whoever makes the store releases it.

interface Media {
  mimeType: string
  buffer: ArrayBuffer
}

export const createMediaUrls = ({ Blob, URL }: Window & typeof globalThis) => {
  const pictures = new Map<string, string>()
  const media = new Map<string, { blob: Blob; url?: string }>()

  const urlOf = (id: string) => {
    const record = media.get(id)
    return record && (record.url ??= URL.createObjectURL(record.blob))
  }
  const release = (id: string) => {
    const url = media.get(id)?.url
    if (url) URL.revokeObjectURL(url)
    media.delete(id)
  }

  return {
    addPicture({ id, mimeType, buffer }: Media & { id: number }) {
      pictures.set(String(id), URL.createObjectURL(new Blob([buffer], { type: mimeType })))
    },
    /** Markup or CSS with the pictures' addresses in place of their names. */
    resolvePictures: (text: string) =>
      text.replace(
        /((?:src|href|poster)='|url\()pptx-picture:(\d+)/g,
        (_, before, id) => before + (pictures.get(id) ?? ''),
      ),
    addMedia({ id, mimeType, buffer }: Media & { id: string }) {
      release(id)
      media.set(id, { blob: new Blob([buffer], { type: mimeType }) })
    },
    /** Gives players below an element what they play. */
    attach(root: Element) {
      for (const player of root.querySelectorAll<HTMLMediaElement>('[data-pptx-media-id]')) {
        const url = urlOf(player.dataset.pptxMediaId ?? '')
        if (!url || player.src === url) continue
        player.src = url
        player.load?.()
      }
    },
    /** Markup that stands by itself: pictures lie in it as data, since their addresses end with the page. */
    async embedPictures(markup: string) {
      const urls = [...pictures.values()].filter(url => markup.includes(url))
      const data = new Map(await Promise.all(urls.map(async url => [url, await readDataUrl(url)] as const)))
      return markup.replace(/blob:[^"'&)\s]+/g, url => data.get(url) ?? url)
    },
    release() {
      for (const url of pictures.values()) URL.revokeObjectURL(url)
      pictures.clear()
      for (const id of [...media.keys()]) release(id)
    },
  }
}

const readDataUrl = async (url: string) => {
  const blob = await (await fetch(url)).blob()
  return new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(blob)
  })
}

export type MediaUrls = ReturnType<typeof createMediaUrls>
