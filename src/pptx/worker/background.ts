// What stands behind a slide's own elements.

import { type Fill, fillCss, readFill, readFillReference } from './fill'
import type { SourcePart } from './package-parts'
import { pictureEffectsCss } from './picture-effects'
import type { Scene, SlideContext } from './scene'
import { renderNodes } from './shape-tree'
import { childOf } from './xml'

/**
 * The scene names the part that the background was found in, which may be the layout or master
 * rather than the slide. A fill given directly wins over a reference, and undefined lets the
 * caller try the next part.
 */
const readPartBackground = (part: SourcePart, layer: Scene['layer'], context: SlideContext): Fill | undefined => {
  const background = childOf(part.root, 'p:cSld', 'p:bg')
  const scene: Scene = { context, part, layer }
  return readFill(childOf(background, 'p:bgPr'), scene) ?? readFillReference(childOf(background, 'p:bgRef'), scene)
}

/** The slide's own background, else its layout's, else its master's. */
const readSlideBackground = (context: SlideContext) => {
  const { slide, layout, master } = context
  return (
    readPartBackground(slide, 'slide', context) ??
    (layout && readPartBackground(layout, 'layout', context)) ??
    (master && readPartBackground(master, 'master', context))
  )
}

export const slideBackgroundCss = (context: SlideContext) => fillCss(readSlideBackground(context))

const isOff = (value: string | undefined) => value === '0' || value === 'false'

/**
 * The slide's own attribute decides, and the layout's counts only when the slide has none. With
 * neither, the value is undefined, which isn't off, so the shapes are shown.
 */
const showsMasterShapes = ({ slide, layout }: SlideContext) =>
  !isOff(slide.root?.attributes.showMasterSp ?? layout?.root?.attributes.showMasterSp)

/** The background with the shapes that master and layout put on every slide. */
export const renderSlideBackground = (context: SlideContext): string => {
  const { layout, master, deck } = context
  // Read once, so that the CSS and the picture effects below belong to the same fill.
  const fill = readSlideBackground(context)
  const css = fillCss(fill)
  const effects = fill?.kind === 'picture' ? fill.effects : undefined
  const look = effects ? pictureEffectsCss(effects) : ''
  // A missing part, or one whose shapes give no markup, adds no wrapper element.
  const layer = (part: SourcePart | undefined, name: 'master' | 'layout') => {
    const nodes = part && renderNodes(childOf(part.root, 'p:cSld', 'p:spTree'), { context, part, layer: name })
    return nodes ? `<div class='pptx-${name}-layer'>${nodes}</div>` : ''
  }
  // Without CSS for the fill there is no backdrop, and the definitions of its effects are left out
  // with it.
  const backdrop = css && `${effects?.definitions ?? ''}<div class='pptx-backdrop' style='${css}${look}'></div>`
  // The master's shapes come first in the markup, so that the layout's are painted over them. The
  // switch concerns the master alone; the layout's shapes stay.
  const shapes = (showsMasterShapes(context) ? layer(master, 'master') : '') + layer(layout, 'layout')
  const size = `width:${deck.size.width}px;height:${deck.size.height}px;`
  return `<div class='slide-background' style='${size}'>${backdrop}${shapes}</div>`
}
