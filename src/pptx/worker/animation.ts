// Shapes that a slide's animation takes away in the end. A reader sees the slide as it stands after its last step.

import { childOf, elementsOf, textOf, type XmlElement } from './xml'

const mostElements = 100_000

/**
 * Calls `visit` for an element and everything below it, in document order, sequences that a click on a shape starts left
 * out. `visit` answers false to skip what lies below. Answers false when there is too much to look at.
 */
const walkTimingTree = (root: XmlElement, visit: (element: XmlElement) => boolean | void) => {
  const stack = [root]
  for (let visited = 0; stack.length; visited++) {
    if (visited >= mostElements) return false
    const element = stack.pop()!
    if (element.attributes.nodeType === 'interactiveSeq' || visit(element) === false) continue
    for (const child of elementsOf(element).reverse()) stack.push(child)
  }
  return true
}

const findMainSequence = (slide: XmlElement | undefined) => {
  const root = childOf(slide, 'p:timing', 'p:tnLst')
  const found: XmlElement[] = []
  const finished =
    root &&
    walkTimingTree(root, element => {
      if (element.attributes.nodeType !== 'mainSeq') return true
      found.push(element)
      return false
    })
  return finished && found.length === 1 ? found[0] : undefined
}

/** An id as it is compared: decimal digits without leading zeros. */
export const normalizeShapeId = (id: string | undefined) =>
  /^\d+$/.test(id ?? '') && Number(id) <= 0xffffffff ? String(Number(id)) : undefined

/** What a `p:set` leaves a shape as; undefined for one that does something else. */
const readVisibility = (set: XmlElement): { id: string; value: string | undefined } | undefined => {
  const behavior = childOf(set, 'p:cBhvr')
  const target = childOf(behavior, 'p:tgtEl', 'p:spTgt')
  const id = normalizeShapeId(target?.attributes.spid)
  const names = elementsOf(childOf(behavior, 'p:attrNameLst'), 'p:attrName').map(textOf)
  if (!id || !names.includes('style.visibility')) return undefined
  const value = childOf(set, 'p:to', 'p:strVal')?.attributes.val
  const lasts = /^(?:hold|freeze)$/.test(childOf(behavior, 'p:cTn')?.attributes.fill ?? '')
  const isPlain = lasts && !elementsOf(target).length && Object.keys(target!.attributes).length === 1
  return { id, value: isPlain && (value === 'visible' || value === 'hidden') ? value : undefined }
}

/** Ids of the shapes that the main sequence leaves hidden. Where its outcome isn't certain, nothing is. */
export const findHiddenShapes = (slide: XmlElement | undefined): ReadonlySet<string> => {
  const nothing = new Set<string>()
  const sequence = findMainSequence(slide)
  if (!sequence) return nothing
  let repeats = false
  const finished = walkTimingTree(sequence, ({ attributes }) => {
    repeats ||= attributes.repeatCount !== undefined || attributes.repeatDur !== undefined
  })
  if (!finished || repeats) return nothing

  const final = new Map<string, string | undefined>()
  for (const step of elementsOf(childOf(sequence, 'p:childTnLst'))) {
    const changes = new Map<string, string | undefined>()
    const walked = walkTimingTree(step, element => {
      const change = element.name === 'p:set' ? readVisibility(element) : undefined
      if (!change) return
      // Two outcomes within a step depend on its timing.
      const agrees = !changes.has(change.id) || changes.get(change.id) === change.value
      changes.set(change.id, agrees ? change.value : undefined)
    })
    if (!walked) return nothing
    for (const [id, value] of changes) final.set(id, value)
  }
  return new Set([...final].filter(([, value]) => value === 'hidden').map(([id]) => id))
}
