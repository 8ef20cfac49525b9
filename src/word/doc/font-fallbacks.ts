// What stands in for a document's font on a device that lacks it.

import type { FontEntry } from './font-table'

const song = ['SimSun', 'Songti SC', 'Noto Serif CJK SC', 'serif']
const fang = ['FangSong', 'STFangsong', 'Songti SC', 'Noto Serif CJK SC', 'serif']
const kai = ['KaiTi', 'STKaiti', 'Kaiti SC', 'Songti SC', 'Noto Serif CJK SC', 'serif']
const hei = ['SimHei', 'Heiti SC', 'Noto Sans CJK SC', 'sans-serif']
const yahei = ['Microsoft YaHei', 'PingFang SC', 'Noto Sans CJK SC', 'sans-serif']

/** Names in lower case, without spaces and hyphens. */
const knownNames = new Map<string, string[]>([
  ...['宋体', '新宋体', 'simsun', 'nsimsun'].map(name => [name, song] as const),
  ...['仿宋', '仿宋gb2312', 'fangsong', 'fangsonggb2312'].map(name => [name, fang] as const),
  ...['楷体', '楷体gb2312', 'kaiti', 'kaitigb2312'].map(name => [name, kai] as const),
  ...['黑体', 'simhei'].map(name => [name, hei] as const),
  ...['微软雅黑', 'microsoftyahei'].map(name => [name, yahei] as const),
])

/** Fonts whose names hold one of these words; the first row that fits counts. */
const likeNames: [words: RegExp, fonts: string[]][] = [
  [/fangsong|仿宋/, ['STFangsong', 'Songti SC', 'Noto Serif CJK SC', 'serif']],
  [/simsun|宋体|宋體|songti/, ['Songti SC', 'Songti TC', 'Noto Serif CJK SC', 'serif']],
  [/kaiti|楷体|楷體/, ['Kaiti SC', 'STKaiti', 'Noto Serif CJK SC', 'serif']],
  [/mingliu|細明體/, ['Songti TC', 'Noto Serif CJK TC', 'serif']],
  [/mincho|明朝/, ['Hiragino Mincho ProN', 'Yu Mincho', 'Noto Serif CJK JP', 'serif']],
  [
    /simhei|黑体|黑體|heiti|dengxian|等线|等線|yahei/,
    ['PingFang SC', 'Microsoft YaHei', 'Noto Sans CJK SC', 'sans-serif'],
  ],
]

const cjkFontFallbacks = (name: string) =>
  knownNames.get(name.toLowerCase().replace(/[\s_-]/g, '')) ??
  likeNames.find(([words]) => words.test(name.normalize('NFKC').toLowerCase()))?.[1]

const families = [undefined, 'serif', 'sans-serif', 'monospace', 'cursive', 'fantasy']

/** The family that a Latin font's classification tells. */
const panoseFamily = (panose: Uint8Array) => {
  if (panose[0] !== 2) return undefined
  if (panose[3] === 9) return 'monospace'
  if (panose[1] >= 2 && panose[1] <= 10) return 'serif'
  return panose[1] >= 11 && panose[1] <= 15 ? 'sans-serif' : undefined
}

const genericFamily = (font: FontEntry | undefined) =>
  (font && (families[(font.ffid >> 4) & 7] ?? panoseFamily(font.panose))) ?? 'sans-serif'

const quoted = (name: string) =>
  `'${name.replace(/[\0-\x1f\x7f-\x9f]/g, ' ').replace(/[\\']/g, character => `\\${character}`)}'`

/** Writes the fonts for a name as CSS: its own, those that may stand in for it, and a generic family. */
export const createFontFamilies = (fonts: FontEntry[]) => {
  const entries = new Map(fonts.flatMap(font => [font.name, font.altName].map(name => [name, font] as const)))
  const known = new Map<string, string>()
  return (name: string) => {
    let css = known.get(name)
    if (css === undefined) {
      const font = entries.get(name)
      const other = font?.altName && font.altName !== name ? [font.altName] : []
      const stack = [name, ...other, ...(cjkFontFallbacks(name) ?? [genericFamily(font)])]
      css = [...stack.slice(0, -1).map(quoted), ...stack.slice(-1)].join(',')
      known.set(name, css)
    }
    return css
  }
}
