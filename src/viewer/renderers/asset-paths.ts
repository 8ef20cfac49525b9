/** Where a build puts the files that renderers load besides their code, below the folder that holds `vendor/`. */
export const defaultAssetPaths = {
  docxWorker: 'vendor/docx/docx.worker.js',
  docxZip: 'vendor/docx/jszip.min.js',
  spreadsheetWorker: 'vendor/xlsx/sheet.worker.js',
  pptxWorker: 'vendor/pptx/pptx.worker.js',
  pptWorker: 'vendor/ppt/dist/slidor.worker.js',
  pdfWorker: 'vendor/pdf/pdf.worker.mjs',
  pdfCMaps: 'vendor/pdf/cmaps/',
  pdfWasm: 'vendor/pdf/wasm/',
  pdfStandardFonts: 'vendor/pdf/standard_fonts/',
  pdfCjkFonts: 'vendor/pdf/fonts/',
  pdfImages: 'vendor/pdf/images/',
} as const
