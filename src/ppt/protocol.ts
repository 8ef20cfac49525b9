// What the page and the parsing worker say to each other. A request gets two reports of progress, then one answer, all
// with its number.

import type { PptParseOptions, PptPresentation } from './model/types'

export interface PptParseRequest {
  type: 'parse'
  id: number
  /** The whole file. */
  buffer: ArrayBuffer
  options: PptParseOptions
}

export interface PptParseProgress {
  phase: 'parse' | 'complete'
  elapsedMs: number
  slideCount?: number
}

export type PptReply =
  | { id: number; progress: PptParseProgress }
  | { id: number; ok: true; result: PptPresentation }
  | { id: number; ok: false; error: { code: string; message: string; offset?: number } }
