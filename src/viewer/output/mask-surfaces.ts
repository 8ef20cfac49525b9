// The pages while the mask designer is open: each is covered by a canvas that holds its covers and stamps.

import type { PrintMaskRegion } from './mask'
import { listenToCoverDrawing } from './mask-drawing'
import { visibleArea } from './visible-area'

interface SurfaceSettings {
  /** Covered as a whole where there are no pages. */
  root: HTMLElement
  pages: readonly HTMLElement[]
  /** Whether something lies over the whole document and on no page of it. */
  hasLoose: boolean
  color: string
  /** A drag over an armed page is over; it drew a cover or nothing. */
  onDrawn(region: PrintMaskRegion | undefined): void
}

/** Lets elements hold others at places of their own, and gives them back as they were. */
const createPositions = () => {
  const before = new Map<HTMLElement, string>()
  return {
    hold(element: HTMLElement) {
      if (before.has(element)) return
      before.set(element, element.style.position)
      if (getComputedStyle(element).position === 'static') element.style.position = 'relative'
    },
    restore() {
      for (const [element, position] of before) element.style.position = position
    },
  }
}

export const createMaskSurfaces = ({ root, pages, hasLoose, color, onDrawn }: SurfaceSettings) => {
  const positions = createPositions()
  positions.hold(root)
  const cover = (element: HTMLElement, pageIndex?: number) => {
    positions.hold(element)
    const canvas = element.ownerDocument.createElement('div')
    canvas.className = 'qv-print-mask-canvas'
    element.append(canvas)
    listenToCoverDrawing({ canvas, pageIndex, color, onEnd: onDrawn })
    return { element, canvas, pageIndex }
  }
  const surfaces = pages.length ? pages.map((page, index) => cover(page, index)) : [cover(root)]
  /** Shows what lies on no page; nobody draws here. */
  const whole = hasLoose && pages.length && !pages.includes(root) ? cover(root) : undefined
  const covered = whole ? [...surfaces, whole] : surfaces

  // Views that draw a page anew throw away what they don't know.
  const observer = new MutationObserver(() => {
    for (const { element, canvas } of covered) if (canvas.parentNode !== element) element.append(canvas)
  })
  for (const { element } of covered) observer.observe(element, { childList: true })

  const findTarget = () => {
    const areas = surfaces.map(({ element }) => visibleArea(element))
    return surfaces[areas.indexOf(Math.max(...areas))]
  }
  const disarm = () => {
    for (const { canvas } of surfaces) canvas.classList.remove('is-armed')
  }

  return {
    /** Puts an element on the page of a region; one that no page has stays out of sight. */
    place(element: HTMLElement, { pageIndex }: PrintMaskRegion) {
      const surface =
        pageIndex === undefined ? (whole ?? surfaces[0]) : surfaces.find(each => each.pageIndex === pageIndex)
      surface?.canvas.append(element)
    },
    clear() {
      for (const { canvas } of covered) canvas.replaceChildren()
    },
    /** Lets one cover be drawn on the page of which most is seen. */
    arm() {
      disarm()
      findTarget().canvas.classList.add('is-armed')
    },
    disarm,
    /** The number of that page; none where there are no pages. */
    targetIndex: () => findTarget().pageIndex,
    release() {
      observer.disconnect()
      for (const { canvas } of covered) canvas.remove()
      positions.restore()
    },
  }
}
