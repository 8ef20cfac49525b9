// Puts a slide together: its background with what master and layout bring, then its own elements in their order.

import { readSchemeColors } from '../../codecs/drawing/color'
import { escapeHtml } from '../../codecs/text/escape'
import { findHiddenShapes, normalizeShapeId } from './animation'
import { renderSlideBackground, slideBackgroundCss } from './background'
import { renderChartFrame } from './chart'
import { renderDiagramFrame } from './diagram'
import { identityOf } from './non-visual'
import { renderObjectFrame } from './object'
import { readSourcePart, type SourcePart, targetOfType } from './package-parts'
import { renderPicture } from './picture'
import { isPlaceholder } from './placeholders'
import { frameCss, readGroupTransform, transformCss } from './placement'
import type { Deck, Scene, SlideContext } from './scene'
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

export const renderNodes = (tree: XmlElement | undefined, scene: Scene) =>
  elementsOf(tree)
    .map(element => renderNode(element, scene))
    .join('')

const usualColorMap = { bg1: 'lt1', tx1: 'dk1', bg2: 'lt2', tx2: 'dk2' }

/** The slide's own map, or its layout's, over the master's. */
const readColorMap = (slide: SourcePart, layout?: SourcePart, master?: SourcePart) => {
  const override = [slide, layout].map(part => childOf(part?.root, 'p:clrMapOvr', 'a:overrideClrMapping')).find(Boolean)
  return { ...usualColorMap, ...childOf(master?.root, 'p:clrMap')?.attributes, ...override?.attributes }
}

const readContext = (deck: Deck, path: string, index: number): SlideContext => {
  const shared = (part: SourcePart | undefined, type: string) => {
    const target = part && targetOfType(part.relationships, type)
    return target ? deck.sharedPart(target) : undefined
  }
  const slide = readSourcePart(deck.archive, path)
  const layout = shared(slide, 'slideLayout')
  const master = shared(layout, 'slideMaster')
  const theme = shared(master, 'theme')
  const colorMap = readColorMap(slide, layout, master)
  return {
    deck,
    number: index + 1,
    displayNumber: deck.firstSlideNumber + index,
    slide,
    layout,
    master,
    theme,
    colorMap,
    palette: readSchemeColors(childOf(theme?.root, 'a:themeElements', 'a:clrScheme'), colorMap),
    hiddenShapes: findHiddenShapes(slide.root),
  }
}

/** One slide as markup. */
export const processSlide = (deck: Deck, path: string, index: number): string => {
  const context = readContext(deck, path, index)
  // An empty slide in its place would pass for the author's.
  if (!context.slide.root) throw new Error('The slide is damaged')
  const { width, height } = deck.size
  const background = deck.background === 'full' ? renderSlideBackground(context) : ''
  const plain = deck.background === 'plain' ? slideBackgroundCss(context) : ''
  const content = renderNodes(childOf(context.slide.root, 'p:cSld', 'p:spTree'), {
    context,
    part: context.slide,
    layer: 'slide',
  })
  return `<div class='slide' data-office-part='${escapeHtml(path)}' style='width:${width}px;height:${height}px;${plain}'>${background}${content}</div>`
}
