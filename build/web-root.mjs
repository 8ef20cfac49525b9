// What the web root holds besides the viewer page and its modules. Paths are relative to the repository and to the root.

/**
 * Classic scripts, each built into a single file: workers, and what a page loads before its modules.
 * @type {{ from: string, to: string, global?: string }[]}
 */
export const scripts = [
  { from: 'office/compatibility.ts', to: 'office/compatibility.js' },
  { from: 'src/pptx/worker/pptx.worker.ts', to: 'office/vendor/pptx/pptx.worker.js' },
  { from: 'src/word/worker/docx.worker.ts', to: 'office/vendor/docx/docx.worker.js' },
]

/**
 * Files and folders that are shipped as they are.
 * @type {{ from: string, to: string }[]}
 */
export const copies = [{ from: 'node_modules/jszip/dist/jszip.min.js', to: 'office/vendor/docx/jszip.min.js' }]
