/**
 * Types three imports of the kit: styles as text, worker as module and as address.
 */
declare module 'pdfjs-dist/legacy/web/pdf_viewer.css?inline' {
  const css: string
  export default css
}
declare module 'pdfjs-dist/legacy/build/pdf.worker.mjs' {
  export const WorkerMessageHandler: object
}
declare module 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url' {
  const url: string
  export default url
}
