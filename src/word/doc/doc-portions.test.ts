/*
 * Checks where markup is cut into portions and how it goes on after a cut. Most tests build a
 * small document with `docOf` and read it through `readDocPortions`; one feeds pieces straight to
 * `joinPieces`, to set its own size limits.
 */
import { expect, test } from 'vitest'
import { joinPieces } from '../markup'
import type { ReviewOptions } from '../model'
import { readDocPortions } from './doc-portions'
import { docOf, rowOf, text } from './test-doc'

const options: ReviewOptions = { reviewMode: 'all', externalLinkPolicy: 'block', externalResourcePolicy: 'block' }
const portionsOf = (...document: Parameters<typeof docOf>) => [
  ...readDocPortions(docOf(...document).slice().buffer as ArrayBuffer, options),
]
const lines = (count: number) => Array.from({ length: count }, (_, index) => `line ${index}`)

test('a long document comes in portions: a small one first, and whole paragraphs', () => {
  const all = lines(3000)
  const portions = portionsOf(all.map(line => text(line)))
  // Finds a line only where its paragraph closes right behind it, so one split between portions
  // would be missing.
  const texts = portions.map(({ html }) => html.match(/line \d+(?=<\/p>)/g) ?? [])
  expect(texts.flat()).toEqual(all)
  expect(portions.length).toBeGreaterThan(3)
  expect(portions[0].html.length).toBeLessThan(portions[1].html.length)
})

test('a long table goes on in the next portion', () => {
  const rows = lines(800).flatMap(line => rowOf([{ content: line, width: 2000 }]))
  const [first, second] = portionsOf([...rows, text('end')])
  expect(first.html).toMatch(/^<table (?!data-zelvo-rest).*<\/tr><\/tbody><\/table>$/)
  expect(second.html).toMatch(/^<table data-zelvo-rest="" [^>]*><tbody data-zelvo-rest=""><tr /)
})

test('a table too long for one goes on after a row in another, with the same columns', () => {
  const row = '<td><p>a</p></td>'.repeat(40)
  // The object opens a row, the split gives its 40 cells one by one, and `null` closes it.
  const rows = Array.from({ length: 1000 }, () => [{ tag: 'tr', attributes: '' }, ...row.split(/(?<=<.td>)/), null])
  const pieces = [{ tag: 'table', attributes: '', head: '<colgroup></colgroup>' }, ...rows.flat(), null]
  const starts = [...joinPieces(pieces, { first: 10_000, next: 20_000 })].filter(html => /^<table>/.test(html))
  // Just two portions open a table anew, each with the columns and the start of a row.
  expect(starts.map(html => html.slice(0, 36))).toEqual(Array(2).fill('<table><colgroup></colgroup><tr><td>'))
})

test('a document whose text goes on outside the file breaks off there', () => {
  // The first range holds `one` and its paragraph mark; the second lies far past the end.
  const pieces: [number, number][] = [
    [0, 4],
    [9000, 9004],
  ]
  const [first, last] = portionsOf([text('one'), text('two')], { pieces })
  expect(first.html).toContain('one')
  expect(last).toEqual({ html: '', isCut: true })
})
