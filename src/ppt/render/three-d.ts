// Shapes with depth: each edge of the outline is swept backwards into a lit side face, and the flat drawing is laid on
// the front. x runs to the right, y down, and z towards the reader; the shape's own plane is z = 0.

import type { PptExtrusion, PptShape } from '../model/types'
import { type EffectContext, warnOfEffect } from './context'
import { flattenPath, type PathPoint } from './flat-path'
import { mapPathToBounds, presetGeometry } from './geometry'
import { publishedPath } from './published-shapes'
import { color, finite, hexColor, n, rgb, transformNumber, unit } from './safe'

/**
 * Projected points use this type too: x and y are then places on the slide, while z is still the
 * turned depth that faces are sorted by.
 */
interface SpacePoint {
  x: number
  y: number
  z: number
}

interface ExtrusionFace {
  /** On the slide: back start, back end, front end, front start. */
  points: SpacePoint[]
  /**
   * The mean z of the four corners; a larger value is nearer to the reader and is drawn later.
   */
  depth: number
  intensity: number
  /**
   * Stays true for each face of a compound outline, where facing isn't tested.
   */
  visible: boolean
}

interface ExtrusionMesh {
  /** From the farthest to the nearest. */
  faces: ExtrusionFace[]
  /** Lays the flat shape on the front, as an SVG matrix. */
  frontMatrix: number[]
  /**
   * Counts open contours as well, though these give no faces.
   */
  contourCount: number
}

/** The camera can't see the shape; the message says why. */
class ExtrusionCameraError extends RangeError {}

const toRadians = (degrees: unknown) => (finite(degrees) * Math.PI) / 180

/**
 * A share of -1 subtracts, so `add(eye, point, -1)` leads from the point to the eye.
 */
const add = (a: SpacePoint, b: SpacePoint, share = 1): SpacePoint => ({
  x: a.x + b.x * share,
  y: a.y + b.y * share,
  z: a.z + b.z * share,
})
const dot = (a: SpacePoint, b: SpacePoint) => a.x * b.x + a.y * b.y + a.z * b.z
/**
 * The order of the operands decides the sign: swapping them would turn each side face's normal
 * inwards.
 */
const cross = (a: SpacePoint, b: SpacePoint): SpacePoint => ({
  x: a.y * b.z - a.z * b.y,
  y: a.z * b.x - a.x * b.z,
  z: a.x * b.y - a.y * b.x,
})

/** Turns a point about the middle of the shape: first about the upright axis, then about the level one. */
const rotator = ({ rotationX, rotationY }: PptExtrusion, width: number, height: number) => {
  const [cosX, sinX] = [Math.cos(toRadians(rotationX)), Math.sin(toRadians(rotationX))]
  const [cosY, sinY] = [Math.cos(toRadians(rotationY)), Math.sin(toRadians(rotationY))]
  return (point: SpacePoint): SpacePoint => {
    const [x, y] = [point.x - width / 2, point.y - height / 2]
    // The depth after the first turn, which the second one needs. With `rotationY` at 90 and
    // `rotationX` at 0, a point on the right edge in the plane z = 0 goes to z = -width / 2, away
    // from the reader.
    const z = point.z * cosY - x * sinY
    return { x: width / 2 + x * cosY + point.z * sinY, y: height / 2 + y * cosX - z * sinX, z: y * sinX + z * cosX }
  }
}

/**
 * `project` turns the point itself and so takes points as they lie in the shape, whereas `view`
 * expects one that `rotate` has already turned.
 */
interface Projector {
  rotate: (point: SpacePoint) => SpacePoint
  project: (point: SpacePoint) => SpacePoint
  /** The direction from a turned point to the reader. */
  view: (point: SpacePoint) => SpacePoint
}

const extrusionProjector = (extrusion: PptExtrusion, width: number, height: number): Projector => {
  const rotate = rotator(extrusion, width, height)
  if (extrusion.parallel) {
    // The amount is a percentage of the depth. At 50 and an angle of 90, a point at z = -40 moves
    // up by 20. An angle of exactly 0 means no skew at all, not a level one.
    const skew = extrusion.skewAngle === 0 ? 0 : finite(extrusion.skewAmount) / 100
    const angle = toRadians(extrusion.skewAngle)
    const [x, y] = [Math.cos(angle) * skew, Math.sin(angle) * skew]
    return {
      rotate,
      project(point) {
        const turned = rotate(point)
        return { x: turned.x + turned.z * x, y: turned.y + turned.z * y, z: turned.z }
      },
      // Moving a point along this direction leaves its projected place unchanged, so it is the
      // line of sight, the same for all points.
      view: () => ({ x: -x, y: -y, z: 1 }),
    }
  }
  const { camera, origin } = extrusion
  if (!camera || ![camera.x, camera.y, camera.z].every(Number.isFinite) || camera.z <= 0) {
    throw new ExtrusionCameraError('Perspective camera is missing or has a nonpositive distance')
  }
  // Without an origin the eye starts from the upper right corner: a box of 200 by 100 gives x =
  // 200 and y = 0, to which the camera's own offset is added.
  const eye = {
    x: width * (0.5 + finite(origin?.x, 0.5)) + camera.x,
    y: height * (0.5 + finite(origin?.y, -0.5)) + camera.y,
    z: camera.z,
  }
  return {
    rotate,
    project(point) {
      const turned = rotate(point)
      const distance = eye.z - turned.z
      // At or behind the camera the scale would be infinite or negative and the face would turn
      // inside out. The bound grows with the camera's distance.
      if (distance <= Math.max(0.000001, eye.z * 0.000001)) {
        throw new ExtrusionCameraError('Perspective extrusion crosses the camera plane')
      }
      // Points at z = 0 keep their size. With the eye at 1000, one at z = -250 shrinks to 0.8 and
      // one at z = 200 grows to 1.25.
      const scale = eye.z / distance
      return { x: eye.x + (turned.x - eye.x) * scale, y: eye.y + (turned.y - eye.y) * scale, z: turned.z }
    },
    view: point => add(eye, point, -1),
  }
}

/** A point of the shape's box as it is seen on the slide. */
export const projectExtrusionPoint = (point: SpacePoint, extrusion: PptExtrusion, width: number, height: number) =>
  extrusionProjector(extrusion, width, height).project(point)

/** The outline of the shape at its size, as one path. */
const shapePath = ({ path, pathBounds, bounds, preset, source }: PptShape) => {
  // The shape's own path comes first, then the published outline, then the simpler preset
  // geometry.
  const { width, height } = bounds
  if (path) return mapPathToBounds(path, pathBounds ?? { x: 0, y: 0, width, height }, width, height)
  const published = publishedPath(preset, width, height, source.properties)
  if (published) return published
  const { tag, d, rx: r = 0 } = presetGeometry(preset, width, height, source.properties)
  if (tag === 'path') return d ?? ''
  if (tag === 'ellipse') {
    // Two half arcs are needed, because SVG draws nothing for an arc that ends where it starts.
    const arc = `A${width / 2} ${height / 2} 0 1 1`
    return `M${width} ${height / 2} ${arc} 0 ${height / 2} ${arc} ${width} ${height / 2} Z`
  }
  if (!r) return `M0 0 H${width} V${height} H0 Z`
  const [right, bottom, corner] = [width - r, height - r, `A${r} ${r} 0 0 1`]
  return `M${r} 0 H${right} ${corner} ${width} ${r} V${bottom} ${corner} ${right} ${height} H${r} ${corner} 0 ${bottom} V${r} ${corner} ${r} 0 Z`
}

/** Twice the area inside the points; negative when they run against the clock. */
const shoelace = (points: readonly PathPoint[]) =>
  points.reduce((sum, [x, y], index) => {
    // The index wraps so that the last point joins the first. A clockwise square of 10 by 10 gives
    // 200.
    const [nextX, nextY] = points[(index + 1) % points.length]
    return sum + x * nextY - nextX * y
  }, 0)

/** From the upper left, in front. */
const light = { x: -0.4, y: -0.6, z: 1 }
/**
 * The light isn't of unit length, so the shading below divides by this.
 */
const lightLength = Math.sqrt(dot(light, light))

/** The mesh of a shape with an extrusion. Throws a `RangeError` when its outline or its camera can't be used. */
export const buildExtrusionMesh = (shape: PptShape): ExtrusionMesh | undefined => {
  const { extrusion } = shape
  if (!extrusion) return undefined
  const width = finite(shape.bounds.width)
  const height = finite(shape.bounds.height)
  const contours = flattenPath(shapePath(shape))
  const { rotate, project, view } = extrusionProjector(extrusion, width, height)
  // Negative values count as 0, so the front never lies behind the shape's plane nor the back
  // before it.
  const front = Math.max(0, finite(extrusion.forward))
  const back = -Math.max(0, finite(extrusion.depth))
  const isCompound = contours.length > 1

  const face = ([startX, startY]: PathPoint, [endX, endY]: PathPoint, orientation: number): ExtrusionFace => {
    const backStart = { x: startX, y: startY, z: back }
    const backEnd = { x: endX, y: endY, z: back }
    const frontStart = { ...backStart, z: front }
    const points = [backStart, backEnd, { ...backEnd, z: front }, frontStart].map(project)
    // Light and facing are worked out on the turned but unprojected face, since perspective would
    // distort its angles.
    const corner = rotate(backStart)
    const along = add(rotate(backEnd), corner, -1)
    const forward = add(rotate(frontStart), corner, -1)
    // For a clockwise outline this points out of the shape: a top edge running right, crossed with
    // forward, gives a normal that points up.
    const outward = cross(along, forward)
    const normal = { x: outward.x * orientation, y: outward.y * orientation, z: outward.z * orientation }
    const length = Math.sqrt(dot(normal, normal)) || 1
    // Faces turned from the light get 0, not less. An unturned top side gets 0.6 / 1.233, about
    // 0.49, so with the default ambient 0.3 and diffuse 1 its intensity is about 0.79; the bottom
    // side stays at 0.3.
    const lit = Math.max(0, dot(light, normal) / (length * lightLength))
    const middle = add(corner, add(along, forward), 0.5)
    return {
      points,
      depth: points.reduce((sum, { z }) => sum + z, 0) / 4,
      intensity: unit(finite(extrusion.ambient, 0.3) + finite(extrusion.diffuse, 1) * lit),
      visible: isCompound || dot(normal, view(middle)) > 1e-8,
    }
  }

  const faces = contours.flatMap(({ points, closed }) => {
    if (!closed || points.length < 3) return []
    // In a compound outline the direction of one contour doesn't tell whether it bounds a hole, so
    // normals aren't flipped there and no face is hidden.
    const orientation = !isCompound && shoelace(points) < 0 ? -1 : 1
    return points.flatMap((point, index) => {
      const next = points[(index + 1) % points.length]
      // A repeated point, such as a last one equal to the first, makes an edge without length,
      // which has no normal.
      return point[0] === next[0] && point[1] === next[1] ? [] : [face(point, next, orientation)]
    })
  })
  // SVG paints later elements over earlier ones, so the farthest face must come first.
  faces.sort((a, b) => a.depth - b.depth)

  // An outline without width or height would divide by zero below; a side of 1 is projected and
  // divided by alike, so the scale stays right.
  const [sideX, sideY] = [width || 1, height || 1]
  // Three corners fix an affine matrix. It is exact for a parallel projection; in perspective the
  // fourth corner of a turned front may miss its place.
  const corner = project({ x: 0, y: 0, z: front })
  const right = project({ x: sideX, y: 0, z: front })
  const below = project({ x: 0, y: sideY, z: front })
  const frontMatrix = [
    (right.x - corner.x) / sideX,
    (right.y - corner.y) / sideX,
    (below.x - corner.x) / sideY,
    (below.y - corner.y) / sideY,
    corner.x,
    corner.y,
  ]
  return { faces, frontMatrix, contourCount: contours.length }
}

/** A colour in weaker light. */
export const litColor = (value: unknown, intensity: number) => {
  const valid = color(value, '#808080')
  // Only hex notation can be dimmed here; other colours become plain grey, whatever the intensity.
  if (!/^#(?:[\da-f]{3}|[\da-f]{6,8})$/i.test(valid)) return '#808080'
  return hexColor(rgb(valid).map(channel => channel * intensity))
}

const messages = {
  WORDART_EXTRUSION_UNSUPPORTED: 'WordArt envelope is rendered, but glyph contour extrusion requires font outline data',
  EXTRUSION_PATH_LIMIT: 'Extrusion contour is invalid or exceeds its 4,096-point rendering limit',
  EXTRUSION_OPEN_CONTOUR: '3D extrusion requires a supported closed shape contour',
  EXTRUSION_PERSPECTIVE_APPROXIMATED:
    'Rotated perspective side faces use the saved camera; the projective front plane uses a three-corner affine approximation',
  EXTRUSION_MATERIAL_APPROXIMATED:
    'Metallic material uses diffuse vector shading; specular highlights are not reproduced',
  EXTRUSION_COMPLEX_CONTOUR_APPROXIMATED:
    'Compound extrusion contours use sorted side faces; exact hidden-surface removal is not implemented',
}

/** Gives a shape's finished markup its depth; where that can't be done, the flat markup stays and a warning says why. */
export const renderExtrusion = (shape: PptShape, frontMarkup: string, context: EffectContext) => {
  const { extrusion, id: shapeId, fill } = shape
  if (!extrusion || finite(extrusion.depth) + finite(extrusion.forward) <= 0) return frontMarkup
  // A code that `messages` lacks needs its text passed in, as the camera failure does.
  const warn = (code: string, message = messages[code as keyof typeof messages]) =>
    warnOfEffect(context, shapeId, code, message)
  const stayFlat = (code: string, message?: string) => {
    warn(code, message)
    return frontMarkup
  }
  // This comes before the mesh is built, which would sweep the outline of the shape and not its
  // letters.
  if (shape.wordArt) return stayFlat('WORDART_EXTRUSION_UNSUPPORTED')
  let mesh: ExtrusionMesh | undefined
  try {
    mesh = buildExtrusionMesh(shape)
  } catch (error) {
    // Any other error, of whatever type, is reported as a fault of the outline.
    if (!(error instanceof ExtrusionCameraError)) return stayFlat('EXTRUSION_PATH_LIMIT')
    return stayFlat('EXTRUSION_CAMERA_UNSUPPORTED', `${error.message}; the saved foreground is retained`)
  }
  if (!mesh?.faces.length) return stayFlat('EXTRUSION_OPEN_CONTOUR')
  // An unturned front has one depth throughout, so perspective scales it evenly and the matrix is
  // exact.
  const isTurned = finite(extrusion.rotationX) !== 0 || finite(extrusion.rotationY) !== 0
  if (!extrusion.parallel && isTurned) warn('EXTRUSION_PERSPECTIVE_APPROXIMATED')
  if (extrusion.metallic) warn('EXTRUSION_MATERIAL_APPROXIMATED')
  if (mesh.contourCount > 1) warn('EXTRUSION_COMPLEX_CONTOUR_APPROXIMATED')

  const ownColor = 'color' in fill ? fill.color : undefined
  const side = context.resolveColor(extrusion.color, extrusion.colorIndex, ownColor ?? '#808080')
  const polygons = mesh.faces
    .filter(({ visible }) => visible)
    .map(({ points, intensity }) => {
      // The stroke repeats the fill so that neighbouring faces show no hairline between them.
      const lit = litColor(side, intensity)
      const corners = points.map(({ x, y }) => `${n(x)},${n(y)}`).join(' ')
      return `<polygon points="${corners}" fill="${lit}" stroke="${lit}" stroke-width=".25" stroke-linejoin="round"/>`
    })
  // The flat markup is written after the polygons and so covers the sides where they overlap.
  const matrix = mesh.frontMatrix.map(transformNumber).join(' ')
  return `<g data-ppt-extrusion="mesh">${polygons.join('')}<g transform="matrix(${matrix})">${frontMarkup}</g></g>`
}
