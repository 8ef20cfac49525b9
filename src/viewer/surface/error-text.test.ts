/*
 * Checks in which order a thrown value is searched for a readable text, with English chosen so
 * that the results are fixed strings.
 */
import { expect, test } from 'vitest'
import { attachErrorMessage, errorToMessage } from './error-text'

const english = { locale: 'en' }
/**
 * The attached text wins over a message that has a translation, and loses its outer spaces.
 */
const withText = attachErrorMessage(new Error('Failed to read file as text.'), ' Ask the sender. ')

test.each([
  [new Error('Failed to read file as ArrayBuffer.'), 'Failed to read the file as an ArrayBuffer.'],
  [withText, 'Ask the sender.'],
  [attachErrorMessage(Object.freeze(new Error('frozen')), 'Thaw it.'), 'Thaw it.'],
  [{ reason: new Error('inner') }, 'inner'],
  [{ message: ' ', reason: 'plain' }, 'plain'],
  [{}, 'Unknown error'],
  [undefined, 'Unknown error'],
  [404, '404'],
])('%o reads %o', (error, text) => {
  expect(errorToMessage(error, english)).toBe(text)
})

test('a text for readers leaves the error as it was', () => {
  const error = new Error('E_CODE')
  expect(attachErrorMessage(error, 'Sorry.')).toBe(error)
  // The text is attached as a non-enumerable property, so listing the keys shows nothing.
  expect([error.message, Object.keys(error)]).toEqual(['E_CODE', []])
  expect(attachErrorMessage('thrown text', 'Sorry.')).toMatchObject({ message: 'Sorry.' })
})
