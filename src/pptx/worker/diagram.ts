// Diagrams are shown as the drawing that was stored of them. What has to be found out is where the text of some shapes
// goes, which only the diagram's layout says: see diagram-text.ts.

import { compositeTextFrames } from './diagram-text'
import { readSourcePart, type SourcePart, targetOfType } from './package-parts'
import { frameCss, readFrame } from './placement'
import type { Scene } from './scene'
import { renderShape } from './shape'
import { childOf, elementsOf, findElements, type XmlElement } from './xml'

/** The stored drawing that belongs to a diagram's data: the data name its relationship. */
const findDrawing = (data: SourcePart | undefined, { part, context }: Scene): SourcePart | undefined => {
  const extension = data?.root && findElements(data.root, 'p:dataModelExt')[0]
  const named = part.relationships.get(extension?.attributes.relId ?? '')
  const path = named?.type === 'diagramDrawing' ? named.target : targetOfType(part.relationships, 'diagramDrawing')
  return path ? readSourcePart(context.deck.archive, path) : undefined
}

/** A diagram as its stored drawing; empty inside when there is none. */
export const renderDiagramFrame = (frame: XmlElement, graphic: XmlElement, scene: Scene): string => {
  const { archive } = scene.context.deck
  const ids = childOf(graphic, 'dgm:relIds')?.attributes
  const readRelated = (id: string | undefined) => {
    const entry = scene.part.relationships.get(id ?? '')
    if (!entry) throw new Error('A diagram names a part that its slide lacks')
    return readSourcePart(archive, entry.target)
  }
  const data = readRelated(ids?.['r:dm'])
  const layout = readRelated(ids?.['r:lo'])
  const place = readFrame(childOf(frame, 'p:xfrm'), scene.group)
  const drawing = findDrawing(data, scene)
  if (!place || !drawing) return ''
  const shapes = elementsOf(childOf(drawing.root, 'p:spTree'), 'p:sp')
  const textFrames = compositeTextFrames(shapes, data.root, layout.root)
  const inside: Scene = { ...scene, part: drawing, layer: 'diagram', group: undefined }
  const content = shapes.map(shape => renderShape(shape, inside, textFrames.get(shape.attributes.modelId))).join('')
  return `<div class='block diagram-content' style='${frameCss(place)}'>${content}</div>`
}
