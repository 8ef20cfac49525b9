// The kit colours the triangles of a mesh pixel by pixel, all in one go. Here it gets them in portions, so that it can be
// stopped between two of them.

/** Triangles, or fields of two triangles. Each may be as large as the page. */
const portion = 20

/** How the kit names a figure that is a net of fields, as opposed to single triangles. */
const net = 2

interface Figure {
  type: number
  /** Numbers of points: the nodes of the net row by row, or three for each triangle. */
  coords: Int32Array
  colors: Int32Array
  verticesPerRow?: number
}

function* portionsOf({ type, coords, colors, verticesPerRow: row = 0 }: Figure): Generator<Figure> {
  if (type !== net) {
    for (let from = 0; from < coords.length; from += portion * 3) {
      const take = (points: Int32Array) => points.subarray(from, from + portion * 3)
      yield { type, coords: take(coords), colors: take(colors) }
    }
    return
  }
  const lastRow = (Math.floor(coords.length / row) - 1) * row
  for (let start = 0; start < lastRow; start += row) {
    for (let column = 0; column < row - 1; column += portion) {
      const from = start + column
      const width = Math.min(portion + 1, row - column)
      const take = (points: Int32Array) => {
        const taken = new Int32Array(width * 2)
        taken.set(points.subarray(from, from + width))
        taken.set(points.subarray(from + row, from + row + width), width)
        return taken
      }
      yield { type, coords: take(coords), colors: take(colors), verticesPerRow: width }
    }
  }
}

/** What the kit's worker hands over for a page, by name. */
interface KitObjects {
  resolve(name: string, value?: unknown): void
}

/** A mesh as the kit hands it over: its name, kind, points, colours and figures. */
type Mesh = ['Mesh', unknown, unknown, unknown, Iterable<Figure>]

const isMesh = (value: unknown): value is Mesh => Array.isArray(value) && value[0] === 'Mesh'

const watched = new WeakSet<KitObjects>()

/** Calls `check` between the portions of every mesh; it throws to end the part of the drawing that has the mesh. */
export const watchMeshes = (objects: KitObjects, check: () => void, getDrawing: () => unknown) => {
  if (watched.has(objects)) return
  watched.add(objects)
  const resolve = objects.resolve.bind(objects)
  objects.resolve = (name, value) => {
    if (isMesh(value)) {
      const figures = value[4]
      let unfinishedIn: unknown = null
      value[4] = {
        *[Symbol.iterator]() {
          const drawing = getDrawing()
          // A mesh that was ended is not begun again in the same drawing: thousands of areas may be filled with it.
          if (drawing === unfinishedIn) return
          unfinishedIn = drawing
          for (const figure of figures) {
            for (const part of portionsOf(figure)) {
              check()
              yield part
            }
          }
          unfinishedIn = null
        },
      }
    }
    resolve(name, value)
  }
}
