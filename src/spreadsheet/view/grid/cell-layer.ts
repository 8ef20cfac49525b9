// The texts of the cells: elements laid over the canvas. While the grid scrolls they move together, in one layer; an
// element is filled only when its cell comes into view or the sheet has changed.
import type { CellContent } from './config'
import type { Block, Frame } from './frame'

/**
 * The revision is the one at which the element was last filled; if it is behind the layer's, the
 * element is kept but filled anew.
 */
interface CellElement {
  element: HTMLElement
  revision: number
}

const spareElements = 500

/** Beyond this distance from the layer's origin places are no longer exact. */
const maxDistance = 1_000_000

export const createCellLayer = (viewport: HTMLElement) => {
  const page = viewport.ownerDocument
  const clip = page.createElement('div')
  // Cuts texts off at the headers and lets pointer events through to what lies beneath.
  clip.style.cssText = 'position:absolute;overflow:hidden;pointer-events:none'
  const layer = page.createElement('div')
  layer.style.cssText = 'position:absolute;left:0;top:0;width:0;height:0;will-change:transform'
  clip.appendChild(layer)
  viewport.appendChild(clip)

  const shown = new Map<string, CellElement>()
  const spare: HTMLElement[] = []
  // The scroll position against which all shown elements are placed. It may change only when none
  // are shown, or those left would be in the wrong place.
  let origin = { x: 0, y: 0 }
  let revision = 0

  // Nothing is reset here, so whatever fills the element next must replace what the last cell left
  // in it.
  const put = (element: HTMLElement) => {
    element.remove()
    if (spare.length < spareElements) spare.push(element)
  }
  const clear = () => {
    for (const { element } of shown.values()) put(element)
    shown.clear()
  }
  const fill = (element: HTMLElement, content: CellContent, block: Block, { x, y }: Frame) => {
    const { left: spillLeft = 0, right: spillRight = 0 } = content.spill ?? {}
    const { style } = element
    style.position = 'absolute'
    // Blocks are placed relative to the visible area. At left 120 with x 300 and origin 0 the
    // element goes to 420, and the layer's shift of -300 brings it back to 120.
    style.left = `${block.left + x - origin.x - spillLeft}px`
    style.top = `${block.top + y - origin.y}px`
    style.width = `${block.width + spillLeft + spillRight}px`
    style.height = `${block.height}px`
    content.fill(element)
  }

  return {
    /** Has every element filled anew at the next drawing. */
    invalidate() {
      revision++
    },
    draw(frame: Frame, blocks: Block[]) {
      const { config, x, y, width, height, indexWidth } = frame
      clip.style.left = `${indexWidth}px`
      clip.style.top = `${config.HEADER_HEIGHT}px`
      clip.style.width = `${Math.max(0, width - indexWidth)}px`
      clip.style.height = `${Math.max(0, height - config.HEADER_HEIGHT)}px`
      if (Math.abs(x - origin.x) > maxDistance || Math.abs(y - origin.y) > maxDistance) {
        clear()
        origin = { x, y }
      }
      const seen = new Set<string>()
      const added = page.createDocumentFragment()
      for (const block of blocks) {
        const key = `${block.row}:${block.col}`
        const known = shown.get(key)
        // Only the revision is compared, not the block's place or size, so other row or column
        // sizes need `invalidate` first.
        if (known?.revision === revision) {
          seen.add(key)
          continue
        }
        const content = config.BODY_CELL_RENDER_METHOD({ rowIndex: block.row, colIndex: block.col })
        // Not marked as seen, so an element that the cell had before is taken away below.
        if (!content) continue
        seen.add(key)
        const element = known?.element ?? spare.pop() ?? page.createElement('div')
        fill(element, content, block, frame)
        shown.set(key, { element, revision })
        if (!known) added.appendChild(element)
      }
      for (const [key, { element }] of shown) {
        if (seen.has(key)) continue
        shown.delete(key)
        put(element)
      }
      layer.appendChild(added)
      // Scrolling changes just this for elements that stay in view.
      layer.style.transform = `translate(${origin.x - x}px, ${origin.y - y}px)`
    },
  }
}
