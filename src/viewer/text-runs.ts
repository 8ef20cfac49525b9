import { blockOf, isInline } from './inline-elements'

/** Text that reads as one piece, although the markup may split it over several nodes. */
export interface TextRun {
  nodes: Text[]
  text: string
}

const excludedSelectors =
  'script, style, textarea, input, select, button, .viewer-actions, .viewer-watermark, .state-panel, .pdf-toolbar, ' +
  '.pdf-nav-pane, [aria-hidden="true"], .textLayer, .annotationLayer, .xfaLayer, svg, canvas, iframe, video, audio'

/** The readable text below a root in document order, without controls, drawings and what only machines read. */
export function* textRunsBelow(root: Element): Generator<TextRun> {
  if (root.closest(excludedSelectors)) return
  const excluded = new Set<Node>(root.querySelectorAll(excludedSelectors))
  const walker = root.ownerDocument.createTreeWalker(root, NodeFilter.SHOW_ELEMENT | NodeFilter.SHOW_TEXT)
  let nodes: Text[] = []
  let block: Element | null = null
  const finish = () => {
    const text = nodes.map(({ data }) => data).join('')
    const run = { nodes, text }
    nodes = []
    return /\S/.test(text) ? run : undefined
  }
  /** The next node that does not lie below the present one. */
  const skip = () => {
    for (let next = walker.nextSibling(); ; next = walker.nextSibling()) if (next || !walker.parentNode()) return next
  }

  for (let node = walker.nextNode(); node; ) {
    const isText = node.nodeType === 3
    const begins = isText ? blockOf(node.parentElement) !== block : !isInline(node as Element)
    if ((begins || excluded.has(node)) && nodes.length) {
      const run = finish()
      if (run) yield run
    }
    if (isText) {
      if (!nodes.length) block = blockOf(node.parentElement)
      nodes.push(node as Text)
    }
    node = excluded.has(node) ? skip() : walker.nextNode()
  }
  const last = nodes.length ? finish() : undefined
  if (last) yield last
}
