import type { LocaleId } from '../../../locales'
import type { PDFViewer } from './kit'

type KitTexts = NonNullable<ConstructorParameters<typeof PDFViewer>[0]['l10n']>

/** Stands in for the kit's own translations, which come in English only: it then shows no texts of its own. */
export const createKitTexts = (locale: LocaleId) =>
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
