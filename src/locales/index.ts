import { texts } from './texts'

export type LocaleId = 'zh-CN' | 'en-US' | 'ja-JP' | 'de-DE'
export type MessageKey = keyof typeof texts
export type MessageParameters = Readonly<Record<string, string | number | boolean | null | undefined>>
export type MessageCatalogue = Readonly<Record<MessageKey, string>>
export type Translator = (key: MessageKey, parameters?: MessageParameters) => string

/** Texts that replace built-in ones in every language; a function may tell languages apart. */
export type CustomMessages =
  | Readonly<Partial<Record<MessageKey, string>>>
  | ((key: MessageKey, parameters: MessageParameters, locale: LocaleId) => string | null | undefined)

export interface LocaleSettings {
  /** Any language tag, or 'auto' (as when left out) for the languages of the web view. */
  locale?: string
  messages?: CustomMessages
}

/** The part of the viewer options that decides about texts. What `i18n` sets wins. */
export interface LocaleOptions extends LocaleSettings {
  i18n?: LocaleSettings
}

/** The language where nothing is known about the reader's languages. */
export const DEFAULT_LOCALE: LocaleId = 'zh-CN'

/** The language for readers whose languages are known but are none of ours. */
export const FALLBACK_LOCALE: LocaleId = 'en-US'

/** The place of each language in a row of texts. */
const columns = { 'en-US': 0, 'zh-CN': 1, 'ja-JP': 2, 'de-DE': 3 } as const

/** Every text of every language. Marked as pure: a page that only looks texts up never builds it. */
export const messageCatalogues = /* @__PURE__ */ buildCatalogues()

function buildCatalogues(): Readonly<Record<LocaleId, MessageCatalogue>> {
  const rows = Object.entries(texts)
  const catalogue = (locale: LocaleId) =>
    Object.freeze(Object.fromEntries(rows.map(([key, row]) => [key, row[columns[locale]]])) as MessageCatalogue)
  return Object.freeze({
    'en-US': catalogue('en-US'),
    'zh-CN': catalogue('zh-CN'),
    'ja-JP': catalogue('ja-JP'),
    'de-DE': catalogue('de-DE'),
  })
}

/** The locale for a language tag such as "de_AT". Only the primary language counts. */
export function normalizeLocaleTag(tag: unknown): LocaleId | undefined {
  const [language] = String(tag || '')
    .trim()
    .toLowerCase()
    .split(/[-_]/)
  switch (language) {
    case 'zh':
      return 'zh-CN'
    case 'en':
      return 'en-US'
    case 'ja':
      return 'ja-JP'
    case 'de':
      return 'de-DE'
    default:
      return undefined
  }
}

/** The web view's language tags, the preferred one first. A worker has no window and gets none. */
export function preferredLanguages(): string[] {
  const navigator = globalThis.window?.navigator
  if (!navigator) return []
  const tags = [...(navigator.languages ?? []), navigator.language]
  return [...new Set(tags.filter(tag => typeof tag === 'string' && tag.trim()))]
}

/** The locale for a setting: a language tag, or 'auto' or nothing to follow the web view. */
export function resolveLocaleSetting(setting: unknown): LocaleId {
  if (setting && setting !== 'auto') return normalizeLocaleTag(setting) ?? FALLBACK_LOCALE
  const languages = preferredLanguages()
  for (const tag of languages) {
    const locale = normalizeLocaleTag(tag)
    if (locale) return locale
  }
  return languages.length > 0 ? FALLBACK_LOCALE : DEFAULT_LOCALE
}

export function resolveLocale(options?: LocaleOptions | null): LocaleId {
  return resolveLocaleSetting(options?.i18n?.locale || options?.locale)
}

/** Fills each {name} with the parameter of that name, or with nothing where it is missing. */
export function formatMessage(template: string, parameters: MessageParameters): string {
  return template.replace(/\{([\w.-]+)\}/g, (_, name: string) => String(parameters[name] ?? ''))
}

/**
 * The text of a key in the locale of the options, custom messages first. An empty text counts as missing.
 * A key that exists nowhere comes back as it is.
 */
export function translate(
  options: LocaleOptions | null | undefined,
  key: MessageKey,
  parameters: MessageParameters = {},
): string {
  const locale = resolveLocale(options)
  const messages = options?.i18n?.messages ?? options?.messages
  const customText = typeof messages === 'function' ? messages(key, parameters, locale) : messages?.[key]
  const text = customText || texts[key]?.[columns[locale]] || key
  return formatMessage(text, parameters)
}

/** A translator that reads the options anew at each call, so that a change to them shows in the next text. */
export function createTranslator(options?: LocaleOptions | null): Translator {
  return (key, parameters) => translate(options, key, parameters)
}
