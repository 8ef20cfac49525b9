/** What one mounted PDF view shows. Its parts share the record; each field has one part that writes it. */
export interface PdfState {
  status: 'loading' | 'ready' | 'error'
  errorText: string
  /** Counted from 1. */
  page: number
  pageCount: number
  scale: number
  /** Quarter turns by the reader, in degrees. */
  rotation: number
  navigationVisible: boolean
  navigationMode: 'pages' | 'outline'
}

/** Who changed something, and how the viewer hears of it. */
export interface PdfChange {
  action: string
  source: 'api' | 'initial' | 'user' | 'viewer'
  /** False: the viewer doesn't. */
  notify?: boolean
}
