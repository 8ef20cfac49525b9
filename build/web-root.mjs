// What the web root holds besides the viewer page and its modules. Paths are relative to the repository and to the root.
import { readdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

/**
 * Scripts, each built into a single file: workers, and what a page loads before its modules. Those that end in ".mjs" are
 * modules. `apart` names modules that another file holds, by how they are imported.
 * @typedef {{ from: string, to: string, global?: string, apart?: Record<string, string> }} Script
 * @type {Script[]}
 */
export const scripts = [
  { from: 'office/compatibility.ts', to: 'office/compatibility.js' },
  { from: 'src/pptx/worker/pptx.worker.ts', to: 'office/vendor/pptx/pptx.worker.js' },
  { from: 'src/ppt/worker/slidor.worker.ts', to: 'office/vendor/ppt/dist/slidor.worker.js' },
  {
    from: 'src/spreadsheet/worker/sheet.worker.ts',
    to: 'office/vendor/xlsx/sheet.worker.js',
    apart: { './library-workbook': './library-workbook.mjs' },
  },
  { from: 'src/spreadsheet/worker/library-workbook.ts', to: 'office/vendor/xlsx/library-workbook.mjs' },
  { from: 'src/word/docx/docx.worker.ts', to: 'office/vendor/docx/docx.worker.js' },
  { from: 'src/word/doc/doc.worker.ts', to: 'office/vendor/docx/doc.worker.js' },
  {
    from: 'src/codecs/drawing/preset-shapes.ts',
    to: 'office/vendor/docx/preset-shapes.js',
    global: 'paxelPresetShapes',
  },
  {
    from: 'src/codecs/pictures/shown-picture.ts',
    to: 'office/vendor/docx/pictures.js',
    global: 'paxelPictures',
  },
  { from: 'src/word/wordml/convert-wordml.ts', to: 'office/vendor/docx/wordml.js', global: 'paxelWordMl' },
  { from: 'src/pdf/worker/pdf.worker.ts', to: 'office/vendor/pdf/pdf.worker.mjs' },
  { from: 'src/markdown/math/math.ts', to: 'vantor/markdown/math/math.js' },
  { from: 'src/compatibility.ts', to: 'vantor/markdown/mermaid/compatibility.js' },
  { from: 'node_modules/mermaid/dist/mermaid.min.js', to: 'vantor/markdown/mermaid/mermaid.min.js' },
  { from: 'src/markdown/mermaid/mermaid-preview.ts', to: 'vantor/markdown/mermaid/mermaid-preview.js' },
]

const pdfKit = 'node_modules/pdfjs-dist'
const chineseFont = 'node_modules/@fontsource-variable/noto-sans-sc'
/** What a PDF's notes are shown as. */
const noteIcons = 'check comment help insert key newparagraph noicon note paperclip paragraph pushpin'.split(' ')

/**
 * Fonts in the one form that all web views read.
 * @param {string} from
 * @param {string} to
 */
const fonts = (from, to) =>
  readdirSync(fileURLToPath(new URL(`../${from}`, import.meta.url)))
    .filter(name => name.endsWith('.woff2'))
    .map(name => ({ from: `${from}/${name}`, to: `${to}/${name}` }))

/**
 * Files and folders that are shipped as they are.
 * @type {{ from: string, to: string }[]}
 */
export const copies = [
  { from: 'node_modules/jszip/dist/jszip.min.js', to: 'office/vendor/docx/jszip.min.js' },
  ...['cmaps', 'standard_fonts', 'wasm'].map(folder => ({
    from: `${pdfKit}/${folder}`,
    to: `office/vendor/pdf/${folder}`,
  })),
  ...noteIcons.map(name => ({
    from: `${pdfKit}/web/images/annotation-${name}.svg`,
    to: `office/vendor/pdf/images/annotation-${name}.svg`,
  })),
  { from: `${chineseFont}/index.css`, to: 'office/vendor/pdf/fonts/noto-sans-sc.css' },
  { from: `${chineseFont}/files`, to: 'office/vendor/pdf/fonts/files' },
  ...fonts('node_modules/@fontsource/carlito/files', 'office/vendor/fonts'),
  ...fonts('node_modules/@fontsource/caladea/files', 'office/vendor/fonts'),
  { from: 'src/markdown/math/math.html', to: 'vantor/markdown/math/math.html' },
  { from: 'node_modules/katex/dist/katex.min.js', to: 'vantor/markdown/math/katex.min.js' },
  { from: 'node_modules/katex/dist/katex.min.css', to: 'vantor/markdown/math/katex.min.css' },
  ...fonts('node_modules/katex/dist/fonts', 'vantor/markdown/math/fonts'),
  { from: 'src/markdown/mermaid/mermaid-preview.html', to: 'vantor/markdown/mermaid/mermaid-preview.html' },
]
