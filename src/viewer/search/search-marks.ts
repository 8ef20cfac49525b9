import { type TextRun, textRunsBelow } from './text-runs'

/** One match on the page. It has several marks where the markup splits its text. */
export interface MarkedMatch {
  text: string
  marks: HTMLElement[]
}

interface Span {
  start: number
  end: number
}

/** What became of a text node: the text that it kept, and what now stands behind it. */
interface Split {
  kept: string
  rest: (HTMLElement | Text)[]
}

const findSpans = ({ text }: TextRun, pattern: RegExp, most: number) => {
  const spans: Span[] = []
  for (const match of text.matchAll(pattern)) {
    if (spans.length >= most) break
    spans.push({ start: match.index!, end: match.index! + match[0].length })
  }
  return spans
}

/**
 * Marks matches in the text of a document. It can be asked again when the document changed: marks that still hold stay
 * untouched, so that only what changed is laid out anew.
 */
export const createSearchMarks = (className: string) => {
  const splits = new Map<Text, Split>()
  /** The node that each piece was split off. */
  const origins = new Map<Node, Text>()
  const matchOf = new Map<Element | null, MarkedMatch>()

  /** Gives a node its whole text back, unless the document's view has written another one since. */
  const restore = (node: Text) => {
    const { kept, rest } = splits.get(node)!
    if (node.data === kept) node.appendData(rest.map(piece => piece.textContent).join(''))
    for (const piece of rest) {
      origins.delete(piece.firstChild ?? piece)
      matchOf.delete(piece as HTMLElement)
      piece.remove()
    }
    splits.delete(node)
  }

  /** Marks parts of a node, the last one first. */
  const split = (node: Text, parts: readonly (Span & { match: MarkedMatch })[]) => {
    const rest: Split['rest'] = []
    for (const { start, end, match } of parts) {
      const after = end < node.length ? [node.splitText(end)] : []
      const matched = node.splitText(start)
      const mark = node.ownerDocument.createElement('mark')
      mark.className = className
      matched.replaceWith(mark)
      mark.append(matched)
      match.marks.unshift(mark)
      matchOf.set(mark, match)
      for (const piece of [matched, ...after]) origins.set(piece, node)
      rest.unshift(mark, ...after)
    }
    splits.set(node, { kept: node.data, rest })
  }

  const markSpans = ({ nodes, text }: TextRun, spans: readonly Span[]) => {
    const matches = spans.map(({ start, end }): MarkedMatch => ({ text: text.slice(start, end), marks: [] }))
    // Splitting a node moves what comes after it, so all goes from the end to the start.
    let end = text.length
    let next = spans.length - 1
    for (const node of nodes.filter(({ length }) => length > 0).reverse()) {
      const start = end - node.length
      const parts: (Span & { match: MarkedMatch })[] = []
      for (let index = next; index >= 0 && spans[index].end > start; index--) {
        const span = spans[index]
        const match = matches[index]
        parts.push({ start: Math.max(span.start, start) - start, end: Math.min(span.end, end) - start, match })
        // A match that begins before this node goes on in the one before.
        if (span.start >= start) next--
      }
      if (parts.length) split(node, parts)
      end = start
    }
    return matches
  }

  /** The matches that are marked in a run, and where. */
  const findMarked = ({ nodes }: TextRun) => {
    const marked: (Span & { match: MarkedMatch })[] = []
    let start = 0
    for (const node of nodes) {
      const match = matchOf.get(node.parentElement)
      const end = start + node.length
      const last = marked[marked.length - 1]
      if (match && last?.match === match) last.end = end
      else if (match) marked.push({ match, start, end })
      start = end
    }
    return marked
  }

  return {
    /** Marks the first matches below a root, and unmarks whatever is none any more. */
    update(root: Element, pattern: RegExp, most: number) {
      const matches: MarkedMatch[] = []
      const holding = new Set<Text>()
      // What the view wrote anew has to be read without the pieces of its old text.
      for (const [node, { kept }] of splits) if (node.data !== kept) restore(node)
      for (const run of textRunsBelow(root)) {
        const spans = findSpans(run, pattern, most - matches.length)
        const marked = findMarked(run)
        const holds =
          spans.length === marked.length &&
          spans.every(({ start, end }, index) => start === marked[index].start && end === marked[index].end)
        const nodes = [...new Set(run.nodes.map(node => origins.get(node) ?? node))]
        if (!holds) for (const node of nodes) if (splits.has(node)) restore(node)
        matches.push(...(holds ? marked.map(({ match }) => match) : markSpans({ ...run, nodes }, spans)))
        if (spans.length) for (const node of nodes) holding.add(node)
        if (matches.length >= most) break
      }
      for (const node of [...splits.keys()]) if (!holding.has(node)) restore(node)
      return matches
    },
    clear() {
      for (const node of [...splits.keys()]) restore(node)
    },
  }
}
