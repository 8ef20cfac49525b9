import { readFileSync } from 'node:fs'

const wanted =
  /\.(textLayer|annotationLayer|xfa\w+|pdfViewer|hiddenCanvasElement)\b|^\[data-main-rotation|#hiddenCopyElement/
const unwanted =
  /annotationEditor|\.spread|\.scroll(Horizontal|Wrapped)|canvasWrapper svg|\.loading|singlePageView|dummyPage/
const wantedVariable = /^--(page|pdfViewer|xfa|viewer-container)-/

/** @param {string} css @returns {[prelude: string, body: string][]} */
const blocksOf = css => {
  /** @type {[string, string][]} */
  const blocks = []
  let depth = 0
  let start = 0
  let opening = 0
  for (const { 0: brace, index } of css
    .replace(/\/\*[\s\S]*?\*\//g, comment => ' '.repeat(comment.length))
    .matchAll(/[{}]/g)) {
    if (brace === '{') {
      if (!depth++) opening = index
    } else if (!--depth) {
      blocks.push([css.slice(start, opening).trim(), css.slice(opening + 1, index)])
      start = index + 1
    }
  }
  return blocks
}

/**
 * Old web views know no `:is()`; where it holds one selector, writing that out means the same.
 * @param {string} selector
 * @returns {string}
 */
const withoutIs = selector => {
  const flat = selector.replace(/((?:[.[][\w-]+(?:="\w+"\])?)*):is\(([^(),]*)\)/g, '$2$1')
  return flat === selector ? flat : withoutIs(flat)
}

/** @param {string} css @returns {string} */
const prune = css =>
  blocksOf(css)
    .map(([prelude, body]) => {
      if (prelude.startsWith('@')) {
        const inner = prune(body)
        return inner && `${prelude}{${inner}}`
      }
      if (prelude === ':root') {
        const kept = body.split(/;\s*(?=--|[a-z-]+:|$)/).filter(declaration => wantedVariable.test(declaration.trim()))
        return kept.length ? `:root{${kept.join(';')}}` : ''
      }
      return wanted.test(prelude) && !unwanted.test(prelude) ? `${withoutIs(prelude)}{${body}}` : ''
    })
    .join('')

/**
 * Serves the PDF kit's stylesheet without its editor and toolbar, which are nine tenths of it and bring 31 pictures.
 * @type {import('vite').Plugin}
 */
export const pdfKitStyle = {
  name: 'pdf-kit-style',
  enforce: 'pre',
  load(id) {
    const [file = ''] = id.split('?')
    return file.endsWith('pdfjs-dist/legacy/web/pdf_viewer.css') ? prune(readFileSync(file, 'utf8')) : undefined
  },
}
