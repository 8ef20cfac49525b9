// The text inside a shape: where it stands in the shape's frame, and how it is anchored, turned and fitted.

import type { Geometry } from '../../codecs/drawing/shape-geometry'
import type { Placeholder } from './placeholders'
import { type Frame, px, readFrame } from './placement'
import type { Scene } from './scene'
import { hasText, renderTextBody } from './text-body'
import { firstAttribute, firstChild, firstNumber, styleListsOf } from './text-style'
import { angleToDegrees, emuToPx } from './units'
import { childOf, isElement, isTrueFlag, toFraction, toNumber, type XmlElement } from './xml'

interface TextBodyProperties {
  /** Pixels between the frame and the text: top, right, bottom, left. */
  insets: [number, number, number, number]
  autofit: 'none' | 'shape' | 'normal'
  fontScale: number
  lineReduction: number
  wrap: 'none' | 'square'
}

const largest = 2_147_483_647

/** The first value that is given decides, even when it is unusable and the default stands in for it. */
export const readInset = (bodies: XmlElement[], name: string, fallback: number) => {
  const value = toNumber(firstAttribute(bodies, name))
  return emuToPx(value !== undefined && value >= 0 && value <= largest ? value : fallback)
}

const readBodyProperties = (bodies: XmlElement[]): TextBodyProperties => {
  const fit = firstChild(bodies, 'a:noAutofit', 'a:spAutoFit', 'a:normAutofit')
  const fontScale = toFraction(fit?.attributes.fontScale)
  const reduction = toFraction(fit?.attributes.lnSpcReduction) ?? 0
  return {
    insets: [
      readInset(bodies, 'tIns', 45_720),
      readInset(bodies, 'rIns', 91_440),
      readInset(bodies, 'bIns', 45_720),
      readInset(bodies, 'lIns', 91_440),
    ],
    autofit: fit?.name === 'a:normAutofit' ? 'normal' : fit?.name === 'a:spAutoFit' ? 'shape' : 'none',
    fontScale: fontScale && fontScale > 0 && fontScale <= 1 ? fontScale : 1,
    lineReduction: reduction > 0 && reduction < 1 ? reduction : 0,
    wrap: firstAttribute(bodies, 'wrap') === 'none' ? 'none' : 'square',
  }
}

const anchors: Readonly<Record<string, string>> = { ctr: 'v-mid', b: 'v-down' }

/** How far text rises out of a box that is lower than its insets, as a share of what they lack. */
const rises: Readonly<Record<string, number>> = { ctr: 0.5, b: 1 }

/** The class that anchors text in its box. */
export const textAnchorClass = (anchor: string | undefined) => anchors[anchor ?? ''] ?? 'v-up'

/** Text that runs downwards. Only "vert" and "vert270" lay letters on their side that stand upright in such lines. */
export const verticalCss: Readonly<Record<string, string>> = {
  vert: 'writing-mode:vertical-rl;text-orientation:sideways;',
  vert270: 'writing-mode:vertical-rl;text-orientation:sideways;',
  eaVert: 'writing-mode:vertical-rl;',
  mongolianVert: 'writing-mode:vertical-lr;',
  wordArtVert: 'writing-mode:vertical-lr;text-orientation:upright;',
  wordArtVertRtl: 'writing-mode:vertical-rl;text-orientation:upright;',
}

/** Web views run text downwards; what runs upwards is that, turned over with all that is around it. */
export const runsUpwards = (direction: string | undefined) => direction === 'vert270'

export const paddingCss = ([top, right, bottom, left]: number[], direction: string | undefined) =>
  `padding:${(runsUpwards(direction) ? [bottom, left, top, right] : [top, right, bottom, left]).map(px).join(' ')};`

const columnsCss = (bodies: XmlElement[]) => {
  const count = Math.min(16, firstNumber(bodies, 'numCol') ?? 1)
  const gap = px(emuToPx(firstAttribute(bodies, 'spcCol')))
  return count > 1 ? `column-count:${count};column-gap:${gap};` : ''
}

/** The text's rectangle in the shape's frame, and how far it is turned against the shape. */
const placeText = (frame: Frame, { text }: Geometry, transform: XmlElement | undefined, scene: Scene) => {
  const own = readFrame(transform, scene.group)
  const { x, y, width, height } = frame
  // Older diagrams repeat the shape's own place where they only turn the text, which its outline goes on to bound.
  if (own && (own.x !== x || own.y !== y || own.width !== width || own.height !== height)) {
    return { left: own.x - x, top: own.y - y, width: own.width, height: own.height, turn: own.rotation }
  }
  return {
    left: frame.flipH ? width - text.right : text.left,
    top: frame.flipV ? height - text.bottom : text.top,
    width: text.right - text.left,
    height: text.bottom - text.top,
    turn: own?.rotation ?? (frame.flipV ? 180 : 0),
  }
}

/** The text of a shape as markup; empty when it has none. */
export const renderShapeText = (
  { shape, placeholder }: { shape: XmlElement; placeholder?: Placeholder },
  frame: Frame,
  geometry: Geometry,
  scene: Scene,
  transform?: XmlElement,
): string => {
  const body = childOf(shape, 'p:txBody')
  if (!hasText(body)) return ''
  const bodies = [shape, ...(placeholder?.models ?? [])]
    .map(source => childOf(source, 'p:txBody', 'a:bodyPr'))
    .filter(isElement)
  const { insets, autofit, fontScale, lineReduction, wrap } = readBodyProperties(bodies)
  const content = renderTextBody(body, {
    scene,
    lists: styleListsOf(body, placeholder, scene),
    references: [childOf(shape, 'p:style', 'a:fontRef')].filter(isElement),
    placeholderType: placeholder?.type,
    fontScale,
    lineReduction,
  })

  const { left, top, width, height, turn } = placeText(frame, geometry, transform, scene)
  const direction = firstAttribute(bodies, 'vert') ?? 'horz'
  const upright = isTrueFlag(firstAttribute(bodies, 'upright')) ? -frame.rotation : 0
  const own = angleToDegrees(firstAttribute(bodies, 'rot'))
  const rotation = turn + upright + own + (runsUpwards(direction) ? 180 : 0)
  const transforms = [
    rotation % 360 ? `rotate(${rotation}deg)` : '',
    // Groups mirror what they hold, but never its letters.
    scene.group?.mirrored ? 'scale(-1,1)' : '',
  ].join('')
  const columns = columnsCss(bodies)
  const anchor = firstAttribute(bodies, 'anchor')
  const lacking = Math.max(0, insets[0] + insets[2] - height)
  const style = [
    `left:${px(left)};top:${px(top - lacking * (rises[anchor ?? ''] ?? 0))};width:${px(width)};height:${px(height)};${paddingCss(insets, direction)}`,
    transforms && `transform:${transforms};`,
    verticalCss[direction] ?? '',
    columns,
  ].join('')
  const isCentered = !columns && isTrueFlag(firstAttribute(bodies, 'anchorCtr'))
  const flow = columns ? ' pptx-columns' : isCentered ? ' pptx-centered' : ''
  return `<div class='content ${textAnchorClass(anchor)}${flow}' data-pptx-autofit='${autofit}' data-pptx-wrap='${wrap}' style='${style}'>${content}</div>`
}
