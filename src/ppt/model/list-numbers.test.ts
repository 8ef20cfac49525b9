/*
 * Builds a small presentation in memory, parses it whole and compares the numbers that its bullets
 * end up with. The same entries go in twice, once into a shape's client data and once into the
 * document's list, so both ways through the parser must give equal results. Each paragraph picks
 * its entry by an index in its character formatting.
 */
import { expect, test } from 'vitest'
import {
  atom,
  container,
  drawing,
  type Part,
  presentation,
  shape,
  text,
  textBox,
  u16,
  u32,
  utf16,
} from '../test-presentation'
import { RT } from './constants'
import { parsePpt } from './parser'
import { formatting } from './test-text'
import type { PptTextFrame } from './types'

/** What versions from 2000 on keep beside the texts. */
const tag = (records: Part) =>
  container(0x1388, container(0x138a, [atom(RT.CString, utf16('___PPT9')), atom(0x138b, records)]))

/** A text's entries: one without a number, with every field that may stand between; then the third and fourth scheme. */
const entries = atom(0x0fac, [
  [u32(0x800000), u16(7), u32(0x100000, 0), u32(0x267), u16(1, 1, 1), u32(0), u16(0), u32(1, 9)],
  [u32(0x2000000), u16(1), u32(0, 0)],
  [u32(0x3000000), u16(1, 4, 6), u32(0, 0)],
])

/** Three paragraphs with bullets, which name the entries in turn. */
const list = (type: number) =>
  text(
    'a\rb\rc',
    type,
    formatting(
      [[6, 0, [0x81, 1, 0x2022]]],
      [0, 1, 2].map(entry => [2, [0x400, entry << 10]]),
    ),
  )

const numbersOf = (frame: PptTextFrame | undefined) => frame?.paragraphs.map(({ style }) => style.bullet?.number)
/**
 * Entry 0 lacks the numbered bit, so it yields nothing. Entry 1 has that bit but no scheme, and
 * falls back to scheme 3 from 1. Entry 2 brings its own 4 and 6.
 */
const numbers = [undefined, { scheme: 3, start: 1 }, { scheme: 4, start: 6 }]

test('lists are numbered in text boxes and in the outline', () => {
  const data = (records: Part) => container(RT.OfficeArtClientData, records)
  // The header before the document's entries names slide 256 and text type 1, the key that the
  // slide's outline text is looked up by.
  const { slides, diagnostics } = parsePpt(
    presentation({
      document: container(RT.DocInfoList, tag([atom(0x0faf, u32(256, 1)), entries])),
      slides: [
        {
          texts: list(1),
          children: drawing(
            shape({ id: 1, children: [data(tag(entries)), textBox(list(4))] }),
            shape({ id: 2, children: textBox(atom(RT.OutlineTextRefAtom, u32(0))) }),
            shape({ id: 3, children: [data(tag(u32(1, 2, 3))), textBox(list(4))] }),
          ),
        },
      ],
    }),
  )
  expect(diagnostics.filter(({ code }) => code.startsWith('TEXT'))).toEqual([])
  const [own, outline, damaged] = slides[0].shapes.map(({ text: frame }) => numbersOf(frame))
  expect([own, outline]).toEqual([numbers, numbers])
  // A tag without readable entries costs only the numbers; the three paragraphs are still there.
  expect(damaged).toEqual([undefined, undefined, undefined])
})
