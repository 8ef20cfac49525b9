// The shape tree of a slide, its layout or its master: each element goes to whoever draws its kind, groups to their content.

import { normalizeShapeId } from './animation'
import { renderChartFrame } from './chart'
import { renderDiagramFrame } from './diagram'
import { identityOf } from './non-visual'
import { renderObjectFrame } from './object'
import { renderPicture } from './picture'
import { isPlaceholder } from './placeholders'
import { frameCss, readGroupTransform, transformCss } from './placement'
import type { Scene } from './scene'
import { renderShape } from './shape'
import { renderTableFrame } from './table'
import { childOf, elementsOf, isTrueFlag, type XmlElement } from './xml'

const isHidden = (element: XmlElement, { layer, context }: Scene) => {
  const { id: ownId, hidden } = identityOf(element)
  const id = normalizeShapeId(ownId)
  return isTrueFlag(hidden) || (layer === 'slide' && id !== undefined && context.hiddenShapes.has(id))
}

const renderGraphicFrame = (frame: XmlElement, scene: Scene): string => {
  const data = childOf(frame, 'a:graphic', 'a:graphicData')
  if (!data) return ''
  switch (data.attributes.uri?.replace(/^.*\/(?=\w+$)/, '')) {
    case 'table':
      return renderTableFrame(frame, data, scene)
    case 'chart':
      return renderChartFrame(frame, data, scene)
    case 'diagram':
      return renderDiagramFrame(frame, data, scene)
    case 'ole':
    case 'oleObject':
      return renderObjectFrame(frame, data, scene)
    default:
      return ''
  }
}

const renderGroup = (group: XmlElement, scene: Scene): string => {
  const properties = childOf(group, 'p:grpSpPr')
  const transform = readGroupTransform(childOf(properties, 'a:xfrm'), scene.group)
  const inside: Scene = {
    ...scene,
    group: transform ?? scene.group,
    groupProperties: properties && childOf(properties, 'a:grpFill') ? scene.groupProperties : properties,
  }
  const content = renderNodes(group, inside)
  if (!content || !transform) return content
  return `<div class='block group' style='${frameCss(transform)}${transformCss(transform)}'>${content}</div>`
}

/** One element of a shape tree as markup; empty for what isn't shown. */
const renderNode = (element: XmlElement, scene: Scene): string => {
  if (isHidden(element, scene)) return ''
  // A slide brings what the placeholders of its layout and master are for.
  if ((scene.layer === 'layout' || scene.layer === 'master') && isPlaceholder(element)) return ''
  switch (element.name) {
    case 'p:sp':
    case 'p:cxnSp':
      return renderShape(element, scene)
    case 'p:pic':
      return renderPicture(element, scene)
    case 'p:graphicFrame':
      return renderGraphicFrame(element, scene)
    case 'p:grpSp':
      return renderGroup(element, scene)
    default:
      return ''
  }
}

/** Draws what stands in a shape tree or a group, in its order. */
export const renderNodes = (tree: XmlElement | undefined, scene: Scene) =>
  elementsOf(tree)
    .map(element => renderNode(element, scene))
    .join('')
