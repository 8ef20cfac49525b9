// A slide's markup is shown as a picture, which knows only the fonts of the device. Those that the page brings along, and
// that text is measured with, travel within: otherwise words would be wider than their places.

import { dataUrlFromBytes } from '../../codecs/text/base64'
import { createLineMeasurer, fontCss, type TextMeasurer } from '../render/measure'
import { escapeXml } from '../render/safe'
import { waitPatiently } from './slide-picture'

const fontFaceRule = 5

/** In milliseconds. Slides do without a font that takes longer. */
const longestLoad = 3000

const plainFamily = (family: string) => family.replace(/["']/g, '').toLowerCase()

const weights: Readonly<Record<string, string>> = { '': '400', normal: '400', bold: '700' }

const descriptors = ['font-family', 'font-weight', 'font-style', 'unicode-range'] as const

/** What tells a font of the page from its others; the values are those of the descriptors. */
const keyOf = ([family, weight, style, range]: string[]) =>
  [plainFamily(family), weights[weight] ?? weight, style || 'normal', range || 'U+0-10FFFF'].join()

/** A font's sources with the files in them as text. */
const packSource = async (source: string, base: string) => {
  const pieces = source.split(/url\(["']?(.*?)["']?\)/)
  const packed = pieces.map(async (piece, index) => {
    if (index % 2 === 0) return piece
    const file = await fetch(new URL(piece, base).href)
    return `url(${dataUrlFromBytes(await file.arrayBuffer(), 'font/woff2')})`
  })
  return (await Promise.all(packed)).join('')
}

interface PageFont {
  /** What its rule says beside the sources. */
  description: string
  source: string
  /** Addresses in the sources count from here. */
  base: string
}

/** The fonts that a page's style sheets offer, and the names that text calls them by. */
const readPageFonts = (page: Document | undefined) => {
  const fonts = new Map<string, PageFont>()
  const families = new Set<string>()
  for (const sheet of Array.from(page?.styleSheets ?? [])) {
    try {
      for (const rule of Array.from(sheet.cssRules)) {
        if (rule.type !== fontFaceRule) continue
        const { style } = rule as CSSFontFaceRule
        const values = descriptors.map(name => style.getPropertyValue(name))
        const description = descriptors
          .map((name, index) => (values[index] ? `${name}:${values[index]};` : ''))
          .join('')
        families.add(plainFamily(values[0]))
        const base = sheet.href ?? page!.baseURI
        fonts.set(keyOf(values), { description, source: style.getPropertyValue('src'), base })
      }
    } catch {
      // Sheets of other origins keep their rules to themselves.
    }
  }
  return { fonts, families }
}

/** The page's fonts as the pictures of slides need them. */
export const createFontParts = (page: Document | undefined) => {
  const { fonts, families } = readPageFonts(page)
  const parts = new Map<string, Promise<string>>()

  const makePart = async (key: string) => {
    const font = fonts.get(key)
    return font ? `@font-face{${font.description}src:${await packSource(font.source, font.base)}}` : ''
  }
  const partOf = ({ family, weight, style, unicodeRange }: FontFace) => {
    const key = keyOf([family, weight, style, unicodeRange])
    // A slide shows without a font that can't be loaded.
    const part = parts.get(key) ?? makePart(key).catch(() => '')
    parts.set(key, part)
    return part
  }

  /** The page's fonts for these letters that load soon, and whether any of them was missing until now. */
  const load = async (pageFonts: FontFaceSet, font: string, letters: string) => {
    try {
      const isLate = !pageFonts.check(font, letters)
      const faces = await waitPatiently(pageFonts.load(font, letters), longestLoad)
      return { isLate: isLate && faces !== undefined, faces: faces ?? [] }
    } catch {
      return { isLate: false, faces: [] }
    }
  }

  /** Gives the markup that `render` makes with the fonts in it. Where one came only after measuring, it is made anew. */
  return async (render: (measurer: TextMeasurer | undefined) => string) => {
    const measurer = createLineMeasurer(page)
    if (!measurer || !page || !families.size) return render(measurer)
    const texts = new Map<string, Set<string>>()
    const markup = render({
      ...measurer,
      measure(text, style) {
        if (families.has(plainFamily(style.fontFamily ?? ''))) {
          const font = fontCss({ ...style, fontSize: 16 })
          texts.set(font, (texts.get(font) ?? new Set<string>()).add(text))
        }
        return measurer.measure(text, style)
      },
    })
    const loaded = await Promise.all([...texts].map(([font, words]) => load(page.fonts, font, [...words].join(''))))
    const faces = new Set(loaded.flatMap(each => each.faces))
    const css = (await Promise.all([...faces].map(partOf))).join('')
    measurer.clear()
    const finished = loaded.some(({ isLate }) => isLate) ? render(measurer) : markup
    return finished.replace('>', () => `><style>${escapeXml(css)}</style>`)
  }
}
