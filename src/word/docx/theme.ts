// The theme names the fonts and colours that styles only refer to.

import { lookup } from '../lookup'
import { type Color, readDrawingColor, type ThemeColors } from './colors'
import { childOf, elementsOf, findElement, type XmlElement } from './xml'

export interface Theme {
  color: ThemeColors
  /** A fill that white paper hides has nothing to show on a dark page either. */
  hidesWhite: boolean
  /** A font by its reference, such as "minorHAnsi"; undefined where the theme has none. */
  font(reference: string | undefined): string | undefined
}

/** What documents call the slots of the colour scheme. */
const slots = lookup<string>({
  bg1: 'lt1',
  tx1: 'dk1',
  bg2: 'lt2',
  tx2: 'dk2',
  background1: 'lt1',
  text1: 'dk1',
  background2: 'lt2',
  text2: 'dk2',
  light1: 'lt1',
  dark1: 'dk1',
  light2: 'lt2',
  dark2: 'dk2',
  hyperlink: 'hlink',
  followedHyperlink: 'folHlink',
})

/** The script for which a theme keeps a font of its own, by the language of East Asian text. */
const scriptOfLanguage = (language = '') => {
  if (/^zh-(?:TW|HK|MO|Hant)/i.test(language)) return 'Hant'
  if (/^zh/i.test(language)) return 'Hans'
  if (/^ja/i.test(language)) return 'Jpan'
  return /^ko/i.test(language) ? 'Hang' : undefined
}

export const readTheme = (root: XmlElement | undefined, settings: XmlElement | undefined, isDark: boolean): Theme => {
  const colors = new Map<string, Color>()
  for (const slot of elementsOf(findElement(root, 'a:clrScheme'))) {
    const value = readDrawingColor(slot, () => undefined)
    if (value) colors.set(slot.name.slice(2), value.color)
  }
  const script = scriptOfLanguage(childOf(settings, 'w:themeFontLang')?.attributes['w:eastAsia'])
  const fonts = { major: findElement(root, 'a:majorFont'), minor: findElement(root, 'a:minorFont') }

  const faceFor = (scheme: XmlElement | undefined, slot: string) => {
    const own = childOf(scheme, slot)?.attributes.typeface
    if (own || slot !== 'a:ea') return own || undefined
    return elementsOf(scheme, 'a:font').find(({ attributes }) => attributes.script === script)?.attributes.typeface
  }

  return {
    hidesWhite: isDark,
    color: name => colors.get(slots[name ?? ''] ?? name ?? ''),
    font(reference) {
      const [, scheme, kind] = /^(major|minor)(Ascii|HAnsi|EastAsia|Bidi)$/.exec(reference ?? '') ?? []
      if (!scheme) return undefined
      const slot = kind === 'EastAsia' ? 'a:ea' : kind === 'Bidi' ? 'a:cs' : 'a:latin'
      return faceFor(fonts[scheme as keyof typeof fonts], slot)
    },
  }
}
