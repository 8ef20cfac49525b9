// What the page and its worker say to each other. A worker answers one request and is then ended by the page.

import type { PptxDiagnosticError } from './diagnostic-error'

/** What the page may ask of the worker. Anything that is left out here is another page's matter. */
export interface EngineOptions {
  /** True: full backgrounds; "colorsAndImageOnly": their colours and pictures; anything else: none. */
  themeProcess?: unknown
  /** Videos and sounds get players. */
  mediaProcess?: unknown
  /** Pixels added to the slides' size. */
  incSlide?: { width?: unknown; height?: unknown }
  /** Pictures are sent once, as bytes, and slides name them as "pptx-picture:" and their id. */
  separatePictures?: boolean
  [option: string]: unknown
}

export interface PptxRequest {
  type: 'processPPTX'
  data: ArrayBuffer
  options: EngineOptions
}

interface SlidePlace {
  /** Position in the presentation, from 1. */
  slide_num: number
  file_name: string
}

export type PptxReply =
  /** A stored picture of the first slide, as the Base64 text of a JPEG. */
  | { type: 'pptx-thumb'; data: string; slide_num: -1 }
  | { type: 'slideSize'; data: { width: number; height: number }; slide_num: 0 }
  | { type: 'INFO'; data: string }
  | { type: 'media'; data: { id: string; kind: 'video' | 'audio'; mimeType: string; buffer: ArrayBuffer } }
  | { type: 'picture'; data: { id: number; mimeType: string; buffer: ArrayBuffer } }
  /** Rules of classes that the next slide is the first to use. */
  | { type: 'globalCSS'; data: string }
  /** A slide's markup, and what it says: a line for each paragraph. */
  | ({ type: 'slide'; data: string; text: string } & SlidePlace)
  | ({ type: 'slide-error'; data: PptxDiagnosticError } & SlidePlace)
  /** Percent of the slides. */
  | { type: 'progress-update'; data: number; slide_num: number }
  /** The last reply: the milliseconds it took, and the charts that wait for someone to draw them. */
  | { type: 'ExecutionTime'; data: number; charts: { MsgQueue: unknown[]; isDone: boolean } }
  | { type: 'ERROR'; data: PptxDiagnosticError }
