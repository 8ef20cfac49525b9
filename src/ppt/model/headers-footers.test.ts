/*
 * Builds header and footer containers from raw records and checks the settings and the warnings
 * read from them. The helper read parses one container under a given instance, which decides
 * whether a header is kept. Settings of several levels are then merged by resolveHeaderFooter.
 */
import { expect, test } from 'vitest'
import type { Diagnostic } from '../../codecs/binary/errors'
import { atom, container, u8, u16, utf16 } from '../test-presentation'
import { DEFAULT_LIMITS, RT } from './constants'
import { parseHeaderFooter, resolveHeaderFooter } from './headers-footers'
import { faults, recordsOf } from './test-text'

/**
 * Two 16-bit numbers, the date format and the flags; further bytes make the atom too long.
 */
const options = (format: number, flags: number, ...more: Uint8Array[]) =>
  atom(RT.HeadersFootersAtom, [u16(format, flags), more])
const string = (instance: number, text: string | Uint8Array) =>
  atom(RT.CString, typeof text === 'string' ? utf16(text) : text, { instance })

const read = (instance: number, ...children: Uint8Array[]) => {
  const bytes = container(RT.HeadersFooters, children, { instance })
  const diagnostics: Diagnostic[] = []
  const settings = parseHeaderFooter(recordsOf(bytes), { bytes, diagnostics, limits: DEFAULT_LIMITS }, instance)
  // Cuts each fault at its @, so that the tests compare codes alone.
  return { settings, faults: faults(diagnostics).map(fault => fault.replace(/@.*/, '')) }
}

test('only notes have a header', () => {
  // 0x30 sets the flags for header and footer, 16 + 32. The zeros after the footer must not reach
  // the result.
  const parts = [options(0, 0x30), string(1, 'Head'), string(2, 'Foot\0\0')]
  expect(read(3, ...parts).settings).toMatchObject({ showHeader: false, showFooter: true, footer: 'Foot' })
  expect(read(3, ...parts).settings).not.toHaveProperty('header')
  expect(read(4, ...parts)).toMatchObject({ settings: { showHeader: true, header: 'Head' }, faults: [] })
})

test('a page hides what the document shows, and inherits the texts that it lacks', () => {
  // 0x2b is 1 + 2 + 8 + 32: date, current date, number and footer. The slide's 0x05 sets date and
  // custom date only, and its unset flags win as well, while the document's footer text stays.
  const document = read(3, options(1, 0x2b), string(2, 'Everywhere')).settings
  const slide = read(0, options(0, 0x05), string(0, 'Spring')).settings
  expect(resolveHeaderFooter(document, undefined, slide)).toEqual({
    showDate: true,
    useCurrentDate: false,
    useUserDate: true,
    showSlideNumber: false,
    showHeader: false,
    showFooter: false,
    format: 0,
    userDate: 'Spring',
    footer: 'Everywhere',
  })
  expect(resolveHeaderFooter(undefined, undefined)).toBeUndefined()
})

// Without a usable options atom there are no settings at all; the other faults warn and keep what
// could be read.
test.each([
  ['no options', [string(2, 'x')], undefined, ['HEADER_FOOTER_ATOM']],
  ['options cut short', [atom(RT.HeadersFootersAtom, u8(0, 0, 0))], undefined, ['HEADER_FOOTER_TRUNCATED']],
  ['long options', [options(2, 1, u8(0, 0))], { format: 2, showDate: true }, ['HEADER_FOOTER_LENGTH']],
  ['an unknown date format', [options(14, 2)], { format: 14 }, ['HEADER_FOOTER_DATE_FORMAT']],
  ['an unknown format of no date', [options(14, 1)], { format: 14 }, []],
  ['two dates', [options(0, 6)], { useCurrentDate: true, useUserDate: true }, ['HEADER_FOOTER_DATE_MODE']],
  ['an odd text', [options(0, 0), string(2, u8(65, 0, 66, 0, 67))], { footer: 'AB' }, ['HEADER_FOOTER_UTF16']],
  [
    'a long date',
    [options(0, 0), string(0, 'x'.repeat(300))],
    { userDate: 'x'.repeat(300) },
    ['HEADER_FOOTER_DATE_LENGTH'],
  ],
  [
    'two footers',
    [options(0, 0), string(2, 'one'), string(2, 'two')],
    { footer: 'one' },
    ['HEADER_FOOTER_STRING_DUPLICATE'],
  ],
])('reads settings with %s', (_, children, expected, faults) => {
  const result = read(0, ...children)
  if (expected) expect(result.settings).toMatchObject(expected)
  else expect(result.settings).toBeUndefined()
  expect(result.faults).toEqual(faults)
})
