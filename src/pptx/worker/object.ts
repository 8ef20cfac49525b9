// Objects of other programs, such as a sheet in a slide. What shows is the picture that was stored of them: newer files
// keep it with the object, older ones in a separate drawing that knows the object's shape.

import { escapeHtml } from '../../codecs/text/escape'
import { readSourcePart, targetOfType } from './package-parts'
import { renderPicture } from './picture'
import { frameCss, readFrame } from './placement'
import type { Scene } from './scene'
import { childOf, findElements, type XmlElement } from './xml'

/** The picture in the old kind of drawing, by the id of the object's shape. */
const findDrawnPicture = (shapeId: string, { part, context }: Scene) => {
  const path = targetOfType(part.relationships, 'vmlDrawing')
  const drawing = path ? readSourcePart(context.deck.archive, path) : undefined
  const shape =
    drawing?.root &&
    findElements(drawing.root, 'v:shape').find(({ attributes }) => (attributes['o:spid'] ?? attributes.id) === shapeId)
  const id = childOf(shape, 'v:imagedata')?.attributes['o:relid']
  const picture = drawing?.relationships.get(id ?? '')
  return picture && !picture.isExternal ? context.deck.pictures.find(picture.target) : undefined
}

/** The stored picture of an embedded object; empty without one. */
export const renderObjectFrame = (frame: XmlElement, data: XmlElement, scene: Scene): string => {
  const picture = findElements(data, 'p:pic').pop()
  if (picture) return renderPicture(picture, scene)
  const object = findElements(data, 'p:oleObj').pop()
  const place = readFrame(childOf(frame, 'p:xfrm'), scene.group)
  const url = object?.attributes.spid && findDrawnPicture(object.attributes.spid, scene)
  if (!place || !url) return ''
  const name = escapeHtml(object.attributes.name ?? '')
  return `<div class='block' style='${frameCss(place)}'><img src='${url}' alt='${name}' style='width:100%;height:100%'/></div>`
}
