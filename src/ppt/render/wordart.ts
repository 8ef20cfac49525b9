// WordArt: its text is set once in a box of 1 by 1, and shown through narrow triangles that each carry it to their piece
// of the envelope. So letters follow any envelope without their outlines being known.

import type { PptShape, PptWordArt } from '../model/types'
import { type EffectContext, warnOfEffect } from './context'
import { createCanvasTextMeasurer, type TextMeasurement } from './measure'
import { cssFont, escapeXml, finite, n } from './safe'
import { type Point, SUPPORTED_WORDART_PRESETS, warpPoint } from './wordart-warp'

type Triangle = readonly [Point, Point, Point]

/** The `matrix` that takes one triangle onto another; undefined when the first has no area. */
export const triangleMatrix = ([a, b, c]: Triangle, [p, q, r]: Triangle) => {
  const u = { x: b.x - a.x, y: b.y - a.y }
  const v = { x: c.x - a.x, y: c.y - a.y }
  const determinant = u.x * v.y - u.y * v.x
  if (Math.abs(determinant) < 1e-12) return undefined
  const across = (from: number, toQ: number, toR: number) => ((toQ - from) * v.y - (toR - from) * u.y) / determinant
  const down = (from: number, toQ: number, toR: number) => ((toR - from) * u.x - (toQ - from) * v.x) / determinant
  const [m1, m3] = [across(p.x, q.x, r.x), down(p.x, q.x, r.x)]
  const [m2, m4] = [across(p.y, q.y, r.y), down(p.y, q.y, r.y)]
  return [m1, m2, m3, m4, p.x - m1 * a.x - m3 * a.y, p.y - m2 * a.x - m4 * a.y] as const
}

const messages = {
  WORDART_RENDER_LIMIT:
    'WordArt rendering is limited to 1,024 rows; the full source text remains available in the model',
  WORDART_METRICS_APPROXIMATED:
    'Font measurement is unavailable; WordArt source fitting uses conservative character widths',
  WORDART_MESH_RASTERIZATION_APPROXIMATED:
    'WordArt is deformed through clipped affine glyph slices; some SVG rasterizers can show fine seams at slice boundaries',
}

const fontSize = 1000
const mostRows = 1024

/** Widths of letters as shares of the font's size, where nothing can measure them. */
const guessWidth = (character: string) => {
  if (character >= '\u2e80' || /[MW@]/.test(character)) return 1
  if (/[mw]/.test(character)) return 0.9
  if (/[ilI.,'!|]/.test(character)) return 0.28
  if (/[frjt]/.test(character)) return 0.42
  if (/\s/.test(character)) return 0.33
  return /[A-Z]/.test(character) ? 0.72 : 0.62
}

const guessMeasurement = (row: string, letterSpacing: number): TextMeasurement => {
  const characters = Array.from(row)
  const letters = characters.reduce((sum, character) => sum + guessWidth(character), 0) * fontSize * 1.2
  const width = Math.max(1, letters + Math.max(0, characters.length - 1) * letterSpacing)
  return { width, ascent: 800, descent: 200 }
}

/**
 * Rows of equal height in a square of 1000, filled by the tallest letters; the widest row fills it too, and all do when they
 * are justified.
 */
const setRows = (rows: string[], measurements: TextMeasurement[], art: PptWordArt, letterSpacing: number) => {
  const widest = measurements.reduce((most, { width }) => Math.max(most, width), 1)
  const height = fontSize / rows.length
  const reach = (side: 'ascent' | 'descent') =>
    measurements.reduce((most, { ink, [side]: own }) => Math.max(most, ink?.[side] ?? own), -Infinity)
  const [ascent, descent] = [reach('ascent'), reach('descent')]
  return rows.map((row, index) => {
    const { width } = measurements[index]
    const length = art.alignment === 'justify' ? fontSize : (fontSize * width) / widest
    const places: Readonly<Record<string, { shift: number; anchor: string; x: number }>> = {
      center: { shift: (fontSize - length) / 2, anchor: 'middle', x: width / 2 },
      right: { shift: fontSize - length, anchor: 'end', x: width },
    }
    const { shift, anchor, x } = places[art.alignment] ?? { shift: 0, anchor: 'start', x: 0 }
    const scale = `scale(${n(length / Math.max(1, width))} ${n(height / (ascent + descent))})`
    return `<g transform="translate(${n(shift)} ${n(index * height)}) ${scale}"><text x="${n(x)}" y="${n(ascent)}" text-anchor="${anchor}" font-size="${fontSize}" vector-effect="non-scaling-stroke" letter-spacing="${n(letterSpacing)}">${escapeXml(row)}</text></g>`
  })
}

/** Moves a corner away from the middle of its triangle, so that neighbours leave no gap. */
const widen = (triangle: Triangle) => {
  const middle = (axis: 'x' | 'y') => triangle.reduce((sum, corner) => sum + corner[axis], 0) / 3
  const [x, y] = [middle('x'), middle('y')]
  const overlap = 0.0025
  return triangle.map(
    corner => `${n(corner.x + Math.sign(corner.x - x) * overlap)} ${n(corner.y + Math.sign(corner.y - y) * overlap)}`,
  )
}

type Warn = (code: string, message: string) => void

/** Adds the text, set in a box of 1 by 1, to the definitions. */
const defineLetters = (art: PptWordArt, paints: string, context: EffectContext, warn: Warn) => {
  const allRows = art.text.split(/\r\n|[\r\n]/, mostRows + 1)
  const rows = allRows.slice(0, mostRows)
  if (allRows.length > mostRows) warn('WORDART_RENDER_LIMIT', messages.WORDART_RENDER_LIMIT)

  const letterSpacing = (Math.max(0, finite(art.spacing, 1)) - 1) * fontSize * 0.5
  const { fontFamily, bold, italic } = art
  const measurer = context.textMeasurer ?? createCanvasTextMeasurer()
  let isGuessed = false
  const measurements = rows.map(row => {
    const measured = measurer?.measure(row, { fontFamily, fontSize, bold, italic, letterSpacing })
    if (measured && finite(measured.width) > 0 && finite(measured.ascent + measured.descent) > 0) return measured
    isGuessed = true
    return guessMeasurement(row, letterSpacing)
  })
  if (isGuessed) warn('WORDART_METRICS_APPROXIMATED', messages.WORDART_METRICS_APPROXIMATED)
  const font = `font-family="${escapeXml(cssFont(fontFamily))}"${bold ? ' font-weight="700"' : ''}${italic ? ' font-style="italic"' : ''}`
  context.defs.push(
    `<g id="${context.id}-glyphs" transform="scale(.001)" text-rendering="geometricPrecision" ${font} ${paints}>${setRows(rows, measurements, art, letterSpacing).join('')}</g>`,
  )
}

type Place = (corner: Point) => Point

const letters = (id: string) => `<use href="#${id}-glyphs" xlink:href="#${id}-glyphs"/>`

/** Shows the letters as they were set, only as wide and high as `place` makes them. */
const showWhole = ({ id }: EffectContext, place: Place) => {
  const [start, end, below] = [place({ x: 0, y: 0 }), place({ x: 1, y: 0 }), place({ x: 0, y: 1 })]
  const matrix = [end.x - start.x, end.y - start.y, below.x - start.x, below.y - start.y, start.x, start.y]
  return `<g transform="matrix(${matrix.map(n).join(' ')})">${letters(id)}</g>`
}

const columns = 48

/** Shows the letters through triangles that lie side by side, each where `place` takes it. */
const showBent = ({ id, defs }: EffectContext, place: Place) => {
  const show = (triangle: Triangle, name: string) => {
    const [a, b, c] = triangle
    const matrix = triangleMatrix(triangle, [place(a), place(b), place(c)])
    if (!matrix?.every(Number.isFinite)) return ''
    const clip = `${id}-clip-${name}`
    defs.push(
      `<clipPath id="${clip}" clipPathUnits="userSpaceOnUse"><path d="M${widen(triangle).join('L')}Z"/></clipPath>`,
    )
    return `<g transform="matrix(${matrix.map(n).join(' ')})"><g clip-path="url(#${clip})">${letters(id)}</g></g>`
  }
  return Array.from({ length: columns }, (_, column) => {
    const [left, right] = [column / columns, (column + 1) / columns]
    const [a, b, c, d] = [
      { x: left, y: 0 },
      { x: right, y: 0 },
      { x: right, y: 1 },
      { x: left, y: 1 },
    ]
    return show([a, b, c], `${column}-0`) + show([a, c, d], `${column}-1`)
  }).join('')
}

/**
 * The letters of a WordArt shape in place of its outline, with the fill and stroke attributes given; undefined when it is
 * none, and empty when there is nothing to see.
 */
export const renderWordArt = (shape: PptShape, fill: string, stroke: string, context: EffectContext) => {
  const { wordArt: art, id: shapeId } = shape
  if (!art) return undefined
  const width = Math.max(0, finite(shape.bounds.width))
  const height = Math.max(0, finite(shape.bounds.height))
  if (!width || !height || !art.text) return ''
  const warn: Warn = (code, message) => warnOfEffect(context, shapeId, code, message)

  const isSupported = SUPPORTED_WORDART_PRESETS.has(art.warpPreset)
  const preset = isSupported ? art.warpPreset : 136
  if (!isSupported) warn('WORDART_WARP_UNSUPPORTED', `WordArt envelope ${art.warpPreset} is shown without warping`)
  defineLetters(art, `${fill} ${stroke}`, context, warn)
  const isFlat = preset === 136 || preset === 24
  if (!isFlat) warn('WORDART_MESH_RASTERIZATION_APPROXIMATED', messages.WORDART_MESH_RASTERIZATION_APPROXIMATED)
  const shown = (isFlat ? showWhole : showBent)(context, corner => {
    const { x, y } = warpPoint(preset, corner.x, corner.y, art.adjustments)
    return art.vertical ? { x: (1 - y) * width, y: x * height } : { x: x * width, y: y * height }
  })
  return `<g data-ppt-wordart="${n(art.warpPreset)}" aria-label="${escapeXml(art.text)}"><g aria-hidden="true">${shown}</g></g>`
}
