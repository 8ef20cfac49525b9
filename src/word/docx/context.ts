// What every part of one conversion needs to know.

import type { ConversionOptions } from '../model'
import type { ClassRules } from './class-rules'
import type { Color, PageColors } from './colors'
import type { Kits } from './kits'
import type { Notes } from './notes'
import type { Numbering } from './numbering'
import type { Parts } from './parts'
import type { Pictures } from './pictures'
import type { Styles } from './styles'
import type { Theme } from './theme'

export interface DocumentContext extends PageColors {
  options: ConversionOptions
  parts: Parts
  /** The same for a package within this one, which shares its classes and pictures. */
  open(bytes: Uint8Array): DocumentContext
  theme: Theme
  styles: Styles
  numbering: Numbering
  notes: Notes
  pictures: Pictures
  rules: ClassRules
  presetShapes: Kits['presetShapes']
  /** The colour that the author gave to the paper. */
  paperColor: Color | undefined
  /** CSS for fonts in the order in which characters look for theirs. */
  fontStack(names: readonly string[]): string
  /** Distance of the tab stops that paragraphs don't set themselves. */
  tabInterval: number
  /** Whether the spaces of two neighbouring paragraphs add up. */
  addsSpaces: boolean
  /** Since Word 2013 tables begin at the margin with their border, before that with their text. */
  isModernLayout: boolean
}
