// A placeholder on a slide stands in for one of its layout, which stands in for one of the master. What a shape doesn't
// say itself it takes from there.

import { findNonVisual } from './non-visual'
import type { SlideContext } from './scene'
import { childOf, elementsOf, isElement, type XmlElement } from './xml'

export interface Placeholder {
  /** The kind of text it is for; "obj" when the file names none. */
  type: string
  /** The shapes that it stands in for: the layout's, then the master's. */
  models: XmlElement[]
}

interface Slot {
  shape: XmlElement
  type?: string
  index?: string
}

const placeholderElement = (shape: XmlElement) => findNonVisual(shape, 'p:nvPr', 'p:ph')

export const isPlaceholder = (shape: XmlElement) => placeholderElement(shape) !== undefined

const slotsOfTree = (root: XmlElement | undefined): Slot[] =>
  elementsOf(childOf(root, 'p:cSld', 'p:spTree'), 'p:sp').flatMap(shape => {
    const element = placeholderElement(shape)
    return element ? [{ shape, type: element.attributes.type, index: element.attributes.idx }] : []
  })

const slots = new WeakMap<XmlElement, Slot[]>()

const slotsOf = (root: XmlElement | undefined) => {
  if (!root) return []
  let known = slots.get(root)
  if (!known) slots.set(root, (known = slotsOfTree(root)))
  return known
}

/** The master has one place for titles and one for all that a slide is about. */
const masterType = (type: string) =>
  type === 'ctrTitle' || type === 'title' ? 'title' : ['dt', 'ftr', 'sldNum'].includes(type) ? type : 'body'

/** What a shape stands in for; undefined when it is no placeholder. */
export const findPlaceholder = (shape: XmlElement, { layout, master }: SlideContext): Placeholder | undefined => {
  const element = placeholderElement(shape)
  if (!element) return undefined
  const { type, idx } = element.attributes
  const ofLayout = slotsOf(layout?.root)
  const model =
    (idx ? ofLayout.find(slot => slot.index === idx) : undefined) ??
    ofLayout.find(slot => slot.type === type && (type || !slot.index)) ??
    ofLayout.find(slot => type && masterType(slot.type ?? 'obj') === masterType(type) && masterType(type) === 'title')
  const known = type ?? model?.type ?? 'obj'
  const ofMaster = slotsOf(master?.root).find(slot => masterType(slot.type ?? 'obj') === masterType(known))
  return {
    type: known,
    models: [model?.shape, ofMaster?.shape].filter(isElement),
  }
}
