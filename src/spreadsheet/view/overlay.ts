// Pictures and charts over the cells. Their layer moves with the grid; only what is near the view is in the page.
import type { PlacedChart, PlacedImage, Placement } from '../protocol'
import { renderChartElement } from './chart'
import { indexColumnWidth } from './columns'
import { toggleHidden, type ViewElements } from './elements'
import { headerHeight } from './grid-config'
import { scaleSize } from './zoom-scale'

/** How near to the view an object must be. */
const margin = 240

interface OverlayView {
  scroll: { x: number; y: number }
  /** Size of the visible cell area. */
  viewport: { width: number; height: number }
  /**
   * Already applied to scroll and viewport, which are in zoomed pixels; only the boxes of the
   * objects are still multiplied by it.
   */
  zoom: number
}

/**
 * The order of calls matters: setObjects only empties the layer, and elements appear with the next
 * update, which also sets the view that imageAt reckons with.
 */
export const createOverlay = ({ imageViewport, layer }: Pick<ViewElements, 'imageViewport' | 'layer'>) => {
  const page = layer.ownerDocument
  let images: PlacedImage[] = []
  let charts: PlacedChart[] = []
  let view: OverlayView = { scroll: { x: 0, y: 0 }, viewport: { width: 0, height: 0 }, zoom: 1 }
  // Mirrors the children of the layer, keyed by the object record itself and not by its id.
  const shown = new Map<Placement, HTMLElement>()

  // Pixels from the corner of the cells, without the scroll, which the layer's transform adds for
  // all objects at once. At zoom 1.5 a left of 100 becomes 150.
  const boxOf = ({ left, top, width, height }: Placement) => ({
    left: Math.round(left * view.zoom),
    top: Math.round(top * view.zoom),
    width: scaleSize(width, view.zoom),
    height: scaleSize(height, view.zoom),
  })
  // With a view 800 wide, a picture 100 wide counts from x = -340, where its right edge is at
  // -240, up to x = 1040.
  const isNear = (object: Placement) => {
    const { left, top, width, height } = boxOf(object)
    const [x, y] = [left - view.scroll.x, top - view.scroll.y]
    const { viewport } = view
    return (
      x + width >= -margin && x <= viewport.width + margin && y + height >= -margin && y <= viewport.height + margin
    )
  }
  const createImage = ({ id, src }: PlacedImage, order: number) => {
    const image = page.createElement('img')
    image.className = 'excel-image'
    image.src = src
    image.alt = id
    image.dataset.imageIndex = String(order)
    image.draggable = false
    return image
  }
  const place = (element: HTMLElement, object: Placement, order: number) => {
    for (const [side, length] of Object.entries(boxOf(object))) element.style.setProperty(side, `${length}px`)
    element.style.zIndex = String(order)
  }

  return {
    setObjects(nextImages: PlacedImage[], nextCharts: PlacedChart[]) {
      // Compares the arrays themselves, so a new layout of the same sheet keeps its elements; a
      // change inside an array would go unnoticed.
      if (images === nextImages && charts === nextCharts) return
      images = nextImages
      charts = nextCharts
      shown.clear()
      layer.replaceChildren()
    },
    /** Follows the grid. Elements stay as long as their objects are near; a zoom only gives them other boxes. */
    update(next: OverlayView) {
      // Must be read before view is replaced, as boxOf uses the new zoom from then on.
      const isZoomed = next.zoom !== view.zoom
      view = next
      // Charts come after pictures and so get the higher z-index; imageAt relies on this order,
      // and a picture's order is also its index in images.
      const objects = [...images, ...charts]
      for (const [order, object] of objects.entries()) {
        const known = shown.get(object)
        if (!isNear(object)) {
          known?.remove()
          // Forgotten together with its element, so that the object gets a new one when it comes
          // near again.
          shown.delete(object)
        } else if (!known) {
          const element = 'series' in object ? renderChartElement(page, object) : createImage(object, order)
          place(element, object, order)
          shown.set(object, layer.appendChild(element))
        } else if (isZoomed) place(known, object, order)
      }
      toggleHidden(imageViewport, !shown.size)
      const { style } = imageViewport
      style.left = `${scaleSize(indexColumnWidth, view.zoom)}px`
      style.top = `${scaleSize(headerHeight, view.zoom)}px`
      style.width = `${view.viewport.width}px`
      style.height = `${view.viewport.height}px`
      layer.style.transform = `translate(${-view.scroll.x}px, ${-view.scroll.y}px)`
    },
    /** The topmost picture at a point of the page; none where a chart covers it. */
    imageAt({ clientX, clientY }: MouseEvent): PlacedImage | undefined {
      const area = imageViewport.getBoundingClientRect()
      const [x, y] = [clientX - area.left, clientY - area.top]
      // A point over the row numbers or column letters gives a negative x or y.
      if (!shown.size || x < 0 || y < 0 || x > area.width || y > area.height) return undefined
      const holds = (object: Placement) => {
        const { left, top, width, height } = boxOf(object)
        // Back from the view to the sheet: x = 50 with a scroll of 300 is 350, which is 30 into a
        // box that starts at 320.
        const [dx, dy] = [x + view.scroll.x - left, y + view.scroll.y - top]
        return dx >= 0 && dy >= 0 && dx <= width && dy <= height
      }
      return charts.some(holds) ? undefined : images.filter(holds).pop()
    },
  }
}
