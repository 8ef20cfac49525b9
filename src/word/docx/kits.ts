import type { PresetShapes } from '../../codecs/drawing/shape-geometry'
import type { ShownPicture } from '../../codecs/pictures/web-picture'

/** What few documents need and is larger than the converter itself, so that it is loaded at its first use. */
export interface Kits {
  /** The table of all preset shapes. */
  presetShapes(): PresetShapes
  /** Makes a picture that web views don't know into one that they show; undefined when nobody can. */
  toShownPicture(bytes: Uint8Array): ShownPicture | undefined
  /** Packs the single XML file that Word 2003 wrote as a document of today. */
  convertWordMlToDocx(file: Uint8Array): Uint8Array
}
