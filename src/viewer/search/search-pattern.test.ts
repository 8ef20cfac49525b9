/*
 * Runs each query through normalisation and pattern building, then compares the matched strings in
 * the order they occur in the text.
 */
import { expect, test } from 'vitest'
import { createSearchPattern, normalizeQuery } from './search-pattern'

const find = (query: string, text: string, options = {}) =>
  [...text.matchAll(createSearchPattern(normalizeQuery(query), options))].map(([match]) => match)

// With whole words, a hit touching a letter on either side is dropped: "中国人" fails because 人
// follows, while the hyphen in "über-" ends the word.
test.each([
  ['case is ignored', 'ÜBER', 'über Über', {}, ['über', 'Über']],
  ['case counts when asked for', 'Über', 'über Über', { caseSensitive: true }, ['Über']],
  ['signs stand for themselves', '1.5 (a)', '1.5 (a) 1x5 a', {}, ['1.5 (a)']],
  ['a blank finds a fixed one', ' 5   km ', '5\u00a0km 5  km 5\nkm', {}, ['5\u00a0km']],
  ['whole words end at letters of every script', 'мир', 'мир, миру; мир', { wholeWord: true }, ['мир', 'мир']],
  ['an umlaut begins a word', 'über', 'über darüber über-', { wholeWord: true }, ['über', 'über']],
  ['ideographs are letters too', '中国', '“中国”中国人', { wholeWord: true }, ['中国']],
])('%s', (_rule, query, text, options, found) => {
  expect(find(query, text, options)).toEqual(found)
})
