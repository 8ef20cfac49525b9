// The diagram page's script: what the host app may call.
import { checkedSvg } from './checked-svg'
import { draw } from './renderer'

/** What the host app puts into the page. */
declare const VantorMermaid: {
  /** Takes the JSON text that confirms a capture. */
  result(text: string): void
}

type DiagramAnswer =
  /** The SVG is null where the answer would be too long for the host's bridge. */
  { requestID: unknown; width: number; height: number; svg: string | null } | { requestID: unknown; error: string }

const longestAnswer = 2_000_000
const longestError = 500

const container = document.getElementById('diagram') as HTMLElement
const viewport = document.querySelector('meta[name=viewport]') as HTMLMetaElement

/** The newest request; the diagram of any other is not to be shown. */
let latestRequest: unknown
/** Settles, and never fails, when the last render that was asked for is done. */
let queue: Promise<unknown> = Promise.resolve()

const setViewport = (zoomable: unknown) => {
  const zoom = zoomable === true ? 'minimum-scale=1, maximum-scale=10' : 'maximum-scale=1, user-scalable=no'
  viewport.content = `width=device-width, initial-scale=1, ${zoom}`
}

const clearDiagram = () => {
  container.textContent = ''
}

const stale = (requestID: unknown): DiagramAnswer => ({ requestID, error: 'stale' })

/** Shows an SVG and answers what the host may keep of it. Throws where it fails the check. */
const mount = (input: unknown, requestID: unknown, zoomable: unknown): DiagramAnswer => {
  const { root, width, height } = checkedSvg(input)
  setViewport(zoomable)
  if (requestID !== latestRequest) return stale(requestID)
  clearDiagram()
  const answer = { requestID, width, height, svg: new XMLSerializer().serializeToString(root) }
  container.append(root)
  return JSON.stringify(answer).length > longestAnswer ? { ...answer, svg: null } : answer
}

const renderAndMount = async (
  source: unknown,
  dark: unknown,
  requestID: unknown,
  zoomable: unknown,
): Promise<DiagramAnswer> => {
  if (requestID !== latestRequest) return stale(requestID)
  try {
    const svg = await draw(source, dark === true, `graph-${requestID}`)
    return requestID === latestRequest ? mount(svg, requestID, zoomable) : stale(requestID)
  } catch (error) {
    if (requestID === latestRequest) clearDiagram()
    const message = String((error as Partial<Error> | undefined)?.message || '图表渲染失败。')
    return { requestID, error: message.slice(0, longestError) }
  }
}

/** Draws a source and shows it, unless a newer request comes; renders one after the other. */
const vantorRender = (source: unknown, dark: unknown, requestID: unknown, zoomable: unknown) => {
  latestRequest = requestID
  setViewport(zoomable)
  clearDiagram()
  const answer = queue.then(() => renderAndMount(source, dark, requestID, zoomable))
  queue = answer
  return answer
}

/** Shows an SVG of an earlier answer at once, without rendering. */
const vantorMount = (svg: unknown, requestID: unknown, zoomable: unknown): DiagramAnswer => {
  latestRequest = requestID
  try {
    return mount(svg, requestID, zoomable)
  } catch {
    clearDiagram()
    return { requestID, error: 'invalid-cache' }
  }
}

/** Drops the newest request, or only the one that is named. */
const vantorCancel = (requestID?: unknown) => {
  if ((requestID ?? latestRequest) !== latestRequest) return
  latestRequest = undefined
  clearDiagram()
}

/** Lets the diagram take any size, and confirms it once that has been painted. */
const vantorPrepareCapture = (requestID: unknown) => {
  const svg = container.querySelector('svg')
  if (svg) Object.assign(svg.style, { maxWidth: 'none', maxHeight: 'none' })
  const confirm = () => VantorMermaid.result(JSON.stringify({ requestID, ready: true }))
  requestAnimationFrame(() => requestAnimationFrame(confirm))
}

Object.assign(window, { vantorRender, vantorMount, vantorCancel, vantorPrepareCapture })
