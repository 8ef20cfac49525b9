// Some layouts of diagrams put a text over only a part of its shape. The stored drawing then gives the text the frame of
// the whole shape, and the layout definition tells where it belongs: both shape and text are parts of one square that
// the definition measures in fractions.

import { childOf, elementsOf, isTrueFlag, numberOf, toNumber, type XmlElement } from './xml'

interface Box {
  x: number
  y: number
  w: number
  h: number
}

const mostPoints = 10_000
const mostConnections = 20_000
const mostShapes = 10_000
const mostNodes = 10_000
const deepest = 48
const largestFactor = 16
const largestLength = 2_147_483_647

const isLength = (value: number) => Number.isFinite(value) && Math.abs(value) <= largestLength

/** The offset and extent of an `a:xfrm`-like element in the file's own unit; undefined unless it has an area. */
const readXfrmBox = (element: XmlElement | undefined): Box | undefined => {
  const [offset, extent] = [childOf(element, 'a:off'), childOf(element, 'a:ext')]
  const [x, y] = [numberOf(offset, 'x'), numberOf(offset, 'y')]
  const [w, h] = [numberOf(extent, 'cx'), numberOf(extent, 'cy')]
  if (x === undefined || y === undefined || !w || !h) return undefined
  return w > 0 && h > 0 && [x, y, w, h].every(isLength) ? { x, y, w, h } : undefined
}

// --- The diagram's data: which texts it holds, and which parts of the layout present them ---

interface DiagramData {
  points: Map<string, XmlElement>
  /** How many texts stand at the top level. */
  topCount: number
  /** The texts that each part of the layout presents. */
  presented: Map<string, Set<string>>
}

const readData = (root: XmlElement | undefined): DiagramData | undefined => {
  const points = elementsOf(childOf(root, 'dgm:ptLst'), 'dgm:pt')
  const connections = elementsOf(childOf(root, 'dgm:cxnLst'), 'dgm:cxn').map(({ attributes }) => attributes)
  const [top, ...others] = points.filter(({ attributes }) => attributes.type === 'doc')
  if (!top || others.length || points.length > mostPoints || connections.length > mostConnections) return undefined
  const byId = new Map(points.map(point => [point.attributes.modelId, point]))
  const isText = (id: string) => byId.has(id) && (byId.get(id)!.attributes.type ?? 'node') === 'node'
  const children = connections.filter(
    ({ type = 'parOf', srcId, destId }) => type === 'parOf' && srcId === top.attributes.modelId && isText(destId),
  )
  const presented = new Map<string, Set<string>>()
  for (const { type, srcId, destId } of connections) {
    if (type !== 'presOf') continue
    presented.set(destId, (presented.get(destId) ?? new Set()).add(srcId))
  }
  return { points: byId, topCount: new Set(children.map(({ destId }) => destId)).size, presented }
}

// --- The layout: constraints and the parts that hold text ---

interface Layout {
  /** By part and side, such as "text1 w"; undefined for a side that is set twice. */
  constraints: Map<string, XmlElement | undefined>
  /** Parts by name; undefined for a name that stands for several. */
  nodes: Map<string, XmlElement | undefined>
  /** Parts that hold the text of another one. */
  texts: XmlElement[]
}

const comparisons: Readonly<Record<string, (count: number, value: number) => boolean>> = {
  equ: (count, value) => count === value,
  neq: (count, value) => count !== value,
  gt: (count, value) => count > value,
  gte: (count, value) => count >= value,
  lt: (count, value) => count < value,
  lte: (count, value) => count <= value,
}

/** The branch that the number of texts chooses; undefined when it asks for something else. */
const chooseBranch = (choice: XmlElement, count: number) => {
  for (const branch of elementsOf(choice, 'dgm:if')) {
    const { func, axis, ptType = 'node', op = '', val } = branch.attributes
    const compare = comparisons[op]
    const value = toNumber(val)
    if (func !== 'cnt' || axis !== 'ch' || ptType !== 'node' || !compare || value === undefined) return undefined
    if (compare(count, value)) return branch
  }
  return childOf(choice, 'dgm:else')
}

const holdsText = (node: XmlElement) => {
  const shape = childOf(node, 'dgm:shape')?.attributes
  return (
    node.attributes.name !== undefined &&
    node.attributes.moveWith !== undefined &&
    childOf(node, 'dgm:alg')?.attributes.type === 'tx' &&
    shape?.type === 'rect' &&
    isTrueFlag(shape.hideGeom)
  )
}

const setOnce = (map: Map<string, XmlElement | undefined>, key: string, value: XmlElement) =>
  map.set(key, map.has(key) ? undefined : value)

/** Undefined for a definition that is larger than any real one. */
const readLayout = (root: XmlElement, count: number): Layout | undefined => {
  const layout: Layout = { constraints: new Map(), nodes: new Map(), texts: [] }
  let visited = 0
  const walk = (node: XmlElement, depth: number, gathers: boolean): boolean => {
    if (++visited > mostNodes || depth > deepest) return false
    if (gathers) {
      for (const constraint of elementsOf(childOf(node, 'dgm:constrLst'), 'dgm:constr')) {
        const { for: scope, forName, type = '' } = constraint.attributes
        if (scope === 'ch' && forName && /^[ltrbwh]$/.test(type)) {
          setOnce(layout.constraints, `${forName} ${type}`, constraint)
        }
      }
    }
    for (const child of elementsOf(node)) {
      if (child.name === 'dgm:choose') {
        const branch = chooseBranch(child, count)
        if (branch && !walk(branch, depth + 1, gathers)) return false
      } else if (child.name === 'dgm:layoutNode') {
        if (child.attributes.name) setOnce(layout.nodes, child.attributes.name, child)
        if (holdsText(child)) layout.texts.push(child)
        if (!walk(child, depth + 1, false)) return false
      }
    }
    return true
  }
  return walk(root, 0, true) ? layout : undefined
}

/** What a part's side measures when the whole measures `size`; undefined for constraints of other kinds. */
const constraintValue = ({ constraints }: Layout, name: string, side: string, size: { w: number; h: number }) => {
  const { op, refFor, refForName, refPtType, refType, fact } = constraints.get(`${name} ${side}`)?.attributes ?? {}
  const factor = toNumber(fact)
  const isPlain = (op ?? 'equ') === 'equ' && (refFor ?? 'self') === 'self' && !refForName && !refPtType
  if (!isPlain || factor === undefined || Math.abs(factor) > largestFactor) return undefined
  return refType === 'w' || refType === 'h' ? factor * size[refType] : undefined
}

const nodeBox = (layout: Layout, name: string, size: { w: number; h: number }): Box | undefined => {
  const value = (side: string) => constraintValue(layout, name, side, size)
  const [w, h] = [value('w'), value('h')]
  if (!w || !h || w < 0 || h < 0) return undefined
  const [right, bottom] = [value('r'), value('b')]
  const x = value('l') ?? (right === undefined ? undefined : right - w)
  const y = value('t') ?? (bottom === undefined ? undefined : bottom - h)
  return x === undefined || y === undefined ? undefined : { x, y, w, h }
}

// --- Shapes ---

const isTurned = (transform: XmlElement | undefined) =>
  ['rot', 'flipH', 'flipV'].some(name => !/^(?:|0|false)$/.test(transform?.attributes[name] ?? ''))

/** The shape's box, unless its text already has a place of its own. */
const openBox = (shape: XmlElement) => {
  const own = childOf(shape, 'p:spPr', 'a:xfrm')
  const text = childOf(shape, 'p:txXfrm')
  const box = readXfrmBox(own)
  const textBox = readXfrmBox(text)
  if (!box || isTurned(own) || isTurned(text)) return undefined
  const isSame = !textBox || (['x', 'y', 'w', 'h'] as const).every(side => Math.abs(textBox[side] - box[side]) < 1)
  return isSame ? box : undefined
}

const presentationName = (point: XmlElement | undefined) => childOf(point, 'dgm:prSet')?.attributes.presName

const findTextBox = (shape: XmlElement, data: DiagramData, layout: Layout): Box | undefined => {
  const id = shape.attributes.modelId
  const name = presentationName(data.points.get(id))
  const box = openBox(shape)
  if (!name || !box) return undefined
  const [text, ...others] = layout.texts.filter(({ attributes }) => attributes.moveWith === name)
  const textName = text?.attributes.name
  if (!textName || others.length || layout.nodes.get(textName) !== text) return undefined
  const holders = [...data.points.values()].filter(point => presentationName(point) === textName)
  const shown = data.presented.get(id)
  const texts = data.presented.get(holders[0]?.attributes.modelId ?? '')
  if (holders.length !== 1 || ![...(shown ?? [])].some(source => texts?.has(source))) return undefined

  const fractions = { w: 1, h: 1 }
  const across = constraintValue(layout, name, 'w', fractions)
  const down = constraintValue(layout, name, 'h', fractions)
  const refersToSide = (side: string) => layout.constraints.get(`${name} ${side}`)?.attributes.refType === side
  if (!across || !down || across < 0 || down < 0 || !refersToSide('w') || !refersToSide('h')) return undefined
  const size = { w: box.w / across, h: box.h / down }
  const shapeNode = nodeBox(layout, name, size)
  const textNode = nodeBox(layout, textName, size)
  if (!isLength(size.w) || !isLength(size.h) || !shapeNode || !textNode) return undefined
  return { x: box.x + textNode.x - shapeNode.x, y: box.y + textNode.y - shapeNode.y, w: textNode.w, h: textNode.h }
}

const toTransform = ({ x, y, w, h }: Box): XmlElement => {
  const element = (name: string, attributes: Record<string, string>, children: XmlElement[] = []) => ({
    name,
    attributes,
    children,
  })
  return element('p:txXfrm', {}, [
    element('a:off', { x: String(x), y: String(y) }),
    element('a:ext', { cx: String(w), cy: String(h) }),
  ])
}

/** The text frames that follow from a diagram's layout, by the shapes' `modelId`; empty for most layouts. */
export const compositeTextFrames = (
  shapes: XmlElement[],
  data: XmlElement | undefined,
  definition: XmlElement | undefined,
): Map<string, XmlElement> => {
  const frames = new Map<string, XmlElement>()
  const root = childOf(definition, 'dgm:layoutNode')
  if (childOf(root, 'dgm:alg')?.attributes.type !== 'composite' || shapes.length > mostShapes) return frames
  const read = readData(data)
  const layout = read?.topCount ? readLayout(root!, read.topCount) : undefined
  if (!read || !layout) return frames
  for (const shape of shapes) {
    const box = findTextBox(shape, read, layout)
    if (box && Object.values(box).every(isLength)) frames.set(shape.attributes.modelId, toTransform(box))
  }
  return frames
}
