// Turns the worker's records into elements.

import type { PageElement, PageNode } from '../model'

const namespaces: Record<string, string> = {
  svg: 'http://www.w3.org/2000/svg',
  math: 'http://www.w3.org/1998/Math/MathML',
}

export interface BuiltTabs {
  paragraph: HTMLElement
  tabs: NonNullable<PageElement['tabs']>
}

/** What is left to do once the elements stand on the page. */
export interface UnfinishedElements {
  tabs: BuiltTabs[]
  webPages: { holder: HTMLElement; bytes: Uint8Array }[]
}

/** Builds the element of a record with all that it holds. Nothing is parsed as markup here. */
export const buildElement = (
  record: PageElement,
  page: Document,
  pictureUrl: (id: number) => string | undefined,
  unfinished: UnfinishedElements,
) => {
  const build = (
    { tag, attributes, children, picture, tabs, webPage }: PageElement,
    outer: string | undefined,
  ): Element => {
    const namespace = namespaces[tag] ?? outer
    const element = namespace ? page.createElementNS(namespace, tag) : page.createElement(tag)
    for (const name in attributes) element.setAttribute(name, attributes[name])
    if (picture !== undefined) element.setAttribute('src', pictureUrl(picture) ?? '')
    for (const child of children ?? []) element.append(buildNode(child, namespace))
    if (tabs) unfinished.tabs.push({ paragraph: element as HTMLElement, tabs })
    if (webPage) unfinished.webPages.push({ holder: element as HTMLElement, bytes: webPage })
    return element
  }
  const buildNode = (node: PageNode, namespace?: string) => (typeof node === 'string' ? node : build(node, namespace))
  return build(record, undefined)
}
