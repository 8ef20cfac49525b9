// Parses web pages in turns: a long one read at once would keep the page from answering.

import { createTurns } from '../../viewer'

/** Letters that are read at once. Each may bring along all elements that stand open, so they have to be few. */
const together = 4000

/** Within more elements than this, reading takes ever longer; what follows is read as if they had ended. */
const deepest = 100

/** What a phone can hold. */
const mostElements = 500_000

/** The markup in pieces that end before a tag, so that reading can begin anew with the next one. */
function* cutBeforeTags(markup: string) {
  for (let start = 0; start < markup.length; ) {
    const tag = markup.indexOf('<', start + together)
    const end = tag < 0 ? markup.length : tag
    yield markup.slice(start, end)
    start = end
  }
}

const depthAtEnd = ({ body }: Document) => {
  let depth = 0
  for (let last = body?.lastElementChild; last; last = last.lastElementChild) depth++
  return depth
}

const countElements = (documents: Document[]) =>
  documents.reduce((sum, source) => sum + source.getElementsByTagName('*').length, 0)

interface ParsedHtml {
  /** One as a rule. Nothing in them runs or loads. */
  documents: Document[]
  /** More than a page can hold would follow. */
  isCut: boolean
}

/** Reads a web page as the browser would, apart from the page that shows it. Ends early when the signal aborts. */
export const parseHtml = async (markup: string, page: Document, signal?: AbortSignal): Promise<ParsedHtml> => {
  const begin = () => {
    const source = page.implementation.createHTMLDocument()
    source.open()
    return source
  }
  const documents = [begin()]
  let [source] = documents
  let isCut = false
  const takeTurn = createTurns()
  for (const piece of cutBeforeTags(markup)) {
    if (depthAtEnd(source) > deepest) {
      source.close()
      source = begin()
      documents.push(source)
    }
    source.write(piece)
    if (!(await takeTurn())) continue
    isCut = countElements(documents) > mostElements
    if (isCut || signal?.aborted) break
  }
  source.close()
  return { documents, isCut }
}
