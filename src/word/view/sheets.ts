// Cuts a document at its page breaks and lays the pieces on sheets.

const marker = '<span class="zelvo-page-break"></span>'

const startTag = /<(?:p|table|section)\b[^>]*?\sstyle="([^"]*)"[^>]*>/gi

/** Markup with a page break before everything whose style asks for a new page. */
export const markPageBreaks = (markup: string) =>
  markup.replace(startTag, (tag, style) => (/\bbreak-before\s*:\s*page/i.test(style) ? marker + tag : tag))

/** Moves a break out of elements in which nothing stands before or after it, so that no empty ones remain. */
const moveOut = (mark: Element, root: Node) => {
  while (mark.parentElement && mark.parentNode !== root && !mark.previousSibling) mark.parentElement.before(mark)
  while (mark.parentElement && mark.parentNode !== root && !mark.nextSibling) mark.parentElement.after(mark)
}

/** Whatever a break cuts goes on in elements of the same kind and look on the next sheet. */
const cut = (content: DocumentFragment) => {
  const page = content.ownerDocument
  const pieces: DocumentFragment[] = []
  const range = page.createRange()
  for (const mark of content.querySelectorAll('.zelvo-page-break')) {
    moveOut(mark, content)
    range.setStart(content, 0)
    range.setEndBefore(mark)
    pieces.push(range.extractContents())
    mark.remove()
  }
  return [...pieces, content]
}

const emptySheet = (page: Document) => {
  const filler = page.createElement('p')
  filler.className = 'zelvo-paragraph'
  filler.append(page.createElement('br'))
  return filler
}

/** A stage of sheets, one for each piece between two page breaks. */
export const buildSheets = (content: DocumentFragment) => {
  const page = content.ownerDocument
  const stage = page.createElement('div')
  stage.className = 'zelvo-stage'
  for (const piece of cut(content)) {
    const sheet = page.createElement('section')
    sheet.className = 'zelvo-page'
    const root = page.createElement('div')
    root.className = 'zelvo-root'
    root.append(piece.childNodes.length ? piece : emptySheet(page))
    sheet.append(root)
    stage.append(sheet)
  }
  return stage
}
