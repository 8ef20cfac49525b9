// Dragging the edge of a header makes its column wider or its row higher.

interface Edge {
  kind: 'column' | 'row'
  index: number
  /** Size when the drag began. */
  size: number
}

interface ResizeSettings {
  container: HTMLElement
  /** The edge under a point of the headers. */
  edgeAt(event: PointerEvent): Edge | undefined
  /** Called while an edge is dragged, with its new size. */
  onDrag(edge: Edge, size: number): void
  onDrop(edge: Edge, size: number): void
}

export const createResizing = ({ container, edgeAt, onDrag, onDrop }: ResizeSettings) => {
  let dragged: { edge: Edge; pointer: number; start: number } | undefined
  const place = (event: PointerEvent, { kind }: Edge) => (kind === 'column' ? event.clientX : event.clientY)
  const sizeAt = (event: PointerEvent) => dragged!.edge.size + place(event, dragged!.edge) - dragged!.start

  const onPointerDown = (event: PointerEvent) => {
    const edge = event.button === 0 ? edgeAt(event) : undefined
    if (!edge) return
    event.preventDefault()
    dragged = { edge, pointer: event.pointerId, start: place(event, edge) }
    container.setPointerCapture(event.pointerId)
  }
  const onPointerMove = (event: PointerEvent) => {
    if (event.pointerId === dragged?.pointer) return onDrag(dragged.edge, sizeAt(event))
    const edge = event.pointerType === 'mouse' && !event.buttons ? edgeAt(event) : undefined
    container.style.cursor = edge ? (edge.kind === 'column' ? 'col-resize' : 'row-resize') : ''
  }
  const onPointerUp = (event: PointerEvent) => {
    if (event.pointerId !== dragged?.pointer) return
    const size = sizeAt(event)
    const { edge } = dragged
    dragged = undefined
    onDrop(edge, size)
  }
  // Before the selection, which leaves alone what is handled here.
  container.addEventListener('pointerdown', onPointerDown, true)
  container.addEventListener('pointermove', onPointerMove)
  container.addEventListener('pointerup', onPointerUp)
  return () => {
    container.removeEventListener('pointerdown', onPointerDown, true)
    container.removeEventListener('pointermove', onPointerMove)
    container.removeEventListener('pointerup', onPointerUp)
  }
}
