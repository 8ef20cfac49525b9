// The records of PowerPoint 97–2003 files by name (MS-PPT), and what a file may cost.

import { officeArtTypes } from '../../codecs/office-art/records'
import type { PptLimits } from './types'

/**
 * `DocInfoList` and `List` share 0x07d0, so a type number alone can't tell which of the two was
 * meant. `officeArtTypes` is spread in last, which means that a name occurring in both would take
 * its value from there.
 */
export const RT = Object.freeze({
  Document: 0x03e8,
  DocumentAtom: 0x03e9,
  EndDocumentAtom: 0x03ea,
  Slide: 0x03ee,
  SlideAtom: 0x03ef,
  Notes: 0x03f0,
  NotesAtom: 0x03f1,
  Environment: 0x03f2,
  SlidePersistAtom: 0x03f3,
  MainMaster: 0x03f8,
  SSSlideInfoAtom: 0x03f9,
  SlideViewInfo: 0x03fa,
  VBAInfo: 0x03ff,
  ExternalObjectList: 0x0409,
  PPDrawingGroup: 0x040b,
  PPDrawing: 0x040c,
  DocInfoList: 0x07d0,
  List: 0x07d0,
  FontCollection: 0x07d5,
  ColorSchemeAtom: 0x07f0,
  OutlineTextRefAtom: 0x0f9e,
  TextHeaderAtom: 0x0f9f,
  TextCharsAtom: 0x0fa0,
  StyleTextPropAtom: 0x0fa1,
  TextMasterStyleAtom: 0x0fa3,
  TextCharFormatAtom: 0x0fa4,
  TextParagraphFormatAtom: 0x0fa5,
  TextRulerAtom: 0x0fa6,
  TextBookmarkAtom: 0x0fa7,
  TextBytesAtom: 0x0fa8,
  TextSpecInfoAtom: 0x0faa,
  DefaultRulerAtom: 0x0fab,
  FontEntityAtom: 0x0fb7,
  CString: 0x0fba,
  ExternalObjectRefAtom: 0x0bc1,
  OEPlaceholderAtom: 0x0bc3,
  HeadersFooters: 0x0fd9,
  HeadersFootersAtom: 0x0fda,
  RecolorInfoAtom: 0x0fe7,
  SlideListWithText: 0x0ff0,
  UserEditAtom: 0x0ff5,
  CurrentUserAtom: 0x0ff6,
  DateTimeMCAtom: 0x0ff7,
  /** Not in the published list, but some files have it. */
  PersistDirectoryFullBlock: 0x1771,
  PersistDirectoryAtom: 0x1772,
  ...officeArtTypes,
})

const mebibyte = 1024 * 1024

/**
 * `maxRecords` bounds more than the records themselves: `spendWork` allows 16 units of inheritance
 * work for each, so 1,000,000 records permit 16,000,000 units. `maxAssetBytes` is for all assets
 * together, 128 * 1,048,576 = 134,217,728 bytes. Freezing is shallow, which is enough for plain
 * numbers.
 */
export const DEFAULT_LIMITS: Readonly<PptLimits> = Object.freeze({
  maxFileBytes: 256 * mebibyte,
  maxStreamBytes: 256 * mebibyte,
  maxRecords: 1_000_000,
  maxDepth: 64,
  maxSlides: 10_000,
  maxShapes: 200_000,
  maxAssetBytes: 128 * mebibyte,
  maxTextLength: 16 * mebibyte,
})
