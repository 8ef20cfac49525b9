// What the web root holds besides the viewer page and its modules. Paths are relative to the repository and to the root.

/**
 * Scripts, each built into a single file: workers, and what a page loads before its modules. Those that end in ".mjs" are
 * modules.
 * @type {{ from: string, to: string, global?: string }[]}
 */
export const scripts = [
  { from: 'office/compatibility.ts', to: 'office/compatibility.js' },
  { from: 'src/pptx/worker/pptx.worker.ts', to: 'office/vendor/pptx/pptx.worker.js' },
  { from: 'src/word/worker/docx.worker.ts', to: 'office/vendor/docx/docx.worker.js' },
  { from: 'node_modules/pdfjs-dist/legacy/build/pdf.worker.mjs', to: 'office/vendor/pdf/pdf.worker.mjs' },
]

const pdfKit = 'node_modules/pdfjs-dist'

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
]
