/** Text that reads as one piece, although the markup may split it over several nodes. */
export interface TextRun {
  nodes: Text[]
  text: string
}

const excludedSelectors =
  'script, style, textarea, input, select, button, .viewer-actions, .viewer-watermark, .state-panel, .pdf-toolbar, ' +
  '.pdf-nav-pane, [aria-hidden="true"], .textLayer, .annotationLayer, .xfaLayer, svg, canvas, iframe, video, audio'

/** Elements that words run through. Every other one ends the text before it and begins a new one. */
const inlineNames = new Set(
  (
    'a abbr acronym b bdi bdo big cite code data del dfn em font i ins kbd label mark nobr q s samp small span strike ' +
    'strong sub sup time tt u var wbr'
  ).split(' '),
)

const blockOf = (node: Node) => {
  let block = node.parentElement
  while (block && inlineNames.has(block.localName)) block = block.parentElement
  return block
}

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
    const begins = isText ? blockOf(node) !== block : !inlineNames.has((node as Element).localName)
    if ((begins || excluded.has(node)) && nodes.length) {
      const run = finish()
      if (run) yield run
    }
    if (isText) {
      if (!nodes.length) block = blockOf(node)
      nodes.push(node as Text)
    }
    node = excluded.has(node) ? skip() : walker.nextNode()
  }
  const last = nodes.length ? finish() : undefined
  if (last) yield last
}
