/*
 * Checks which language is chosen, how a text is found and filled, and what shape the catalogues
 * have. The web view's languages come from a stubbed `window`, taken away again after each test,
 * so that code runs as in a worker until a test stubs one.
 */
import { afterEach, expect, test, vi } from 'vitest'
import {
  createTranslator,
  formatMessage,
  type LocaleOptions,
  messageCatalogues,
  preferredLanguages,
  resolveLocale,
  translate,
} from '.'

afterEach(() => vi.unstubAllGlobals())

/**
 * With an empty list `language` is undefined and gets filtered out, so `[]` means that nothing is
 * known and leads to zh-CN, while `['fr-FR']` is known but none of ours and leads to en-US.
 */
function stubLanguages(languages: string[]) {
  vi.stubGlobal('window', { navigator: { languages, language: languages[0] } })
}

// The whole first part of a tag has to match, so 'deu' isn't 'de'. The setting 'auto' is compared
// with its case, so 'AUTO' counts as an unknown tag.
test.each<[LocaleOptions | undefined, string[], string]>([
  [{ locale: 'zh_TW' }, [], 'zh-CN'],
  [{ locale: ' ZH-hk ' }, [], 'zh-CN'],
  [{ locale: 'de-AT' }, [], 'de-DE'],
  [{ locale: 'ja' }, [], 'ja-JP'],
  [{ locale: 'en-GB' }, ['de'], 'en-US'],
  [{ locale: 'fr' }, ['de'], 'en-US'],
  [{ locale: 'deu' }, ['de'], 'en-US'],
  [{ locale: 'AUTO' }, ['de'], 'en-US'],
  [{ locale: 'auto' }, ['fr-FR', 'de-CH', 'en-US'], 'de-DE'],
  [{ locale: '' }, ['fr-FR'], 'en-US'],
  [undefined, [], 'zh-CN'],
  [{ locale: 'ja', i18n: { locale: '' } }, [], 'ja-JP'],
  [{ locale: 'ja', i18n: { locale: 'de' } }, [], 'de-DE'],
])('options %j in a web view that prefers %j give %s', (options, languages, expected) => {
  stubLanguages(languages)
  expect(resolveLocale(options)).toBe(expected)
})

test('lists each preferred language once, and none without a window', () => {
  expect(preferredLanguages()).toEqual([])
  // With `language` added the tags are ja, blank, en-US, ja, ja: the blank one is dropped, and the
  // set keeps the first ja.
  stubLanguages(['ja', ' ', 'en-US', 'ja'])
  expect(preferredLanguages()).toEqual(['ja', 'en-US'])
})

test('fills placeholders once, and leaves other braces alone', () => {
  // A 0 has to show, unlike null. The value '{count}' must come out as it is, because what was
  // filled in isn't searched again.
  const parameters = { count: 0, 'a.b': '{count}', none: null, yes: true }
  expect(formatMessage('{count}/{count} {a.b} [{none}{missing}] {yes} {{count}} {} {a b}', parameters)).toBe(
    '0/0 {count} [] true {0} {} {a b}',
  )
})

test('custom messages replace built-in texts unless they are empty', () => {
  const fromMap = createTranslator({
    locale: 'en',
    messages: { 'toolbar.print': '', 'pdf.nav.pageCount': '{count} sheets' },
  })
  expect(fromMap('toolbar.print')).toBe('Print')
  expect(fromMap('pdf.nav.pageCount', { count: 3 })).toBe('3 sheets')

  const messages = vi.fn((key: string) => (key === 'pdf.nav.pageLabel' ? 'S. {page}' : undefined))
  const options = { messages: {}, i18n: { locale: 'de', messages } }
  expect(translate(options, 'pdf.nav.pageLabel', { page: 7 })).toBe('S. 7')
  expect(translate(options, 'toolbar.print')).toBe('Drucken')
  expect(messages).toHaveBeenLastCalledWith('toolbar.print', {}, 'de-DE')
})

test('a translator follows changes to its options', () => {
  const options: LocaleOptions = { locale: 'en' }
  const t = createTranslator(options)
  expect(t('toolbar.search')).toBe('Search')
  options.locale = 'ja'
  expect(t('toolbar.search')).toBe('検索')
})

test('the catalogues hold the same keys, each group in one run, with the same placeholders in every language', () => {
  const english = Object.entries(messageCatalogues['en-US'])
  const keys = english.map(([key]) => key)
  // Embedding pages replace texts by their keys, so none of those that were there goes away.
  expect(keys.length).toBeGreaterThanOrEqual(461)

  // Keeps a group only where it differs from the one before: keys of a, a, b, a would give "a b
  // a", so a group that is split up fails.
  const groups = keys.map(key => key.split('.')[0]).filter((group, index, all) => group !== all[index - 1])
  expect(groups.join(' ')).toBe(
    'toolbar state preview error operation pdf spreadsheet word ofd presentation archive media email data psd drawing ' +
      'text ebook epub umd typst xmind cad image gitBundle geo model loading',
  )

  const placeholders = (text: string) => (text.match(/\{[^}]*\}/g) ?? []).sort()
  for (const catalogue of Object.values(messageCatalogues)) {
    expect(Object.keys(catalogue)).toEqual(keys)
    for (const [key, text] of Object.entries(catalogue)) {
      // Refuses empty texts, spaces at either end and line breaks, which the dot doesn't match.
      expect(text, key).toMatch(/^\S(.*\S)?$/)
      expect(placeholders(text), key).toEqual(placeholders(messageCatalogues['en-US'][key as keyof typeof catalogue]))
    }
  }
})
