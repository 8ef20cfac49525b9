// Pictures that a document shows again and again, such as those of a slide master, stand once in its copy.

/** Takes the place of a picture that a style shows. */
const blank = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg"/>')}`

/** The `blob:` address of a picture that an element could as well get from a style sheet, stretched over its own box. */
const pictureOf = (element: HTMLElement) => {
  const { width, height, objectFit, backgroundImage } = element.style
  if (element.localName !== 'img') return /^url\("(blob:[^"]*)"\)$/.exec(backgroundImage)?.[1]
  return width && height && !objectFit && !backgroundImage ? (element.getAttribute('src') ?? undefined) : undefined
}

/** Moves each picture that several elements show into one rule for all of them. */
export const sharePictures = (root: Element) => {
  const holders = new Map<string, HTMLElement[]>()
  for (const element of root.querySelectorAll<HTMLElement>('img[src^="blob:"],[style*="blob:"]')) {
    const url = pictureOf(element)
    if (!url) continue
    const others = holders.get(url)
    if (others) others.push(element)
    else holders.set(url, [element])
  }
  const shared = [...holders].filter(([, elements]) => elements.length > 1)
  const rules = shared.map(([url, elements], index) => {
    for (const element of elements) {
      element.dataset.viewerPicture = String(index)
      if (element.localName === 'img') {
        element.setAttribute('src', blank)
        element.style.backgroundSize = '100% 100%'
      } else element.style.backgroundImage = ''
    }
    return `[data-viewer-picture="${index}"]{background-image:url("${url}")!important}`
  })
  const style = root.ownerDocument.createElement('style')
  style.textContent = rules.join('\n')
  if (rules.length) root.querySelector('head')!.append(style)
}
