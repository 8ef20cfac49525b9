// The names under which systems know the common Chinese fonts.

const aliases: Record<string, string> = {
  microsoftyahei: 'Microsoft YaHei,Microsoft YaHei UI,微软雅黑',
  microsoftyaheiui: 'Microsoft YaHei UI,Microsoft YaHei,微软雅黑',
  simhei: 'SimHei,Heiti SC,黑体,黑体-简',
  simsun: 'SimSun,NSimSun,Songti SC,宋体,宋体-简',
  kaiti: 'KaiTi,STKaiti,楷体',
  fangsong: 'FangSong,STFangsong,仿宋',
  pingfangsc: 'PingFang SC,Hiragino Sans GB,Heiti SC',
  notosanscjksc: 'Noto Sans CJK SC,Source Han Sans SC',
  sourcehansanssc: 'Source Han Sans SC,Noto Sans CJK SC',
  arialunicodems: 'Arial Unicode MS',
}

const familyKey = (family: string) =>
  family
    .normalize('NFKC')
    .toLowerCase()
    .replace(/[\s_,-]/g, '')

/** The family and its other names, the likeliest first. */
export const localNamesOf = (family: string) => [
  ...new Set([family, ...(aliases[familyKey(family)]?.split(',') ?? [])].filter(Boolean)),
]

/** Whether a family, by its name, is one for Chinese, Japanese or Korean. */
export const isCjkFamily = (family: string) =>
  familyKey(family) in aliases ||
  /cjk|han|song|hei|kai|fang|yahei|ming|gothic|mincho/i.test(family) ||
  /[\u3400-\u9fff]/.test(family)
