// What a PowerPoint 97–2003 file holds, as plain data: made by the reader, drawn by the renderer, and sound when it is
// copied from a worker to the page. Lengths are CSS pixels, angles degrees, colours "#rrggbb".

import type { Diagnostic } from '../../codecs/binary/errors'

export type { Diagnostic }

export interface PptParseOptions {
  /** Replaces single values of `DEFAULT_LIMITS`. */
  limits?: Partial<PptLimits>
  strict?: boolean
  password?: string
}

/** What a file may cost. Each value is a whole number above 0. */
export interface PptLimits {
  maxFileBytes: number
  maxStreamBytes: number
  maxRecords: number
  maxDepth: number
  maxSlides: number
  maxShapes: number
  maxAssetBytes: number
  maxTextLength: number
}

export interface PptSize {
  width: number
  height: number
}

export interface PptBounds extends PptSize {
  x: number
  y: number
}

export interface PptPresentation {
  format: 'ppt'
  version: string
  size: PptSize
  slides: PptSlide[]
  masters: PptSlide[]
  fonts: PptFont[]
  /** The bytes of each own their buffer, so that they can be moved to another thread. */
  assets: PptAsset[]
  extras: PptExtras
  diagnostics: Diagnostic[]
  metadata: {
    title?: string
    subject?: string
    author?: string
    firstSlideNumber: number
    omitTitlePlace: boolean
    slideCount: number
    source: string
  }
  stats: {
    inputBytes: number
    streamBytes: number
    recordCount: number
    shapeCount: number
    parseTimeMs: number
    assetBytes: number
  }
}

/** A picture, a sound or an embedded object. */
export interface PptAsset {
  id: string
  mimeType: string
  bytes: Uint8Array
  /** In pixels, where they are known. */
  width?: number
  height?: number
  sourceOffset: number
  /** Held, but nothing that a web view can show. */
  unsupported?: boolean
}

/** A slide, a master, or a page of notes. */
export interface PptSlide {
  id: number
  persistId: number
  index: number
  name?: string
  size: PptSize
  masterId?: number
  /** The drawing's shapes, back to front, without the one that only holds the background. */
  shapes: PptShape[]
  background: PptFill
  showMasterShapes: boolean
  /** Eight colours with red in the low byte. */
  colorScheme: number[]
  headersFooters?: PptHeadersFooters
  displayNumber: number
  layoutType?: number
  suppressHeaderFooter: boolean
  timeline?: { effects: PptAnimationEffect[] }
  transition?: PptTransition
  /** Left out of the slideshow. */
  hidden?: boolean
  unsupportedRecordTypes?: number[]
  notes?: PptTextFrame[]
}

export interface PptTransition {
  type: number
  direction: number
  duration?: number
  autoAdvanceAfterMs?: number
  manualAdvance: boolean
  soundId: number
  soundEnabled: boolean
  loopSound: boolean
}

export interface PptAnimationEffect {
  kind: 'appear' | 'fade' | 'fly' | 'zoom'
  phase: 'entrance'
  targetShapeId: number
  trigger: 'click' | 'afterPrevious'
  delayMs: number
  durationMs: number
  direction?: 'left' | 'up' | 'right' | 'down'
  fromScale?: number
  toScale?: number
}

export interface PptHeadersFooters {
  showDate: boolean
  useCurrentDate: boolean
  useUserDate: boolean
  showSlideNumber: boolean
  showHeader: boolean
  showFooter: boolean
  format: number
  userDate?: string
  header?: string
  footer?: string
}

// --- Shapes ---

export interface PptShape {
  id: number
  /** "unsupported" stands for a picture that is missing. */
  kind: 'group' | 'shape' | 'image' | 'unsupported'
  name?: string
  /** In the coordinates of the group that holds the shape. */
  bounds: PptBounds
  rotation: number
  flipH: boolean
  flipV: boolean
  /** The number of the preset shape. */
  preset: number
  fill: PptFill
  line?: PptLine
  shadow?: PptShadow
  placeholder?: { type: number; position: number }
  hidden: boolean
  source: {
    offset: number
    recordType: number
    shapeType: number
    /**
     * The adjustments of a preset outline by their property number (327 to 336), plus "fspFlags" and "hasAnchor". Other
     * properties are only there as what they mean: all of them would take most of the memory.
     */
    properties: Record<string, number>
    /** Those of a shadow that isn't shown as it is meant. */
    unsupportedProperties?: number[]
  }
  /** A group's own coordinates, and its members. */
  groupBounds?: PptBounds
  children?: PptShape[]
  text?: PptTextFrame
  wordArt?: PptWordArt
  extrusion?: PptExtrusion
  /** An outline of the shape's own as SVG path data, within `pathBounds`. */
  path?: string
  pathParts?: PptPathPart[]
  pathBounds?: PptBounds
  image?: PptPicture
  media?: PptShapeMedia
  hyperlink?: string
}

export interface PptPathPart {
  path: string
  noFill: boolean
  noLine: boolean
}

export interface PptGradientStop {
  position: number
  color: string
  colorIndex?: number
  opacity: number
}

/** `colorIndex` is there when the colour comes from the slide's colour scheme. */
export type PptFill =
  | { kind: 'none' }
  | { kind: 'solid'; color: string; colorIndex?: number; opacity: number }
  | {
      kind: 'gradient'
      /** "radial" is never in a file; for callers of the renderer. */
      gradientType: 'linear' | 'rectangular' | 'shape' | 'radial'
      gradientScaled?: boolean
      gradientRect?: { left: number; top: number; right: number; bottom: number }
      gradientCenter?: { x: number; y: number }
      rotateWithShape?: boolean
      angle: number
      /** By position, two or more. */
      stops: PptGradientStop[]
      /** Where a gradient without stops begins. Never in a file; for callers of the renderer. */
      color?: string
      colorIndex?: number
      opacity: number
    }
  | {
      kind: 'image'
      assetId: string
      opacity: number
      imageStyle: 'pattern' | 'texture' | 'picture'
      color?: string
      colorIndex?: number
      backColor?: string
      backColorIndex?: number
      backOpacity?: number
      /** The size of a tile that isn't the picture's; for callers of the renderer. */
      tileWidth?: number
      tileHeight?: number
    }

export type PptArrow = 'triangle' | 'stealth' | 'diamond' | 'oval' | 'open'

export interface PptLine {
  color: string
  colorIndex?: number
  width: number
  opacity: number
  dash?: number[]
  startArrow?: PptArrow
  endArrow?: PptArrow
  cap?: 'round' | 'square' | 'butt'
}

export interface PptShadow {
  /** 0 offset, 1 double, 5 embossed or engraved. */
  type: 0 | 1 | 5
  color: string
  colorIndex?: number
  opacity: number
  offsetX: number
  offsetY: number
  blur: number
  secondOffsetX?: number
  secondOffsetY?: number
  highlightColor?: string
  highlightColorIndex?: number
  obscured: boolean
}

export interface PptWordArt {
  text: string
  fontFamily: string
  fontSize: number
  spacing: number
  bold: boolean
  italic: boolean
  vertical: boolean
  alignment: 'left' | 'right' | 'justify' | 'center'
  warpPreset: number
  /** Eight values. */
  adjustments: number[]
}

export interface PptExtrusion {
  depth: number
  forward: number
  rotationX: number
  rotationY: number
  skewAngle: number
  skewAmount: number
  color: string
  colorIndex?: number
  ambient: number
  diffuse: number
  metallic: boolean
  parallel: boolean
  /** Both only in perspective. */
  camera?: { x: number; y: number; z: number }
  origin?: { x: number; y: number }
}

export interface PptPicture {
  assetId: string
  /** Shares of the picture. */
  crop: { left: number; top: number; right: number; bottom: number }
  brightness: number
  contrast: number
}

export interface PptShapeMedia {
  mediaId: number
  kind: 'video' | 'audio'
  assetId?: string
  posterAssetId?: string
  loop: boolean
}

// --- Text ---

export interface PptFont {
  id: number
  name: string
  [detail: string]: unknown
}

export interface PptTextFrame {
  /** One or more. */
  paragraphs: PptParagraph[]
  margins: { left: number; right: number; top: number; bottom: number }
  verticalAlignment: 'top' | 'middle' | 'bottom'
  /** The block of its lines stands in the middle from left to right too, however they are aligned to each other. */
  isCentered?: boolean
  wrap: boolean
  autofit: 'none' | 'resize' | 'shrink'
  direction?: 'vertical' | 'vertical270'
  /** By position. */
  fields?: PptTextField[]
  /** The whole text, with CR between paragraphs. */
  sourceText: string
  textType: number
  /** Never in a file; for callers of the renderer. */
  fontScale?: number
  lineSpacingScale?: number
}

export interface PptParagraph {
  level: number
  /** One or more; that of an empty paragraph has no text but a style. */
  runs: PptTextRun[]
  style: PptParagraphStyle
}

export interface PptTextRun {
  text: string
  style: PptCharacterStyle
  /** Where the run stands in `sourceText`. */
  sourceStart: number
  sourceEnd: number
}

export interface PptCharacterStyle {
  /** Of a finished run, the family that fits its script. */
  fontFamily?: string
  eastAsianFontFamily?: string
  ansiFontFamily?: string
  /** For U+F000 to U+F0FF. */
  symbolFontFamily?: string
  /** The same four as numbers of the font list. */
  fontId?: number
  eastAsianFontId?: number
  ansiFontId?: number
  symbolFontId?: number
  fontSize?: number
  bold?: boolean
  italic?: boolean
  underline?: boolean
  shadow?: boolean
  emboss?: boolean
  /** Per cent of the size, above the line or below it. */
  baseline?: number
  color?: string
  colorIndex?: number
  /** Windows language identifiers. */
  language?: number
  alternateLanguage?: number
  hyperlink?: string
  /** Which entry beside the text adds to it. */
  extension?: number
  /** Never in a file; for callers of the renderer. */
  strike?: boolean
  letterSpacing?: number
}

export interface PptParagraphStyle {
  alignment?: 'left' | 'center' | 'right' | 'justify' | 'distributed'
  marginLeft?: number
  /** Where the first line begins, counted from the text box's edge. */
  firstLinePosition?: number
  /** The same, counted from `marginLeft`. */
  indent?: number
  bullet?: PptBullet
  bulletEnabled?: boolean
  /** A share of the usual line, or the exact distance in pixels. */
  lineHeight?: number
  lineHeightPoints?: number
  spaceBefore?: number
  spaceBeforePercent?: number
  spaceAfter?: number
  spaceAfterPercent?: number
  tabStops?: PptTabStop[]
  defaultTabSize?: number
  /** 0 baseline, 1 top, 2 middle, 3 bottom. */
  fontAlignment?: number
  /** Bits: 1 no forbidden line ends, 2 words may break, 4 hanging punctuation; the mask tells which of them were given. */
  wrapFlags?: number
  wrapFlagsMask?: number
  direction?: 'rtl' | 'ltr'
}

/** A numbered list: its scheme by number, and the number of its first paragraph. */
export interface PptListNumber {
  scheme: number
  start: number
}

export interface PptBullet {
  text: string
  /** Stands in place of the text. */
  number?: PptListNumber
  /** Whether its own font, colour and size count; without a word they do. */
  useFont?: boolean
  useColor?: boolean
  useSize?: boolean
  fontId?: number
  fontFamily?: string
  size?: number
  /** A share of the first run's size. */
  sizePercent?: number
  color?: string
  colorIndex?: number
}

export interface PptTabStop {
  position: number
  alignment: 'left' | 'center' | 'right' | 'decimal'
  /** Counts from the paragraph's margin; without it, from the text box's edge. */
  origin?: 'paragraph'
}

export interface PptTextField {
  /** Of the field's marker in `sourceText`. */
  position: number
  type: 'slideNumber' | 'dateTime' | 'genericDate' | 'header' | 'footer'
  /** A numbered format, or a date picture. */
  format?: number | string
}

// --- What shapes and texts point to ---

export interface PptExtras {
  hyperlinks: PptHyperlink[]
  sounds: PptSound[]
  media: PptMedia[]
  oleObjects: PptOleObject[]
  comments: PptComment[]
  animationRecordTypes: number[]
}

export interface PptHyperlink {
  id: number
  friendlyName?: string
  target: string
  location?: string
  /** The active link; absent when the target is blocked. */
  href?: string
  blocked: boolean
  sourceOffset: number
}

export interface PptSound {
  id: number
  name: string
  extension?: string
  builtinId?: number
  byteLength: number
  sourceOffset: number
  assetId?: string
}

/** `path` is what the file says, and never to be loaded. */
export interface PptMedia {
  id: number
  kind: 'video' | 'audio'
  sourceRecordType: number
  path?: string
  soundId?: number
  durationMs?: number
  loop: boolean
  rewind: boolean
  narration: boolean
  sourceOffset: number
}

export interface PptOleObject {
  id: number
  type: number
  subType: number
  drawAspect: number
  storagePersistId: number
  menuName?: string
  progId?: string
  clipboardName?: string
  sourceOffset: number
  assetId?: string
}

export interface PptComment {
  index: number
  author: string
  text: string
  initials: string
  createdAt?: string
  position: { x: number; y: number }
  sourceOffset: number
  slideId?: number
}
