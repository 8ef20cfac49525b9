// Drawn shapes as elements: an outline with a line and a fill, and text in it.

import { lookup } from '../lookup'
import type { PageElement, PageNode } from '../model'
import { px } from './measures'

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
  /** Name of a preset shape, such as "ellipse"; unknown ones are drawn as rectangles. */
  preset: string
  /** Outline of a shape that is no preset, for an area of `pathSize`. */
  path?: string | undefined
  pathSize?: [width: number, height: number]
  /** CSS colours. */
  fill?: string | undefined
  line?: { color: string; width: number; dash?: string } | undefined
}

const star = '50,0 61,38 100,38 69,59 82,100 50,75 18,100 31,59 0,38 39,38'

/** Corners in hundredths of the box. */
const polygons = lookup<string>({
  triangle: '50,0 100,100 0,100',
  rtTriangle: '0,0 100,100 0,100',
  diamond: '50,0 100,50 50,100 0,50',
  flowChartDecision: '50,0 100,50 50,100 0,50',
  parallelogram: '25,0 100,0 75,100 0,100',
  flowChartInputOutput: '20,0 100,0 80,100 0,100',
  trapezoid: '25,0 75,0 100,100 0,100',
  pentagon: '50,0 100,38 81,100 19,100 0,38',
  hexagon: '25,0 75,0 100,50 75,100 25,100 0,50',
  octagon: '29,0 71,0 100,29 100,71 71,100 29,100 0,71 0,29',
  plus: '25,0 75,0 75,25 100,25 100,75 75,75 75,100 25,100 25,75 0,75 0,25 25,25',
  rightArrow: '0,25 60,25 60,0 100,50 60,100 60,75 0,75',
  leftArrow: '100,25 40,25 40,0 0,50 40,100 40,75 100,75',
  upArrow: '25,100 25,40 0,40 50,0 100,40 75,40 75,100',
  downArrow: '25,0 25,60 0,60 50,100 100,60 75,60 75,0',
  leftRightArrow: '0,50 25,0 25,25 75,25 75,0 100,50 75,100 75,75 25,75 25,100',
  homePlate: '0,0 75,0 100,50 75,100 0,100',
  chevron: '0,0 75,0 100,50 75,100 0,100 25,50',
  star5: star,
})

const isLine = (preset: string) => /^(?:line|straightConnector1|bentConnector\d|curvedConnector\d)$/.test(preset)

const corners = lookup<string>({
  ellipse: '50%',
  flowChartConnector: '50%',
  roundRect: '12px',
  flowChartAlternateProcess: '12px',
  flowChartTerminator: '999px',
})

const outlineOf = ({
  preset,
  path,
  pathSize,
}: ShapeLook): { outline: PageElement; area: [number, number] } | undefined => {
  if (path && pathSize) return { outline: { tag: 'path', attributes: { d: path } }, area: pathSize }
  const points = polygons[preset]
  if (points) return { outline: { tag: 'polygon', attributes: { points } }, area: [100, 100] }
  return undefined
}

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
const drawOutline = (box: Box, look: ShapeLook): PageElement | undefined => {
  if (isLine(look.preset)) return drawLine(box, look)
  const drawn = outlineOf(look)
  if (!drawn) return undefined
  const paint = {
    // A gradient is CSS; drawings take its first colour.
    fill: /#[\da-f]+|rgba?\([^)]*\)/i.exec(look.fill ?? '')?.[0] ?? 'none',
    'vector-effect': 'non-scaling-stroke',
    ...paintLine(look),
  }
  return {
    tag: 'svg',
    attributes: {
      viewBox: `0 0 ${drawn.area.join(' ')}`,
      preserveAspectRatio: 'none',
      style: drawingCss,
    },
    children: [{ ...drawn.outline, attributes: { ...drawn.outline.attributes, ...paint } }],
  }
}

export const turnCss = ({ rotation, flipsX, flipsY }: Omit<Box, 'left' | 'top' | 'width' | 'height'>) => {
  const turns = [
    rotation ? `rotate(${Math.round(rotation * 10) / 10}deg)` : '',
    flipsX || flipsY ? `scale(${flipsX ? -1 : 1},${flipsY ? -1 : 1})` : '',
  ]
  return turns.some(Boolean) ? `transform:${turns.filter(Boolean).join(' ')};` : ''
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
  const drawing = drawOutline(box, look)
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
