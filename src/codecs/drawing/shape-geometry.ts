// Turns shapes of DrawingML (ECMA-376 Part 1) into SVG paths: its preset shapes and those that a file defines itself. Both
// are written in the same formula language, so one evaluator serves them. Elements carry the prefix "a".

import { childOf, elementsOf, type XmlElement } from '../text/xml'
import { emuPerPixel } from './values'

export interface Outline {
  /** SVG path data in pixels of the shape's box. */
  d: string
  /** "none", or how the fill is varied: "norm", "darken", "darkenLess", "lighten", "lightenLess". */
  fill: string
  stroked: boolean
}

export interface Geometry {
  outlines: Outline[]
  /** Where text goes, in pixels of the shape's box. */
  text: { left: number; top: number; right: number; bottom: number }
}

interface PathDefinition {
  fill: string
  stroked: boolean
  /** The size of the path's own coordinate space; 0 for that of the shape. */
  width: number
  height: number
  /** Letters of SVG path data, A excepted, which takes radii, start angle and swing; then their values or guides. */
  commands: string[]
}

interface ShapeDefinition {
  adjusts: [name: string, value: number][]
  guides: [name: string, formula: string][]
  textBox: string[]
  paths: PathDefinition[]
}

export const pixelsPerEmu = 1 / emuPerPixel
const degrees = 60_000
const toRadians = (angle: number) => (angle / degrees / 180) * Math.PI
const toAngle = (radians: number) => (radians / Math.PI) * 180 * degrees

const formulas: Readonly<Record<string, (x: number, y: number, z: number) => number>> = {
  val: x => x,
  '*/': (x, y, z) => (z === 0 ? 0 : (x * y) / z),
  '+-': (x, y, z) => x + y - z,
  '+/': (x, y, z) => (z === 0 ? 0 : (x + y) / z),
  '?:': (x, y, z) => (x > 0 ? y : z),
  abs: x => Math.abs(x),
  sqrt: x => Math.sqrt(Math.max(0, x)),
  min: (x, y) => Math.min(x, y),
  max: (x, y) => Math.max(x, y),
  pin: (x, y, z) => Math.max(x, Math.min(y, z)),
  mod: (x, y, z) => Math.hypot(x, y, z),
  sin: (x, y) => x * Math.sin(toRadians(y)),
  cos: (x, y) => x * Math.cos(toRadians(y)),
  tan: (x, y) => x * Math.tan(toRadians(y)),
  at2: (x, y) => toAngle(Math.atan2(y, x)),
  cat2: (x, y, z) => x * Math.cos(Math.atan2(z, y)),
  sat2: (x, y, z) => x * Math.sin(Math.atan2(z, y)),
}

/** The guides that every shape knows: its edges, centre, fractions of its sides and parts of the circle. */
const builtInGuides = (width: number, height: number) => {
  const shorter = Math.min(width, height)
  const values = new Map([
    ['l', 0],
    ['t', 0],
    ['r', width],
    ['b', height],
    ['w', width],
    ['h', height],
    ['hc', width / 2],
    ['vc', height / 2],
    ['ss', shorter],
    ['ls', Math.max(width, height)],
    ['cd2', 180 * degrees],
    ['cd4', 90 * degrees],
    ['cd8', 45 * degrees],
    ['3cd4', 270 * degrees],
    ['3cd8', 135 * degrees],
    ['5cd8', 225 * degrees],
    ['7cd8', 315 * degrees],
  ])
  for (const part of [2, 3, 4, 5, 6, 8, 10, 12, 16, 32]) {
    values.set(`wd${part}`, width / part)
    values.set(`hd${part}`, height / part)
    values.set(`ssd${part}`, shorter / part)
  }
  return values
}

/** The shape's size in the unit of its guides, and how many pixels that unit measures. */
interface Box {
  width: number
  height: number
  pixels: number
}

type Resolve = (token: string) => number

const evaluateGuides = ({ adjusts, guides }: ShapeDefinition, width: number, height: number): Resolve => {
  const values = builtInGuides(width, height)
  const resolve = (token: string) => values.get(token) ?? (token ? Number(token) : Number.NaN)
  for (const [name, value] of adjusts) values.set(name, value)
  for (const [name, formula] of guides) {
    const [operator, x = '0', y = '0', z = '0'] = formula.trim().split(/\s+/)
    const value = formulas[operator]?.(resolve(x), resolve(y), resolve(z))
    if (value !== undefined) values.set(name, value)
  }
  return resolve
}

/** What lies over the fill of an outline that varies it, by the outline's `fill`. */
export const fillVeils: Readonly<Record<string, { fill: string; 'fill-opacity': string }>> = {
  darken: { fill: '#000', 'fill-opacity': '0.4' },
  darkenLess: { fill: '#000', 'fill-opacity': '0.2' },
  lighten: { fill: '#fff', 'fill-opacity': '0.4' },
  lightenLess: { fill: '#fff', 'fill-opacity': '0.2' },
}

const valueCounts: Readonly<Record<string, number>> = { M: 2, L: 2, Q: 4, C: 6, A: 4, Z: 0 }

/** Rounds to the thousandth of a pixel that path data carry. */
export const threeDecimals = (value: number) => Math.round(value * 1000) / 1000 || 0

/**
 * The arc that begins at the current point, in pieces of at most half an ellipse. Angles are those of the ray from the
 * centre in the path's own space, so on an ellipse they are turned into its own parameter before it is scaled.
 */
const arcPath = ([x, y]: number[], [ownX, ownY, start, swing]: number[], scaleX: number, scaleY: number) => {
  const radiusX = ownX * scaleX
  const radiusY = ownY * scaleY
  const parameterOf = (angle: number) => {
    const parameter = Math.atan2(ownX * Math.sin(angle), ownY * Math.cos(angle))
    return parameter + Math.round((angle - parameter) / (2 * Math.PI)) * 2 * Math.PI
  }
  const from = parameterOf(toRadians(start))
  const full = Math.min(Math.abs(swing), 360 * degrees) * Math.sign(swing)
  const to = parameterOf(toRadians(start + full))
  const centerX = x - radiusX * Math.cos(from)
  const centerY = y - radiusY * Math.sin(from)
  const pieces = Math.max(1, Math.ceil(Math.abs(to - from) / Math.PI - 1e-9))
  let d = ''
  let end = [x, y]
  for (let piece = 1; piece <= pieces; piece++) {
    const at = from + ((to - from) * piece) / pieces
    end = [centerX + radiusX * Math.cos(at), centerY + radiusY * Math.sin(at)]
    d += `A${threeDecimals(radiusX)} ${threeDecimals(radiusY)} 0 0 ${to > from ? 1 : 0} ${end.map(threeDecimals).join(' ')}`
  }
  return { d, end }
}

const pathData = ({ commands, width, height }: PathDefinition, box: Box, resolve: Resolve) => {
  const scaleX = (width ? box.width / width : 1) * box.pixels
  const scaleY = (height ? box.height / height : 1) * box.pixels
  let d = ''
  let current = [0, 0]
  let start = current
  for (let at = 0; at < commands.length; ) {
    const letter = commands[at++]
    const values = commands.slice(at, (at += valueCounts[letter] ?? 0)).map(resolve)
    if (!values.every(Number.isFinite)) continue
    if (letter === 'A') {
      const arc = arcPath(current, values, scaleX, scaleY)
      d += arc.d
      current = arc.end
      continue
    }
    const points = values.map((value, index) => value * (index % 2 ? scaleY : scaleX))
    d += letter + points.map(threeDecimals).join(' ')
    if (letter === 'Z') current = start
    else current = points.slice(-2)
    if (letter === 'M') start = current
  }
  return d
}

const shapeGeometry = (definition: ShapeDefinition, box: Box): Geometry => {
  const { width, height, pixels } = box
  const resolve = evaluateGuides(definition, width, height)
  const [left, top, right, bottom] = definition.textBox.map(token => resolve(token) * pixels)
  const isBox = [left, top, right, bottom].every(Number.isFinite) && right > left && bottom > top
  return {
    outlines: definition.paths
      .map(path => ({ d: pathData(path, box, resolve), fill: path.fill, stroked: path.stroked }))
      .filter(({ d }) => d !== ''),
    text: isBox ? { left, top, right, bottom } : { left: 0, top: 0, right: width * pixels, bottom: height * pixels },
  }
}

const parsePath = (text: string): PathDefinition => {
  const words = text.split(' ')
  const start = words.indexOf('M')
  const flags = words.slice(0, start)
  const [width = 0, height = 0] = (flags.find(flag => /^\d+x\d+$/.test(flag)) ?? '').split('x').map(Number)
  return {
    fill: flags.find(flag => /^[ndl]/.test(flag)) ?? 'norm',
    stroked: !flags.includes('unstroked'),
    width,
    height,
    commands: words.slice(start),
  }
}

const parsePreset = (text: string): ShapeDefinition => {
  const [adjusts, guides, textBox, ...paths] = text.split('|')
  const pairs = (list: string, separator: string) =>
    (list ? list.split(separator) : []).map(pair => pair.split('=') as [string, string])
  return {
    adjusts: pairs(adjusts, ' ').map(([name, value]) => [name, Number(value)]),
    guides: pairs(guides, ';'),
    textBox: (textBox || 'l t r b').split(' '),
    paths: paths.map(parsePath),
  }
}

/** The table of preset-shapes.ts, which few documents need and readers may therefore load late. */
export type PresetShapes = Readonly<Record<string, string>>

const rectangle = '|||M l t L r t L r b L l b Z'
const parsed = new Map<string, ShapeDefinition>()

const findPreset = (presets: PresetShapes, name: string) => {
  const own = presets[name]
  // A name from a file may be that of something which all objects have.
  const text = typeof own === 'string' ? own : rectangle
  let preset = parsed.get(text)
  if (!preset) parsed.set(text, (preset = parsePreset(text)))
  return preset
}

/** The defaults with the values that a shape sets itself; only plain values count, and only for names that it has. */
const readAdjustValues = (
  geometry: XmlElement | undefined,
  defaults: ShapeDefinition['adjusts'],
): ShapeDefinition['adjusts'] => {
  const set = new Map<string, number>()
  for (const { attributes } of elementsOf(childOf(geometry, 'a:avLst'), 'a:gd')) {
    const [, value] = /^\s*val\s+(-?(?:\d+(?:\.\d*)?|\.\d+))\s*$/.exec(attributes.fmla ?? '') ?? []
    if (value !== undefined) set.set(attributes.name, Number(value))
  }
  return defaults.map(([name, value]) => [name, set.get(name) ?? value])
}

/** A preset shape with adjust values of its own by their names. An unknown name is a rectangle. */
export const adjustedPreset = (
  presets: PresetShapes,
  name: string,
  width: number,
  height: number,
  values: Readonly<Record<string, number>>,
) => {
  const preset = findPreset(presets, name)
  const adjusts = preset.adjusts.map(([key, value]): [string, number] => [key, values[key] ?? value])
  return shapeGeometry({ ...preset, adjusts }, { width, height, pixels: 1 })
}

/** A preset shape, with the adjust values of its `a:prstGeom` where given. An unknown name is a rectangle. */
export const presetGeometry = (
  presets: PresetShapes,
  name: string,
  width: number,
  height: number,
  geometry?: XmlElement,
) => {
  const preset = findPreset(presets, name)
  return shapeGeometry({ ...preset, adjusts: readAdjustValues(geometry, preset.adjusts) }, { width, height, pixels: 1 })
}

const letters: Readonly<Record<string, string>> = {
  'a:moveTo': 'M',
  'a:lnTo': 'L',
  'a:quadBezTo': 'Q',
  'a:cubicBezTo': 'C',
  'a:arcTo': 'A',
  'a:close': 'Z',
}

const readCommands = (path: XmlElement) =>
  elementsOf(path).flatMap(command => {
    const letter = letters[command.name]
    const { wR, hR, stAng, swAng } = command.attributes
    const values =
      letter === 'A'
        ? [wR, hR, stAng, swAng]
        : elementsOf(command, 'a:pt').flatMap(({ attributes }) => [attributes.x, attributes.y])
    // A command that lacks a point can't be drawn.
    return letter && values.length === valueCounts[letter] ? [letter, ...values.map(value => value ?? '')] : []
  })

const readGuides = (list: XmlElement | undefined) =>
  elementsOf(list, 'a:gd').map(({ attributes }): [string, string] => [attributes.name ?? '', attributes.fmla ?? ''])

/** A shape that the file defines itself (`a:custGeom`). */
export const customGeometry = (geometry: XmlElement, width: number, height: number) => {
  const { l = 'l', t = 't', r = 'r', b = 'b' } = childOf(geometry, 'a:rect')?.attributes ?? {}
  return shapeGeometry(
    {
      adjusts: [],
      guides: [...readGuides(childOf(geometry, 'a:avLst')), ...readGuides(childOf(geometry, 'a:gdLst'))],
      textBox: [l, t, r, b],
      paths: elementsOf(childOf(geometry, 'a:pathLst'), 'a:path').map(path => ({
        fill: path.attributes.fill ?? 'norm',
        stroked: !/^(?:0|false)$/.test(path.attributes.stroke ?? ''),
        width: Number(path.attributes.w) || 0,
        height: Number(path.attributes.h) || 0,
        commands: readCommands(path),
      })),
    },
    // Its plain numbers are in the file's own unit.
    { width: width / pixelsPerEmu, height: height / pixelsPerEmu, pixels: pixelsPerEmu },
  )
}
