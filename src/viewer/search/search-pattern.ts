import type { SearchOptions } from '../contract'

/** A query as it is searched: one blank between words, none around them. */
export const normalizeQuery = (text: string) => text.replace(/\s+/g, ' ').trim()

/** Matches a query literally. A blank stands for any one blank, so that copied text is found again. */
export const createSearchPattern = (query: string, { caseSensitive, wholeWord }: SearchOptions = {}) => {
  const literal = query.replace(/[\\^$.*+?()[\]{}|/]/g, '\\$&').replace(/ /g, '[^\\S\\r\\n]')
  const word = '[\\p{L}\\p{M}\\p{N}_]'
  return new RegExp(wholeWord ? `(?<!${word})${literal}(?!${word})` : literal, caseSensitive ? 'gu' : 'giu')
}
