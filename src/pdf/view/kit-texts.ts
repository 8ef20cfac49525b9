import type { LocaleId, Translator } from '../../locales'
import type { PDFViewer } from './kit'

type KitTexts = NonNullable<ConstructorParameters<typeof PDFViewer>[0]['l10n']>

/** Stands in for the kit's own translations, which come in English only. */
export const createKitTexts = (_translate: Translator, locale: LocaleId) =>
  ({
    getLanguage: () => locale.toLowerCase(),
    getDirection: () => 'ltr',
    get: async (_ids: unknown, _values?: unknown, fallback = '') => fallback,
    translate: async () => {},
    translateOnce: async () => {},
    destroy: async () => {},
    pause() {},
    resume() {},
  }) as unknown as KitTexts
