// Drawn shapes as elements: an outline with a line and a fill, and text in it.

import { fillVeils, type Outline, presetGeometry } from '../../codecs/drawing/shape-geometry'
import { lookup } from '../lookup'
import type { PageElement, PageNode } from '../model'
import { strokeOnPage } from './colors'
import type { DocumentContext } from './context'
import { px } from './measures'
import type { Story } from './story'
import type { XmlElement } from './xml'

export interface Box {
  left: number
  top: number
  width: number
  height: number
  /** Degrees, clockwise. */
  rotation?: number
  flipsX?: boolean
  flipsY?: boolean
}

export interface ShapeLook {
  /** Name of a preset shape, such as "ellipse". */
  preset: string
  /** For a shape that is more than a box or a line. */
  outlines?: Outline[] | undefined
  /** CSS colours. */
  fill?: string | undefined
  line?: { color: string; width: number; dash?: string } | undefined
}

const isLine = (preset: string) => /^(?:line|straightConnector1)$/.test(preset)

const corners = lookup<string>({
  ellipse: '50%',
  flowChartConnector: '50%',
  roundRect: '12px',
  flowChartAlternateProcess: '12px',
  flowChartTerminator: '999px',
})

/**
 * The outlines of a preset shape, with the adjust values of its element where given; undefined for those that need none
 * since CSS or a single line draws them.
 */
export const presetOutlines = (
  name: string,
  { width, height }: Box,
  { presetShapes }: DocumentContext,
  geometry?: XmlElement,
) =>
  name === 'rect' || corners[name] || isLine(name)
    ? undefined
    : presetGeometry(presetShapes(), name, width, height, geometry).outlines

const paintLine = ({ line }: ShapeLook) => ({
  stroke: line?.color ?? 'none',
  'stroke-width': `${line?.width ?? 0}`,
  ...(line?.dash && { 'stroke-dasharray': line.dash }),
})

const drawingCss = 'position:absolute;left:0;top:0;width:100%;height:100%;overflow:visible'

/** A line may be flat, which leaves no area to stretch a drawing over. */
const drawLine = ({ width, height }: Box, look: ShapeLook): PageElement => ({
  tag: 'svg',
  attributes: { style: `${drawingCss};min-width:1px;min-height:1px` },
  children: [{ tag: 'path', attributes: { d: `M0 0L${width} ${height}`, ...paintLine(look) } }],
})

/** The drawing under a shape's text; undefined for shapes that CSS draws. */
const drawOutlines = (box: Box, look: ShapeLook): PageElement | undefined => {
  if (isLine(look.preset)) return drawLine(box, look)
  if (!look.outlines) return undefined
  // A gradient is CSS; drawings take its first colour.
  const color = /#[\da-f]+|rgba?\([^)]*\)/i.exec(look.fill ?? '')?.[0] ?? 'none'
  const path = (d: string, paint: Record<string, string>): PageElement => ({ tag: 'path', attributes: { d, ...paint } })
  return {
    tag: 'svg',
    attributes: {
      viewBox: `0 0 ${Math.max(1, box.width)} ${Math.max(1, box.height)}`,
      preserveAspectRatio: 'none',
      style: `${drawingCss};min-width:1px;min-height:1px`,
    },
    children: look.outlines.flatMap(({ d, fill, stroked }) => {
      const veil = color === 'none' ? undefined : fillVeils[fill]
      return [
        path(d, {
          fill: fill === 'none' ? 'none' : color,
          'vector-effect': 'non-scaling-stroke',
          ...(stroked && paintLine(look)),
        }),
        ...(veil ? [path(d, veil)] : []),
      ]
    }),
  }
}

export const turnCss = ({ rotation, flipsX, flipsY }: Omit<Box, 'left' | 'top' | 'width' | 'height'>) => {
  const turns = [
    rotation ? `rotate(${Math.round(rotation * 10) / 10}deg)` : '',
    flipsX || flipsY ? `scale(${flipsX ? -1 : 1},${flipsY ? -1 : 1})` : '',
  ]
  return turns.some(Boolean) ? `transform:${turns.filter(Boolean).join(' ')};` : ''
}

/**
 * How a shape looks on the page itself. In the dark, a line around nothing is lightened, and white that hides neither text
 * nor an edge is left out; `place` is where the shape stands.
 */
export const lookOnPage = (look: ShapeLook, place: string, { context, isOnFill }: Story): ShapeLook => {
  const { fill, line } = look
  if (!context.isDark || isOnFill) return look
  if (line) return fill ? look : { ...look, line: { ...line, color: strokeOnPage(line.color, context) } }
  const isSeen = !/^#f{6}$/i.test(fill ?? '') || place.includes('position:absolute')
  return isSeen ? look : { ...look, fill: undefined }
}

/** Draws a shape around its content. The element is as large as the box, or larger where the text needs it. */
export const drawShape = (
  tag: 'div' | 'span',
  box: Box,
  look: ShapeLook,
  placeCss: string,
  content: PageNode[],
  contentCss: string,
): PageElement => {
  const drawing = drawOutlines(box, look)
  const { line, fill } = look
  const border = drawing
    ? ''
    : `${line ? `border:${px(Math.max(line.width, 0.67))} ${line.dash ? 'dashed' : 'solid'} ${line.color};` : ''}` +
      `${fill ? `background:${fill};` : ''}${corners[look.preset] ? `border-radius:${corners[look.preset]};` : ''}`
  const size = `width:${px(box.width)};${content.length ? 'min-height' : 'height'}:${px(box.height)};box-sizing:border-box;`
  // A turned outline takes its text along, a mirrored one does not.
  const turn = turnCss(content.length ? { rotation: box.rotation ?? 0 } : box)
  const text: PageNode[] = content.length
    ? [{ tag, attributes: { style: `position:relative;display:block;width:100%;${contentCss}` }, children: content }]
    : []
  return {
    tag,
    attributes: { style: placeCss + size + border + turn },
    children: [...(drawing ? [drawing] : []), ...text],
  }
}
