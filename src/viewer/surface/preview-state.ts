// What stands in place of a document that can't be shown: the texts, and the panels that show them.

import { type LocaleId, type LocaleOptions, resolveLocale, translate } from '../../locales'
import { findDefinitionByExtension } from '../renderers/catalogue'
import { normalizeExtension } from '../source/source'
import { errorToMessage } from './error-text'

export interface StateTheme {
  accent: string
  soft: string
  badge: string
  label: string
  hint: string
}

/**
 * Plain data for one state, built by the two builders below. The panels in this module take only
 * its texts; the theme is carried along for others.
 */
export interface PreviewState {
  state: 'unsupported' | 'error'
  extension: string
  title: string
  message: string
  /**
   * Set for unsupported types only; an error state has nothing beyond its message.
   */
  description?: string
  /** For embedding pages that draw states themselves. */
  theme: StateTheme
  recoverable: true
}

/**
 * Frozen because each state built without a theme shares this one object. TypeScript lets a
 * Readonly value pass as a StateTheme, so a write through `state.theme` would compile; freezing
 * makes it throw in module code instead of changing the other states. The PURE mark lets a bundler
 * drop the call where the constant is unused.
 */
export const defaultStateTheme: Readonly<StateTheme> = /* @__PURE__ */ Object.freeze({
  accent: '#5f6f82',
  soft: 'rgba(95, 111, 130, 0.12)',
  badge: 'DOC',
  label: '文件内容',
  hint: '正在整理内容结构并生成预览。',
})

// The packages to install, which are not always those that the definitions come from.
const packagesOfRenderers: Record<string, string> = {
  word: 'office-word-openxml office-word-binary open-document',
  presentation: 'office-presentation-binary office-presentation',
  spreadsheet: 'spreadsheet-openxml',
  pdf: 'pdf',
  ofd: 'ofd',
  typst: 'typst',
  archive: 'archive',
  chm: 'chm',
  email: 'email',
  eda: 'eda',
  cad: 'cad',
  '3d': 'model',
  geo: 'geo',
  drawing: 'drawing',
  mindmap: 'mindmap',
  epub: 'epub umd',
  image: 'image',
  text: 'markdown code',
  media: 'video audio',
  data: 'data-asset',
}

/**
 * Preset name, its label, and the ids it covers, separated by spaces. The space that ends the
 * first part of the joined string matters: without it `open-document` and `spreadsheet-openxml`
 * would merge into one unknown id, and both would fall through to the full preset. Ids in none of
 * the groups, such as `chm`, `email`, `epub` and `umd`, do so on purpose of the lookup below.
 */
const presetGroups: [string, string, string][] = [
  [
    'office',
    'Office preset',
    'office-word-openxml office-word-binary office-presentation-binary office-presentation open-document ' +
      'spreadsheet-openxml pdf ofd',
  ],
  ['engineering', 'Engineering preset', 'typst archive eda cad model geo drawing mindmap data-asset'],
  ['lite', 'Lite preset', 'image markdown code video audio'],
]

/**
 * Compares whole ids. A plain substring search would also accept a part of a longer id, such as
 * `office`.
 */
const lists = (ids: string, id: string) => ids.split(' ').includes(id)

/** Which package and preset would open an extension; undefined for one that no known family owns. */
export const rendererInstallHint = (extension: string) => {
  const definition = findDefinitionByExtension(extension)
  if (!definition) return undefined
  const { id, label, category } = definition
  // Undefined for an id that no entry lists. The hint then names a preset alone, and
  // `rendererPackage` stays undefined.
  const packageName = Object.keys(packagesOfRenderers).find(name => lists(packagesOfRenderers[name], id))
  const [preset, presetLabel] = presetGroups.find(([, , ids]) => lists(ids, id)) ?? ['all', 'Full preset']
  return {
    extension: normalizeExtension(extension),
    rendererId: id,
    rendererLabel: label,
    rendererCategory: category,
    rendererPackage: packageName && `@paxel/renderer-${packageName}`,
    presetPackage: `@paxel/preset-${preset}`,
    buildPluginPreset: preset,
    presetLabel,
  }
}

/**
 * Stands where the extension would, when there is none. Being a Record over LocaleId, this table
 * and the next stop compiling when a locale is added without its text.
 */
const namelessFile: Record<LocaleId, string> = {
  'zh-CN': '当前文件',
  'ja-JP': '現在のファイル',
  'de-DE': 'aktuelle Datei',
  'en-US': 'current file',
}

/**
 * Each tip brings its own leading semicolon, so leaving it out leaves no stray punctuation in the
 * sentence that takes it.
 */
const rendererTips: Record<LocaleId, (name: string) => string> = {
  'zh-CN': name => `；如果需要极致裁剪，也可以只安装 ${name}`,
  'ja-JP': name => `；厳密に最小構成へ絞る場合は ${name} のみをインストールすることもできます`,
  'de-DE': name => `; für eine strikt minimale Konfiguration installieren Sie nur ${name}`,
  'en-US': name => `; for a strict custom cut, install only ${name}`,
}

export const buildUnsupportedState = (
  extension = '',
  theme: StateTheme = defaultStateTheme,
  options?: LocaleOptions,
): PreviewState => {
  // Everything below works on the normalized extension, so the state, the shown name and the
  // install hint agree on one spelling.
  const type = normalizeExtension(extension)
  const locale = resolveLocale(options)
  const shown = type ? `.${type}` : namelessFile[locale]
  // `as const` keeps 'unsupported' and true as literal types; widened to string and boolean, the
  // spread would no longer fit PreviewState.
  const state = { state: 'unsupported', extension: type, theme, recoverable: true } as const
  const hint = rendererInstallHint(type)
  if (!hint) {
    return {
      ...state,
      title: translate(options, 'state.unsupported.title'),
      message: translate(options, 'state.unsupported.message', { extension: shown }),
      description: translate(options, 'state.unsupported.description'),
    }
  }
  const { rendererLabel, rendererPackage, presetPackage, buildPluginPreset } = hint
  // An empty string rather than undefined, so the text has a value to fill in when no single
  // package is known.
  const rendererTip = rendererPackage ? rendererTips[locale](rendererPackage) : ''
  const values = { extension: shown, rendererLabel, presetPackage, buildPluginPreset, rendererTip }
  return {
    ...state,
    title: translate(options, 'state.unsupported.install.title'),
    message: translate(options, 'state.unsupported.install.message', values),
    description: translate(options, 'state.unsupported.install.description', values),
  }
}

/**
 * Without an error the message is the translated text for unknown errors, since errorToMessage
 * answers undefined with it.
 */
export const buildErrorState = (
  extension = '',
  error?: unknown,
  theme: StateTheme = defaultStateTheme,
  options?: LocaleOptions,
): PreviewState => ({
  state: 'error',
  extension: normalizeExtension(extension),
  title: translate(options, 'state.error.title'),
  message: errorToMessage(error, options),
  theme,
  recoverable: true,
})

/**
 * Strings among the children become text nodes, so markup inside an error message shows as typed
 * and is not parsed.
 */
const element = (page: Document, name: string, style: string, ...children: (Node | string)[]) => {
  const made = page.createElement(name)
  made.style.cssText = style
  made.append(...children)
  return made
}

/**
 * The minimum height keeps the panel visible where the container has no height of its own and 100%
 * therefore comes to nothing.
 */
const panelStyle =
  'display:flex;align-items:center;justify-content:center;box-sizing:border-box;height:100%;min-height:260px;' +
  'padding:24px;'
const fontStyle = 'font:14px/1.6 system-ui,-apple-system,"Segoe UI",sans-serif;'

/** Tells in the container that nothing opens the type. */
export const renderMissingRendererPanel = (container: HTMLElement, type: string, options?: LocaleOptions) => {
  // Passing undefined picks the default theme and still reaches the options. The theme is not
  // drawn here: the colours come from CSS variables with fixed fallbacks.
  const { message, description, title } = buildUnsupportedState(type, undefined, options)
  const page = container.ownerDocument
  const panel = element(
    page,
    'div',
    `${panelStyle}${fontStyle}text-align:center;color:var(--paxel-muted,#64748b)`,
    element(
      page,
      'div',
      '',
      element(page, 'strong', 'font-size:16px;color:var(--paxel-text,#172033);overflow-wrap:anywhere', message),
      element(page, 'p', 'max-width:520px;margin:12px auto 0', description || title),
    ),
  )
  panel.className = 'paxel-missing-renderer'
  // The panel is complete before it goes in, and it replaces whatever the container held, such as
  // a half-drawn document.
  container.replaceChildren(panel)
}

/** Tells in the container why a document could not be shown. */
export const renderErrorPanel = (container: HTMLElement, type: string, error: unknown, options?: LocaleOptions) => {
  const { title, message } = buildErrorState(type, error, undefined, options)
  const page = container.ownerDocument
  const panel = element(
    page,
    'div',
    `${panelStyle}${fontStyle}color:var(--paxel-text,#172033)`,
    element(
      page,
      'div',
      'box-sizing:border-box;width:min(680px,100%);padding:24px;border:1px solid var(--paxel-border,rgba(20,35,53,.08));' +
        'border-radius:14px;background:var(--paxel-render-surface-background,var(--paxel-content-bg,#fff));box-shadow:0 12px 32px rgba(15,23,42,.08)',
      element(page, 'strong', 'font-size:18px', title),
      element(page, 'p', 'margin:12px 0 0;white-space:pre-wrap;overflow-wrap:anywhere', message),
    ),
  )
  panel.className = 'paxel-render-error'
  // The role and the live setting are in place before the panel enters the page, so a screen
  // reader meets them together with the text.
  panel.setAttribute('role', 'alert')
  panel.setAttribute('aria-live', 'assertive')
  container.replaceChildren(panel)
}
