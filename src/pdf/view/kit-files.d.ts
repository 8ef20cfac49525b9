/**
 * Types for the kit's stylesheet as text and its worker module.
 */
declare module 'pdfjs-dist/legacy/web/pdf_viewer.css?inline' {
  const css: string
  export default css
}
declare module 'pdfjs-dist/legacy/build/pdf.worker.mjs' {
  export const WorkerMessageHandler: object
}
