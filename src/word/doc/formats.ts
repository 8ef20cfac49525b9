// How text and paragraphs look in the end: their style, and over it what was set by hand. Most of a document looks like
// some other part of it, so every combination is worked out once.

import { symbolCharacter } from '../../codecs/text/symbols'
import type { FontEntry } from './font-table'
import { mergeProperties, once, type SinglePropertyModifier } from './modifiers'
import {
  type CharacterState,
  foldCharacterProperties,
  foldParagraphProperties,
  foldTableProperties,
  type ParagraphState,
  type TableState,
} from './properties'
import type { StyleSheet } from './style-sheet'

export interface ParagraphFormat {
  styleId: number
  styleName: string
  paraState: ParagraphState
  tableState: TableState
}

export type Formats = ReturnType<typeof createFormats>

type Lists = SinglePropertyModifier[]

const ofKind = (properties: Lists, kind: SinglePropertyModifier['kind']) =>
  properties.filter(modifier => modifier.kind === kind)

const fontSlots = ['fontFamily', 'fontFamilyEastAsia', 'fontFamilyOther', 'fontFamilyBi'] as const

export const createFormats = (
  { styles, defaultFonts, resolveStyle }: StyleSheet,
  fonts: FontEntry[],
  addsSpacing: boolean,
) => {
  const fontNames = (state: CharacterState) =>
    Object.fromEntries(
      fontSlots.map((slot, index) => {
        const font = fonts[state[`${slot}Id`] ?? defaultFonts[index] ?? -1]
        return [slot, font?.name || font?.altName]
      }),
    )

  /** A symbol as one that any font has, or else in its own font. */
  const shownSymbol = ({ symbol }: CharacterState): Partial<CharacterState> => {
    if (!symbol) return {}
    const font = fonts[symbol.font]?.name
    const character = symbolCharacter(font, symbol.charCode)
    if (character) return { symbolCharacter: character }
    return { symbolCharacter: String.fromCharCode(symbol.charCode), ...(font && { fontFamily: font }) }
  }

  const states = new Map<string, CharacterState>()
  /** Equal states are one and the same, so that neighbours which look alike can be joined. */
  const unique = (state: CharacterState) => {
    const key = JSON.stringify(state)
    const known = states.get(key) ?? state
    states.set(key, known)
    return known
  }

  const charactersOf = once((styleId: number, properties) => {
    const { charStyleId } = foldCharacterProperties(properties)
    const ownStyle = charStyleId === undefined ? [] : resolveStyle(charStyleId).charProps
    const state = foldCharacterProperties(mergeProperties(resolveStyle(styleId).charProps, ownStyle, properties))
    return unique({ ...state, ...fontNames(state), ...shownSymbol(state) })
  })

  return {
    charactersOf,

    /** White text was meant for the fill of its text box, which doesn't show. */
    boxedCharactersOf: once((styleId: number, properties) => {
      const state = charactersOf(styleId, properties)
      return state.color === '#ffffff' ? unique({ ...state, color: '#000000' }) : state
    }),

    paragraphOf: once((givenStyle: number, properties): ParagraphFormat => {
      const direct = ofKind(properties, 'para')
      const namedStyle = direct.find(({ name }) => name === 'styleId')?.value as number | undefined
      const styleId = givenStyle || namedStyle || 0
      const row = ofKind(properties, 'table')
      const rowStyle = foldTableProperties(row).styleId
      const tableStyle = rowStyle === undefined ? [] : resolveStyle(rowStyle).tableProps
      return {
        styleId,
        styleName: styles[styleId]?.name.trim() ?? '',
        paraState: {
          ...foldParagraphProperties(mergeProperties(resolveStyle(styleId).paraProps, direct)),
          addsSpacing,
        },
        tableState: foldTableProperties(mergeProperties(tableStyle, row)),
      }
    }),
  }
}
