// What a slide takes over from its masters.

import type { PptPresentation, PptShape, PptSlide } from '../model/types'
import { isHeaderFooter } from './fields'

const placeholderTypes = (shapes: readonly PptShape[]): number[] =>
  shapes.flatMap(({ placeholder, children }) => [
    ...(placeholder ? [placeholder.type] : []),
    ...placeholderTypes(children ?? []),
  ])

/** What a master lends: everything but placeholders, of which only headers and footers show, where nobody has his own. */
const lentShapes = (shapes: readonly PptShape[], covered: ReadonlySet<number>): PptShape[] =>
  shapes
    .filter(({ placeholder }) => !placeholder || (isHeaderFooter(placeholder.type) && !covered.has(placeholder.type)))
    .map(shape => (shape.children ? { ...shape, children: lentShapes(shape.children, covered) } : shape))

/** A slide's masters, nearest first; one that is missing or comes again ends them. */
export const masterChain = (presentation: PptPresentation, slide: PptSlide) => {
  const masters: PptSlide[] = []
  for (let next: PptSlide | undefined = slide; next; ) {
    const id: number | undefined = next.masterId
    next = id === undefined ? undefined : presentation.masters.find(master => master.id === id)
    if (!next || masters.includes(next)) break
    masters.push(next)
  }
  return masters
}

/** All that a slide shows, back to front. */
export const composedShapes = (presentation: PptPresentation, slide: PptSlide) => {
  if (slide.showMasterShapes === false) return slide.shapes
  const covered = new Set(placeholderTypes(slide.shapes))
  const layers = [slide.shapes]
  for (const master of masterChain(presentation, slide)) {
    layers.unshift(lentShapes(master.shapes, covered))
    for (const type of placeholderTypes(master.shapes)) covered.add(type)
    if (master.showMasterShapes === false) break
  }
  return layers.flat()
}
