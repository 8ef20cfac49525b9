// A scrolling element whose content is far taller than any element may be. The web view scrolls it, with its own inertia
// and scroll bars; what is seen lies in a viewport that stays in place and is drawn anew.

/** Web views cut elements off somewhere above this, the earlier the finer the screen. */
const maxContentSize = 8_000_000

interface ScrollPosition {
  x: number
  y: number
}

export const createScroller = (container: HTMLElement, onScroll: () => void) => {
  const page = container.ownerDocument
  container.style.cssText = 'position:relative;overflow:auto;width:100%;height:100%;outline:none;contain:strict'
  const viewport = page.createElement('div')
  viewport.style.cssText = 'position:sticky;left:0;top:0;width:0;height:0;z-index:1'
  const content = page.createElement('div')
  content.style.cssText = 'position:absolute;left:0;top:0;width:1px;height:1px'
  container.replaceChildren(viewport, content)

  let contentHeight = 0
  let position: ScrollPosition = { x: 0, y: 0 }
  let lastTop = 0

  const limits = () => ({
    /** How far the element scrolls, and how far the content does. */
    element: Math.max(0, container.scrollHeight - container.clientHeight),
    content: Math.max(0, contentHeight - container.clientHeight),
  })
  const isScaled = () => contentHeight > maxContentSize

  /** Moves the scroll bar to where the position is, without moving the content. */
  const alignScrollBar = () => {
    const { element, content } = limits()
    const top = isScaled() && content ? Math.round((position.y / content) * element) : position.y
    if (Math.abs(container.scrollTop - top) > 1) container.scrollTop = top
    lastTop = container.scrollTop
  }

  /**
   * Small steps are a finger's or a wheel's and move the content as far as the element; a large one comes from the
   * scroll bar and means a share of the whole.
   */
  const follow = () => {
    const top = container.scrollTop
    const { element, content } = limits()
    if (!isScaled()) position = { x: container.scrollLeft, y: Math.min(top, content) }
    else {
      const step = top - lastTop
      const isSmall = Math.abs(step) < container.clientHeight * 3
      const y = isSmall ? position.y + step : (top / element) * content
      position = { x: container.scrollLeft, y: Math.min(Math.max(y, 0), content) }
      lastTop = top
      const isAtEdge = (top <= 0 && position.y > 0) || (top >= element - 1 && position.y < content)
      if (isAtEdge) alignScrollBar()
    }
  }
  const listen = () => {
    follow()
    onScroll()
  }
  container.addEventListener('scroll', listen, { passive: true })

  return {
    viewport,
    get position() {
      return position
    },
    setContentSize(width: number, height: number) {
      contentHeight = height
      content.style.width = `${Math.max(1, width)}px`
      content.style.height = `${Math.max(1, Math.min(height, maxContentSize))}px`
      position = { x: container.scrollLeft, y: Math.min(position.y, limits().content) }
      alignScrollBar()
    },
    scrollTo({ x = position.x, y = position.y }: Partial<ScrollPosition>) {
      container.scrollLeft = Math.max(0, x)
      position = { x: container.scrollLeft, y: Math.min(Math.max(0, y), limits().content) }
      alignScrollBar()
    },
    destroy: () => container.removeEventListener('scroll', listen),
  }
}
