// Which font families a run of text asks for. A run names one for each kind of script, and the theme fills the gaps.

import type { SlideContext } from './scene'
import { childOf, elementsOf, type XmlElement } from './xml'

/** The script of a text, as the theme's lists of fonts name it. */
const detectFontScript = (language: string, text: string): string | undefined => {
  if (/^zh-(?:tw|hk|mo)/i.test(language)) return 'Hant'
  if (/^zh/i.test(language) || /[\u3400-\u9fff]/.test(text)) return 'Hans'
  if (/^ja/i.test(language) || /[\u3040-\u30ff]/.test(text)) return 'Jpan'
  if (/^ko/i.test(language) || /[\uac00-\ud7af]/.test(text)) return 'Hang'
  if (/^(?:ar|fa|ur|dv)/i.test(language) || /[\u0600-\u06ff]/.test(text)) return 'Arab'
  if (/^he/i.test(language) || /[\u0590-\u05ff]/.test(text)) return 'Hebr'
  return undefined
}

const isCjkText = (text: string, language: string) =>
  /^(?:zh|ja|ko)(?:-|$)/i.test(language) || /[\u3040-\u30ff\u3400-\u9fff\uac00-\ud7af]/.test(text)

const isComplexScriptText = (text: string, language: string) =>
  /^(?:ar|fa|he|ur|dv)(?:-|$)/i.test(language) || /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufeff]/.test(text)

type Slot = 'latin' | 'ea' | 'cs'

const themeFont = (
  { theme }: SlideContext,
  group: 'major' | 'minor',
  slot: Slot,
  language: string,
  text: string,
): string | undefined => {
  const fonts = childOf(theme?.root, 'a:themeElements', 'a:fontScheme', `a:${group}Font`)
  const typeface = childOf(fonts, `a:${slot}`)?.attributes.typeface
  if (typeface) return typeface
  const script = detectFontScript(language, text)
  return (
    script && elementsOf(fonts, 'a:font').find(({ attributes }) => attributes.script === script)?.attributes.typeface
  )
}

const slotsByToken: Readonly<Record<string, Slot>> = { lt: 'latin', ea: 'ea', cs: 'cs' }

/** A typeface, with the theme's own in place of a token such as "+mn-lt". */
export const resolveThemeFontToken = (
  typeface: string | undefined,
  context: SlideContext,
  language: string,
  text: string,
): string | undefined => {
  const [, group, slot] = /^\+(mj|mn)-(lt|ea|cs)$/.exec(typeface ?? '') ?? []
  if (!group) return typeface || undefined
  return themeFont(context, group === 'mj' ? 'major' : 'minor', slotsByToken[slot], language, text)
}

const generic = new Set(['inherit', 'serif', 'sans-serif', 'monospace', 'cursive', 'fantasy', 'system-ui'])

/** A typeface as CSS writes it; undefined for one that names nothing. */
export const cssFontFamilyName = (typeface: string): string | undefined => {
  // Names may carry control characters and, for vertical text, a leading "@".
  const name = typeface
    .replace(/[\x00-\x1f\x7f{}]/g, '')
    .replace(/^@/, '')
    .trim()
  if (!name) return undefined
  return generic.has(name.toLowerCase()) ? name : `"${name.replace(/["\\]/g, '')}"`
}

const sans = ['"Helvetica Neue"', '"Arial"', 'sans-serif']
const fallbacks: readonly (readonly [names: RegExp, fallbacks: readonly string[]])[] = [
  [/^(?:calibri(?: light)?|aptos(?: display| narrow| body)?)$/, sans],
  [/^arial narrow$/, ['"Liberation Sans Narrow"', '"sans-serif-condensed"', '"Avenir Next Condensed"', ...sans]],
  [/^aharoni$/, ['"Arial"', '"Helvetica Neue"', 'sans-serif']],
  [/^poppins (?:bold|extrabold)$/, ['"Poppins"', '"Arial"', '"Helvetica Neue"', 'sans-serif']],
  [/^poppins(?: light| regular)?$/, ['"Arial"', '"Helvetica Neue"', 'sans-serif']],
  [/^(?:微软雅黑|microsoft yahei)$/, ['"Microsoft YaHei"', '"PingFang SC"', ...sans]],
]

/** Some programs write several fonts as one typeface. */
const fontFallbackList = (typeface: string) =>
  typeface.split(';').flatMap(part => {
    const name = cssFontFamilyName(part)
    return name ? [name, ...(fallbacks.find(([names]) => names.test(part.trim().toLowerCase()))?.[1] ?? [])] : []
  })

/** What a web view without any of the named fonts falls back to. */
const genericFamily = (typeface: string) => {
  if (/courier|consol|mono|monaco|menlo|typewriter/i.test(typeface)) return 'monospace'
  return /times|roman|serif|georgia|garamond|cambria|palatino|bodoni|schoolbook|bookman|antiqua|宋|明|ming|mincho|batang/i.test(
    typeface,
  ) && !/sans/i.test(typeface)
    ? 'serif'
    : 'sans-serif'
}

interface FontRequest {
  /** Where typefaces are looked for, the run's own properties first. */
  sources: XmlElement[]
  /** The theme's fonts for titles or for everything else. */
  group: 'major' | 'minor'
  language: string
  text: string
}

/** The value of `font-family` for a run. */
export const runFontFamily = ({ sources, group, language, text }: FontRequest, context: SlideContext) => {
  const named = (slot: Slot | 'sym') => {
    for (const source of sources) {
      const typeface = childOf(source, `a:${slot}`)?.attributes.typeface
      const resolved = resolveThemeFontToken(typeface, context, language, text)
      if (resolved) return resolved
    }
    return slot === 'sym' ? undefined : themeFont(context, group, slot, language, text)
  }
  const main: Slot = isComplexScriptText(text, language) ? 'cs' : isCjkText(text, language) ? 'ea' : 'latin'
  const typefaces = ([main, 'latin', 'ea', 'cs', 'sym'] as const).map(slot => named(slot) ?? '')
  return [...new Set([...typefaces.flatMap(fontFallbackList), genericFamily(typefaces[0])])].join(',')
}
