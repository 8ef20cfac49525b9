/*
 * Checks which texts take the place of a slide's fields, and which header and footer placeholders
 * may show. One helper sends a text and its fields through the resolver and flattens the outcome
 * to a list: the text, paragraphs joined by a bar, then the warning codes in the order they came.
 * Comparing the whole list therefore also proves that no other warning was raised.
 */
import { expect, test } from 'vitest'
import type { Diagnostic, PptSlide, PptTextField } from '../model/types'
import { makeModel } from '../test-model'
import { headerFooterVisible, resolveTextFields } from './fields'
import { frame } from './test-text'

/**
 * Months count from zero, so this is Tuesday, 5 March 2024, in local time.
 */
const date = new Date(2024, 2, 5, 8, 7, 9)
const settings = {
  showDate: true,
  useCurrentDate: true,
  useUserDate: false,
  showSlideNumber: true,
  showHeader: false,
  showFooter: true,
  format: 0,
  footer: 'Draft',
}

interface Case {
  slide?: Partial<PptSlide>
  language?: number
  fieldLocale?: string
  placeholder?: number
  at?: Date
}

/** The text with these fields, and the codes of what was only nearly right. */
const resolve = (
  text: string,
  fields: PptTextField[],
  { slide, language, fieldLocale, placeholder, at = date }: Case = {},
) => {
  const warnings: Diagnostic[] = []
  // The slide's own values are spread last, so a case can replace the settings or remove them with
  // an explicit undefined.
  const [drawn] = makeModel({ headersFooters: settings, ...slide }).slides
  const given = frame(text, { run: { ...(language && { language }) }, fields })
  const context = { slide: drawn, options: { fieldLocale }, date: at, warnings, shapeId: 1 }
  const { paragraphs } = resolveTextFields(given, context, placeholder)
  const shown = paragraphs.map(({ runs }) => runs.map(run => run.text).join('')).join('|')
  return [shown, ...warnings.map(({ code }) => code)]
}
const dateField = (format: number | string): PptTextField[] => [{ position: 0, type: 'dateTime', format }]

test('fields give way to their values, wherever they stand', () => {
  const fields: PptTextField[] = [
    { position: 9, type: 'footer' },
    { position: 2, type: 'slideNumber' },
    { position: 3, type: 'slideNumber' },
  ]
  // The paragraph mark takes up a position too: the first star is at 2, the mark at 3 and the last
  // star at 9. The field at 3 falls between the runs and is skipped, and the star at 7 has no
  // field and stays. The fields are given unsorted on purpose.
  expect(resolve('p *\rof * *', fields, { slide: { displayNumber: 12 } })).toEqual(['p 12|of * Draft'])
})

test.each([
  [2052, 0, '2024/3/5'],
  [2052, 7, '2024年3月5日8时7分'],
  [2052, 8, '2024年3月5日星期二8时7分9秒'],
  [1041, 2, '令和6年3月5日'],
  [1033, 0, '3/5/2024'],
  [1033, 13, '3/5/2024'],
  [1033, 5, 'March 24'],
  [1033, 9, '08:07'],
  [2057, 2, '5 March, 2024'],
  [1033, `yyyy-'''' MMM "of" d`, "2024-' Mar of 5"],
])('language %i writes a date in format %s as %s', (language, format, text) => {
  expect(resolve('*', dateField(format), { language })).toEqual([text])
})

test('a date that can’t be written keeps its mark and says why, once', () => {
  expect(resolve('*', dateField('Qq'), { language: 1033 })).toEqual(['*', 'DATE_FORMAT_UNSUPPORTED'])
  expect(resolve('*', dateField(14), { language: 1033 })).toEqual(['*', 'DATE_FORMAT_UNSUPPORTED'])
  // The date is checked before the locale, so the missing language adds no second warning.
  expect(resolve('*', dateField(0), { at: new Date(Number.NaN) })).toEqual(['*', 'FIELD_DATE_INVALID'])
  const two: PptTextField[] = [...dateField(0), { position: 1, type: 'dateTime', format: 0 }]
  // Both fields fall back to en-US, but a code is reported once per shape.
  expect(resolve('**', two, { language: 1031 })).toEqual(['3/5/20243/5/2024', 'DATE_LOCALE_FALLBACK'])
  expect(resolve('*', dateField(1), { fieldLocale: 'de-DE' })).toEqual([
    'Dienstag, 5. März 2024',
    'DATE_FORMAT_APPROXIMATED',
  ])
  // This tag makes `Intl.getCanonicalLocales` throw, which is caught and answered with en-US.
  expect(resolve('*', dateField(0), { fieldLocale: '?' })).toEqual(['3/5/2024', 'DATE_LOCALE_INVALID'])
})

test('a placeholder without fields shows the slide’s settings, but never loses what was typed', () => {
  const missing = 'HEADER_FOOTER_FIELD_MISSING'
  expect(resolve('*', [], { placeholder: 9 })).toEqual(['Draft', missing])
  // The footer's value is empty here, so the typed text wins; the warning comes before that
  // choice. A lone star in the next case doesn't count as typed and gives way to the empty value.
  expect(resolve('Typed', [], { placeholder: 9, slide: { headersFooters: undefined } })).toEqual(['Typed', missing])
  expect(resolve('*', [], { placeholder: 9, slide: { headersFooters: undefined } })).toEqual(['', missing])
  expect(resolve('Title', [], { placeholder: 13 })).toEqual(['Title'])
})

test('headers and footers show where the slide wants them', () => {
  const shown = (slide: Partial<PptSlide>) => {
    const [drawn] = makeModel(slide).slides
    return [undefined, 13, 7, 8, 9, 10].filter(type => headerFooterVisible(type, drawn))
  }
  // Type 10 is absent because `showHeader` is false; undefined and 13 are no header or footer
  // kinds and pass regardless of settings.
  expect(shown({ headersFooters: settings })).toEqual([undefined, 13, 7, 8, 9])
  expect(shown({ headersFooters: settings, suppressHeaderFooter: true })).toEqual([undefined, 13])
  expect(shown({})).toEqual([undefined, 13])
  const fields: PptTextField[] = [
    { position: 0, type: 'slideNumber' },
    { position: 1, type: 'dateTime', format: 9 },
  ]
  // Suppression empties the slide number but not a `dateTime` field, which is resolved before that
  // check.
  expect(resolve('**', fields, { language: 1033, slide: { suppressHeaderFooter: true } })).toEqual(['08:07'])
})
