import { expect, test } from 'vitest'
import type { ReviewOptions } from '../model'
import { readDocPortions } from './doc-portions'
import { docOf, rowOf, text } from './test-doc'

const options: ReviewOptions = { reviewMode: 'all', externalLinkPolicy: 'block', externalResourcePolicy: 'block' }
const portionsOf = (paragraphs: Parameters<typeof docOf>[0]) => [
  ...readDocPortions(docOf(paragraphs).slice().buffer as ArrayBuffer, options),
]
const lines = (count: number) => Array.from({ length: count }, (_, index) => `line ${index}`)

test('a long document comes in portions: a small one first, and whole paragraphs', () => {
  const all = lines(3000)
  const portions = portionsOf(all.map(line => text(line)))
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
