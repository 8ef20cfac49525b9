// What the worker makes of a document and the page turns into elements: plain records that can be posted.

import type { AddressPolicy } from '../viewer'

export type PageNode = string | PageElement

export interface PageElement {
  tag: string
  attributes?: Record<string, string>
  children?: PageNode[]
  /** The picture that an `img` shows. */
  picture?: number
  /** A web page that the element holds, as the bytes of its file. */
  webPage?: Uint8Array
  /** Where the tabs in a paragraph stop, which only the page can measure. */
  tabs?: TabStops
}

export interface TabStops {
  /** Distances from where the paragraph's lines begin, ascending. */
  stops: { position: number; align: string; leader: string }[]
  /** After the last stop there is one at every multiple of the interval, counted from the origin. */
  interval: number
  origin: number
}

/** Nodes and the place that takes them: the document, its latest page, or the latest body of text on that page. */
export interface PagePart {
  to: 'document' | 'page' | 'text'
  nodes: PageNode[]
}

/** A piece of a converted document. Its parts are appended in order. */
export interface Batch {
  parts: PagePart[]
  /** Rules for classes that this batch uses for the first time. */
  css: string
  pictures: [id: number, data: Blob][]
  fonts: EmbeddedFont[]
}

export interface EmbeddedFont {
  family: string
  weight: string
  style: string
  data: ArrayBuffer
}

/** What shows of a document. */
export interface ReviewOptions {
  /** A reviewer's changes: both versions, marked, or only one of them. */
  reviewMode: 'all' | 'final' | 'original'
  externalLinkPolicy: AddressPolicy
  externalResourcePolicy: AddressPolicy
}

export interface ConversionOptions extends ReviewOptions {
  /** Begins every class and id, so that documents on one page don't mix. */
  prefix: string
  darkMode: boolean
  breakPages: boolean
  ignoreLastRenderedPageBreak: boolean
}

/** A piece of a document as markup. What begins with elements that bear `restAttribute` goes on with the piece before. */
export interface MarkupPortion {
  html: string
  /** Large pictures and files, for the elements that name them in `data-zelvo-file`. */
  files?: [id: number, data: Blob][]
  /** More than a page can hold would follow. */
  isCut?: boolean
}

export const restAttribute = 'data-zelvo-rest'

/** What the worker can be asked. It answers with "started", the pieces as "batch", and "done" or "failed". */
export type WordRequest =
  | { type: 'convert'; payload: { bytes: ArrayBuffer; options: ConversionOptions } }
  | { type: 'read-odf'; payload: { bytes: ArrayBuffer; kind: string } }
  | { type: 'read-doc'; payload: { bytes: ArrayBuffer; options: ReviewOptions } }
