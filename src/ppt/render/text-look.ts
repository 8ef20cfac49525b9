// How a piece of text looks, whatever markup it becomes.

import type { PptCharacterStyle } from '../model/types'
import { defaultFontSize, fontSizeOf } from './measure'
import { finite, schemeColor } from './safe'
import type { LayoutFragment } from './text-layout'

export type Colors = readonly number[]

/** The colour of the scheme where it is one. */
export const textColor = ({ color: value, colorIndex }: { color?: string; colorIndex?: number }, colors: Colors) =>
  schemeColor(colors, colorIndex) ?? value

/** A copy of the letters beneath them. */
interface TextEffect {
  dx: number
  dy: number
  color: string
  opacity: number
}

export const textEffects = (style: PptCharacterStyle): TextEffect[] => {
  const size = fontSizeOf(style)
  const effect = (offset: number, color: string, opacity: number) => ({ dx: offset, dy: offset, color, opacity })
  const relief = Math.max(0.5, size / 32)
  return [
    ...(style.shadow ? [effect(Math.max(0.5, size / 16), '#000000', 0.45)] : []),
    ...(style.emboss ? [effect(-relief, '#ffffff', 0.8), effect(relief, '#000000', 0.5)] : []),
  ]
}

export const decorationOf = ({ underline, strike }: PptCharacterStyle) =>
  [underline && 'underline', strike && 'line-through'].filter(Boolean).join(' ')

/** What a link to another place than this presentation needs. */
export const linkAttributes = (link: string) =>
  link.startsWith('#') ? '' : ' target="_blank" rel="noopener noreferrer"'

/** Where a piece of text is drawn: raised or lowered from the line that it stands on. */
export const drawnBaseline = ({ baseline, style }: LayoutFragment) =>
  baseline - (finite(style.fontSize, defaultFontSize) * finite(style.baseline)) / 100
