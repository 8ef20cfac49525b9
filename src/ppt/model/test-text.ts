// What the tests of texts share: a context, records from bytes, and formatting as files store it.

import type { Diagnostic } from '../../codecs/binary/errors'
import { readRecords } from '../../codecs/office-art/records'
import { atom, u16, u32 } from '../test-presentation'
import { DEFAULT_LIMITS, RT } from './constants'
import { parseTextFrames } from './text-frames'
import type { PptTextContext } from './text-reader'

export const recordsOf = (bytes: Uint8Array) =>
  readRecords({ bytes, limits: DEFAULT_LIMITS, diagnostics: [], count: 0 }, 0, bytes.length)

export const textContext = (bytes: Uint8Array, more: Partial<PptTextContext> = {}): PptTextContext => ({
  bytes,
  fonts: [
    { id: 0, name: 'Serif' },
    { id: 1, name: 'Sans' },
    { id: 2, name: 'Mincho' },
    { id: 3, name: 'Dingbats' },
  ],
  colors: [0xffffff, 0x000000, 0x808080, 0x112233],
  diagnostics: [],
  limits: DEFAULT_LIMITS,
  hyperlinkTargets: new Map(),
  ...more,
})

/** What reading found fault with, as "CODE@offset". */
export const faults = (diagnostics: readonly Diagnostic[]) =>
  diagnostics.map(({ code, offset }) => (offset === undefined ? code : `${code}@${offset}`))

export const readText = (bytes: Uint8Array, more?: Partial<PptTextContext>) => {
  const context = textContext(bytes, more)
  const frames = parseTextFrames(recordsOf(bytes), context)
  return { frames, frame: frames[0], faults: faults(context.diagnostics) }
}

/** Properties as files store them: which there are, and each in turn, numbers of 16 bits unless they are bytes. */
export type Stored = [mask: number, ...values: (number | Uint8Array)[]]

export const stored = ([mask, ...values]: Stored) => [
  u32(mask),
  values.map(value => (typeof value === 'number' ? u16(value) : value)),
]

/** The formatting of a text: how many characters, the indent level, and properties; then the same without levels. */
export const formatting = (paragraphs: [number, number, Stored][], characters: [number, Stored][]) =>
  atom(RT.StyleTextPropAtom, [
    paragraphs.map(([count, level, style]) => [u32(count), u16(level), stored(style)]),
    characters.map(([count, style]) => [u32(count), stored(style)]),
  ])

/** A master's style for a kind of text: for each indent level its paragraph and its characters. */
export const masterStyle = (textType: number, ...levels: [Stored, Stored][]) =>
  atom(
    RT.TextMasterStyleAtom,
    [
      u16(levels.length),
      levels.map(([paragraph, character], index) => [
        textType < 5 ? [] : u16(index),
        stored(paragraph),
        stored(character),
      ]),
    ],
    { instance: textType },
  )
