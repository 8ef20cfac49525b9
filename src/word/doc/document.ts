// What the reader makes of a Word 97–2003 document, and the writer turns into markup.

import type { AttachmentAsset, ImageAsset } from './assets'
import type { StoryKind } from './file-information'
import type { FontEntry } from './font-table'
import type { InlineNode } from './inlines'
import type { CharacterState, ParagraphState, TableState } from './properties'
import type { TableCell } from './table-cells'

export interface ParagraphBlock {
  type: 'paragraph'
  id: string
  styleId: number
  styleName: string
  paraState: ParagraphState
  inlines: InlineNode[]
  text: string
  /** How the mark looks that ends the paragraph. */
  paragraphMark?: CharacterState
  storyKind: StoryKind
}

export interface RowCell {
  id: string
  blocks: Block[]
  meta: Partial<TableCell>
  colIndex: number
  colspan: number
  rowspan: number
  /** Covered by a cell that it is merged with. */
  hidden: boolean
}

export interface TableRow {
  id: string
  cells: RowCell[]
  state: TableState
  gridWidthTwips: number
}

export interface TableBlock {
  type: 'table'
  id: string
  /** 1 for a table that lies in none. */
  depth: number
  rows: TableRow[]
  state: TableState
  gridWidthTwips: number
}

/** Files that no place in the text shows. */
export interface AttachmentsBlock {
  type: 'attachments'
  id: string
  items: AttachmentAsset[]
}

export type Block = ParagraphBlock | TableBlock | AttachmentsBlock

export interface ReaderWarning {
  message: string
  code?: string
  storyCount?: number
}

export interface WordBinaryDocument {
  kind: 'zelvo'
  version: 1
  warnings: ReaderWarning[]
  meta: {
    fib: {
      wIdent: number
      nFib: number
      fWhichTblStm: number
      fComplex: boolean
      fEncrypted: boolean
      ccpText: number
    }
    counts: { paragraphs: number; blocks: number; assets: number; styles: number; fonts: number }
  }
  fonts: FontEntry[]
  styles: { istd: number; name: string; type: number; basedOn: number; next: number }[]
  blocks: Block[]
  assets: (ImageAsset | AttachmentAsset)[]
}
