// The kit's worker, in web views that lack what it takes for granted.
import '../../compatibility'

export * from 'pdfjs-dist/legacy/build/pdf.worker.mjs'
