import { childOf, elementsOf, type XmlElement } from './xml'

/** What an element says about itself besides its looks, below `p:nvSpPr`, `p:nvPicPr` and the like. */
export const findNonVisual = (element: XmlElement, ...path: string[]) =>
  childOf(
    elementsOf(element).find(({ name }) => name.startsWith('p:nv')),
    ...path,
  )

/** The attributes of its `p:cNvPr`: id, name, description and whether it is hidden. */
export const identityOf = (element: XmlElement): XmlElement['attributes'] =>
  findNonVisual(element, 'p:cNvPr')?.attributes ?? {}
