// Puts a slide together: its background with what master and layout bring, then its own elements in their order.

import { readSchemeColors } from '../../codecs/drawing/color'
import { escapeHtml } from '../../codecs/text/escape'
import { findHiddenShapes } from './animation'
import { renderSlideBackground, slideBackgroundCss } from './background'
import { readSourcePart, type SourcePart, targetOfType } from './package-parts'
import type { Deck, SlideContext } from './scene'
import { renderNodes } from './shape-tree'
import { childOf } from './xml'

/**
 * Turns one slide of a deck into a div of markup. The slide leads to its layout, that to its
 * master and that to the theme; color map and palette are worked out from these and kept with them
 * in one context. Background and shapes are both rendered from that context, so it has to be
 * complete before either starts.
 */
const usualColorMap = { bg1: 'lt1', tx1: 'dk1', bg2: 'lt2', tx2: 'dk2' }

/** The slide's own map, or its layout's, over the master's. */
const readColorMap = (slide: SourcePart, layout?: SourcePart, master?: SourcePart) => {
  const override = [slide, layout].map(part => childOf(part?.root, 'p:clrMapOvr', 'a:overrideClrMapping')).find(Boolean)
  // Merged name by name, later ones winning: a master that maps only bg1 to dk1 changes bg1 and
  // leaves tx1 at dk1. A missing part spreads nothing.
  return { ...usualColorMap, ...childOf(master?.root, 'p:clrMap')?.attributes, ...override?.attributes }
}

const readContext = (deck: Deck, path: string, index: number): SlideContext => {
  // A missing link yields undefined and ends the chain: without a layout there is neither master
  // nor theme.
  const shared = (part: SourcePart | undefined, type: string) => {
    const target = part && targetOfType(part.relationships, type)
    return target ? deck.sharedPart(target) : undefined
  }
  const slide = readSourcePart(deck.archive, path)
  const layout = shared(slide, 'slideLayout')
  const master = shared(layout, 'slideMaster')
  const theme = shared(master, 'theme')
  const colorMap = readColorMap(slide, layout, master)
  // With a first slide number of 5, the slide at index 2 has number 3 and displayNumber 7.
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
  // Full gives markup of its own, plain only CSS on the slide's div; with another value both stay
  // empty.
  const background = deck.background === 'full' ? renderSlideBackground(context) : ''
  const plain = deck.background === 'plain' ? slideBackgroundCss(context) : ''
  const content = renderNodes(childOf(context.slide.root, 'p:cSld', 'p:spTree'), {
    context,
    part: context.slide,
    layer: 'slide',
  })
  return `<div class='slide' data-office-part='${escapeHtml(path)}' style='width:${width}px;height:${height}px;${plain}'>${background}${content}</div>`
}
