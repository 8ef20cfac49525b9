// What every renderer is handed: the presentation, the slide, and the place in it that is being drawn.

import type { SchemeColors } from '../../codecs/drawing/color'
import type { OfficePackage } from '../../codecs/packages/office-package'
import type { ChartGroup, ChartModel } from './chart-model'
import type { CssClasses } from './css-classes'
import type { SourcePart } from './package-parts'
import type { PictureStore } from './picture-store'
import type { GroupTransform } from './placement'
import type { XmlElement } from './xml'

/** The bytes of a video or sound, on their way to the page. */
export interface MediaEntry {
  id: string
  kind: 'video' | 'audio'
  mimeType: string
  buffer: ArrayBuffer
}

/** A chart, on its way to whoever can draw it. */
export interface ChartEntry {
  type: 'createChart'
  data: {
    /** The id of the frame that keeps the place. */
    chartID: string
    chartType: string
    barDirection?: string
    chartData: unknown[]
    chartOptions: ChartGroup['options']
    chartModel: ChartModel
  }
}

interface ChartQueue {
  MsgQueue: ChartEntry[]
  isDone: boolean
}

/** One presentation while its slides are built. */
export interface Deck {
  archive: OfficePackage
  /** Pixels of a slide. */
  size: { width: number; height: number }
  firstSlideNumber: number
  defaultTextStyle?: XmlElement
  tableStyles?: XmlElement
  /** Whether videos and sounds get players; otherwise their pictures stand for them. */
  playsMedia: boolean
  /** What stands behind a slide's shapes: everything, its colours and pictures alone, or nothing. */
  background: 'full' | 'plain' | 'none'
  classes: CssClasses
  pictures: PictureStore
  charts: ChartQueue
  /** What was read of charts so far, by all that decides how they look. */
  chartModels: Map<string, ChartModel>
  media: MediaEntry[]
  /** A number that no other element of the presentation has. */
  nextId(): number
  /** A part that slides share, read once. */
  sharedPart(path: string): SourcePart
}

export interface SlideContext {
  deck: Deck
  /** Position in the presentation, from 1. */
  number: number
  /** What the slide calls itself. */
  displayNumber: number
  slide: SourcePart
  layout?: SourcePart
  master?: SourcePart
  theme?: SourcePart
  /** Which of the theme's colours the slide means by a name. */
  colorMap: Readonly<Record<string, string>>
  /** The theme's colours by the names that the slide gives them. */
  palette: SchemeColors
  /** Ids of the shapes that the main animation leaves hidden. */
  hiddenShapes: ReadonlySet<string>
}

export interface Scene {
  context: SlideContext
  /** The part that the drawn elements stand in; it resolves their pictures and links. */
  part: SourcePart
  layer: 'slide' | 'layout' | 'master' | 'diagram'
  /** The enclosing group: its place, and its properties for shapes that take its fill. */
  group?: GroupTransform
  groupProperties?: XmlElement
}
