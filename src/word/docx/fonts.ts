// Fonts that documents name, and what stands in for them on a device that lacks them.

import { lookup } from '../lookup'

type Family = 'serif' | 'sans-serif' | 'monospace' | 'cursive'

/** Line height of a font over its size, its family, and other names under which it or a like one may be installed. */
type FontFacts = [lineHeight: number, family: Family, ...likeFonts: string[]]

const song = ['SimSun', 'Songti SC', 'STSong', 'Noto Serif CJK SC', 'Noto Serif SC', 'Source Han Serif SC']
const hei = ['SimHei', 'Heiti SC', 'PingFang SC', 'Noto Sans CJK SC', 'Noto Sans SC', 'Source Han Sans SC']
const kai = ['KaiTi', 'Kaiti SC', 'STKaiti', 'KaiTi_GB2312', 'Noto Serif CJK SC']
const fang = ['FangSong', 'STFangsong', 'FangSong_GB2312', 'Noto Serif CJK SC']
const ming = ['MS Mincho', 'Hiragino Mincho ProN', 'Yu Mincho', 'Noto Serif CJK JP']
const gothic = ['MS Gothic', 'Hiragino Sans', 'Yu Gothic', 'Noto Sans CJK JP']
const times = ['Times New Roman', 'Liberation Serif', 'Tinos', 'Times']
const arial = ['Arial', 'Liberation Sans', 'Arimo', 'Helvetica']

const narrow = ['Liberation Sans Narrow', 'sans-serif-condensed', 'Avenir Next Condensed', ...arial]

const westernFacts = lookup<FontFacts>({
  arial: [1.15, 'sans-serif', ...arial],
  'arial black': [1.41, 'sans-serif', ...arial],
  'arial narrow': [1.15, 'sans-serif', ...narrow],
  'arial unicode ms': [1.34, 'sans-serif', ...arial],
  'book antiqua': [1.25, 'serif', 'Palatino', ...times],
  'bookman old style': [1.17, 'serif', ...times],
  calibri: [1.22, 'sans-serif', 'Carlito'],
  'calibri light': [1.22, 'sans-serif', 'Carlito', 'Calibri'],
  cambria: [1.17, 'serif', 'Caladea'],
  'cambria math': [1.17, 'serif', 'Cambria', 'Caladea'],
  candara: [1.22, 'sans-serif'],
  'century gothic': [1.23, 'sans-serif'],
  'comic sans ms': [1.39, 'cursive'],
  consolas: [1.17, 'monospace'],
  constantia: [1.22, 'serif'],
  corbel: [1.22, 'sans-serif'],
  courier: [1.13, 'monospace', 'Courier New', 'Liberation Mono', 'Cousine'],
  'courier new': [1.13, 'monospace', 'Liberation Mono', 'Cousine'],
  garamond: [1.12, 'serif', 'EB Garamond', ...times],
  georgia: [1.14, 'serif', 'Gelasio'],
  helvetica: [1.15, 'sans-serif', ...arial],
  impact: [1.22, 'sans-serif', 'Arial Narrow', ...narrow],
  'segoe ui': [1.33, 'sans-serif'],
  tahoma: [1.21, 'sans-serif'],
  'times new roman': [1.15, 'serif', ...times],
  'trebuchet ms': [1.16, 'sans-serif'],
  verdana: [1.22, 'sans-serif', 'DejaVu Sans'],
})

const eastAsianFacts = lookup<FontFacts>({
  宋体: [1.3, 'serif', ...song],
  simsun: [1.3, 'serif', ...song],
  nsimsun: [1.3, 'serif', ...song],
  新宋体: [1.3, 'serif', ...song],
  黑体: [1.3, 'sans-serif', ...hei],
  simhei: [1.3, 'sans-serif', ...hei],
  微软雅黑: [1.32, 'sans-serif', 'Microsoft YaHei', ...hei],
  'microsoft yahei': [1.32, 'sans-serif', ...hei],
  等线: [1.3, 'sans-serif', 'DengXian', ...hei],
  dengxian: [1.3, 'sans-serif', ...hei],
  楷体: [1.3, 'serif', ...kai],
  楷体_gb2312: [1.3, 'serif', ...kai],
  kaiti: [1.3, 'serif', ...kai],
  仿宋: [1.3, 'serif', ...fang],
  仿宋_gb2312: [1.3, 'serif', ...fang],
  fangsong: [1.3, 'serif', ...fang],
  'ms mincho': [1.3, 'serif', ...ming],
  'ｍｓ 明朝': [1.3, 'serif', ...ming],
  'ｍｓ ゴシック': [1.3, 'sans-serif', ...gothic],
  'ms gothic': [1.3, 'sans-serif', ...gothic],
})

const generic = lookup<Family>({ roman: 'serif', swiss: 'sans-serif', modern: 'monospace', script: 'cursive' })

/** Fonts that every device has, at least under these names. */
const common: Record<Family, string[]> = {
  'sans-serif': arial,
  serif: times,
  monospace: ['Courier New', 'Liberation Mono', 'Cousine'],
  cursive: [],
}

const factsOf = (name: string) => {
  const key = name.trim().toLowerCase()
  return westernFacts[key] ?? eastAsianFacts[key]
}

/** The line height that a font asks for, as a multiple of its size. */
export const lineHeightOf = (font: string | undefined) => factsOf(font ?? '')?.[0] ?? 1.17

/** Names come from the document, so only what can't end a CSS string is kept. */
const quoted = (name: string) => `"${name.replace(/["'\\<>{};\0-\x1f]/g, '').trim()}"`

/**
 * Writes font lists for CSS that end in a generic family; the document's font table helps with names that nobody knows.
 */
export const createFontStacks = (familyInTable: (name: string) => string | undefined) => {
  const known = new Map<string, string>()
  return (given: readonly string[]) => {
    const key = given.join()
    const written = known.get(key)
    if (written) return written
    // Some programs write several fonts as one name.
    const names = given.flatMap(name => name.split(';')).filter(name => name.trim())
    const families = names.map(name => factsOf(name)?.[1] ?? generic[familyInTable(name) ?? ''])
    const family = families.find(Boolean) ?? 'serif'
    const [first = ''] = names
    const isEastAsian = first.toLowerCase() in eastAsianFacts || /[\u2e80-\u9fff]/.test(first)
    const fonts = names.flatMap((name, index) => [
      name,
      ...((factsOf(name)?.slice(2) ?? []) as string[]),
      // Western letters must not fall to the East Asian font that follows theirs.
      ...(index || isEastAsian ? [] : common[family]),
    ])
    const stack = [...new Set(fonts.map(quoted)), family].join(',')
    known.set(key, stack)
    return stack
  }
}
