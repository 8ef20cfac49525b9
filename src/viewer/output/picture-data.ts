// Pictures that a copy can carry: as pixels in a data URL, whatever they were before.

/** Longest sides to try until the picture is small enough. */
const sides = [1600, 800, 400]
/** A style may carry somewhat more, but not once it is written as an address. */
const mostCharacters = 600_000

/** Whether an address holds pixels, and not too many for a style to carry. */
export const isSmallPicture = (address: string) =>
  address.length <= mostCharacters && /^data:image\/(?:avif|bmp|gif|jpeg|png|webp|x-icon);/i.test(address)

const draw = (picture: HTMLImageElement, longest: number) => {
  const { naturalWidth, naturalHeight, ownerDocument } = picture
  const canvas = ownerDocument.createElement('canvas')
  const scale = longest / Math.max(naturalWidth, naturalHeight, 1)
  canvas.width = Math.max(1, Math.round(naturalWidth * scale))
  canvas.height = Math.max(1, Math.round(naturalHeight * scale))
  canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height)
  return canvas.toDataURL('image/png')
}

/** The picture at an address of the page (`data:` or `blob:`) as a PNG. Rejects when it can't be drawn. */
export const drawAsPng = async (address: string, page: Document) => {
  const picture = page.createElement('img')
  picture.src = address
  await picture.decode()
  let drawn = ''
  for (const side of sides) {
    drawn = draw(picture, side)
    if (drawn.length <= mostCharacters) break
  }
  return drawn
}

/** What a data URL holds, or undefined when it is broken. Pages may forbid fetching it. */
export const blobOfDataUrl = (url: string) => {
  const [, type = '', base64, data = ''] = /^data:([^,;]*)[^,]*?(;base64)?,([\s\S]*)$/i.exec(url) ?? []
  try {
    const text = decodeURIComponent(data)
    return new Blob([base64 ? Uint8Array.from(atob(text), sign => sign.charCodeAt(0)) : text], { type })
  } catch {
    return undefined
  }
}
