/** Whether a node is such an element. The page may have mounted the viewer in another window, whose classes differ. */
export const isElement = <Name extends keyof HTMLElementTagNameMap>(
  node: unknown,
  name: Name,
): node is HTMLElementTagNameMap[Name] => (node as Partial<Element> | null)?.localName === name

/** Names an element for styles from outside the shadow root. */
export const addPart = (element: Element, ...names: string[]) => {
  if (element.part) return element.part.add(...names)
  const known = (element.getAttribute('part') ?? '').split(/\s+/).filter(Boolean)
  element.setAttribute('part', [...new Set([...known, ...names])].join(' '))
}

const label = <Labelled extends HTMLElement>(element: Labelled, text: string) => {
  element.textContent = element.title = text
  element.setAttribute('aria-label', text)
  addPart(element, 'button')
  return element
}

export const createToolbarButton = (page: Document, text: string, className: string, action: () => unknown) => {
  const button = page.createElement('button')
  button.type = 'button'
  button.className = className
  button.addEventListener('click', () => void action())
  return label(button, text)
}

export const createReadonlyZoomMeter = (page: Document, text: string, className: string) => {
  const meter = page.createElement('span')
  meter.className = `${className} paxel-web-zoom-meter--readonly`
  return label(meter, text)
}

export const createPart = (page: Document, className: string, part: string) => {
  const element = page.createElement('div')
  element.className = className
  addPart(element, part)
  return element
}
