// How slides write dates: by a date picture such as "d MMMM yyyy", or by one of the numbered formats that each language
// has in an order of its own.

/** Language tags by Windows language identifier. */
export const localeTags: Readonly<Record<number, string>> = {
  1025: 'ar-SA',
  1028: 'zh-TW',
  1033: 'en-US',
  1037: 'he-IL',
  1041: 'ja-JP',
  1042: 'ko-KR',
  1053: 'sv-SE',
  1054: 'th-TH',
  1066: 'vi-VN',
  1081: 'hi-IN',
  1114: 'syr-SY',
  2052: 'zh-CN',
  2057: 'en-GB',
  3076: 'zh-HK',
  3081: 'en-AU',
  4100: 'zh-SG',
  5124: 'zh-MO',
}

/** What each format number of a field, 0 to 12, stands for: an indexed format or a date picture. */
type FormatMap = readonly (number | string)[]

/**
 * The entries for field numbers 7 to 12 in the maps that end with it: the plain date with a
 * 12-hour time, without and with seconds, then the time alone by 24 hours and by 12.
 */
const clock: FormatMap = [11, 12, 15, 16, 13, 14]
/**
 * The place in the list is the field's number and the value is the format. Number 3 gives format
 * 2, so 5 March 2024 becomes "March 5, 2024" in American English, while number 2 gives format 8,
 * "5 March 2024".
 */
const american: FormatMap = [0, 1, 8, 2, 5, 9, 10, ...clock]
/**
 * Differs from the American order only at number 2. There `yyy` pads the year to three digits at
 * least, so 2024 is still written in full.
 */
const british: FormatMap = [0, 1, 'd MMMM, yyy', 2, 5, 9, 10, ...clock]
/**
 * Strings go straight to `patternDate` and pass by the indexed formats. The Chinese characters
 * need no quotes, as only Latin letters have a meaning in a picture.
 */
const chineseClock: FormatMap = [
  'yyyy年M月d日h时m分',
  'yyyy年M月d日星期Wh时m分s秒',
  'HH:mm',
  'HH:mm:ss',
  'AMPMh时m分',
  'AMPMh时m分s秒',
]
const southernChinese: FormatMap = [0, 1, 3, 2, 4, 9, 5, ...chineseClock]

/**
 * The keys are in lower case because `numberedDate` lowers the tag before it looks here. Each list
 * has 13 entries, for the numbers 0 to 12; number 13 is turned into 0 before the lookup.
 */
const formatMaps: Readonly<Record<string, FormatMap>> = {
  'en-us': american,
  'en-gb': british,
  'en-au': british,
  'zh-cn': [0, 1, 2, 2, 4, 9, 5, ...chineseClock],
  'zh-sg': southernChinese,
  'zh-hk': southernChinese,
  'zh-mo': southernChinese,
  'zh-tw': [0, 1, 3, 7, 12, 9, 10, 4, 11, 'HH:mm', 'HH:mm:ss', 'H:mm AMPM', 'H:mm:ss AMPM'],
  'ja-jp': [4, 8, 7, 3, 0, 9, 5, 11, 12, 'HH:mm', 'HH:mm:ss', 15, 16],
  'ko-kr': [0, 1, 6, 3, 4, 10, 7, 12, 11, 'HH:mm', 'HH:mm:ss', 13, 14],
  'ar-sa': [0, 1, 2, 3, 4, 5, 8, 7, 8, 1, 10, 11, 5],
  'he-il': [0, 1, 2, 6, 11, 5, 12, 7, 8, 9, 1, 11, 6],
  'sv-se': [0, 1, 3, 2, 7, 9, 10, ...clock],
  'th-th': [0, 1, 2, 3, 5, 6, 7, 8, 9, 10, 11, 13, 14],
  'vi-vn': [0, 1, 2, 3, 5, 6, 10, 11, 12, 13, 14, 15, 16],
  'hi-in': [1, 2, 3, 5, 7, 11, 13, 0, 1, 5, 10, 11, 14],
  'syr-sy': [0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12],
}

/** Indexed formats from 2 on that a language writes by pictures of its own. */
const chinesePictures: Readonly<Record<number, string>> = {
  2: 'yyyy年M月d日星期W',
  3: 'yyyy年M月d日',
  4: 'yyyy/M/d',
  5: 'yy.M.d',
  6: 'yyyy年M月d日星期W',
  7: 'yyyy年M月d日',
  8: 'yyyy年M月d日星期W',
  9: 'yyyy年M月',
  10: 'yyyy年M月',
  11: 'h时m分s秒',
  12: 'h时m分',
  13: 'H时m分',
  14: 'h时m分',
  15: 'AMPMh时m分',
  16: 'AMPMh时m分',
}

/**
 * `ggge` is read as the two tokens `ggg` and `e`, the era and the year within it, so 2024 begins
 * with 令和6.
 */
const japanesePictures: Readonly<Record<number, string>> = {
  2: 'ggge年M月d日(ddd)',
  3: 'yyyy年M月d日',
  4: 'yyyy/M/d',
  7: 'ggge年M月d日',
  8: 'yyyy年M月d日(ddd)',
  9: 'ggge年M月',
  10: 'yyyy年M月',
  11: 'yy/M/d H時m分',
  12: 'yy/M/d H時m分s秒',
  13: 'AMPMh時m分',
  14: 'AMPMh時m分s秒',
  15: 'H時m分',
  16: 'H時m分s秒',
  17: 'ggge年M月d日 dddd',
}

const format = (date: Date, locale: string, options: Intl.DateTimeFormatOptions) =>
  new Intl.DateTimeFormat(locale, options).format(date)

/**
 * Empty when the locale's format has no part of that type.
 */
const partOf = (date: Date, locale: string, type: string, options: Intl.DateTimeFormatOptions) =>
  new Intl.DateTimeFormat(locale, options).formatToParts(date).find(part => part.type === type)?.value ?? ''

const padded = (value: number, length: number) => String(value).padStart(length, '0')
/**
 * Midnight and noon both leave a remainder of 0 and are written as 12; 13 becomes 1.
 */
const hour12 = (date: Date) => date.getHours() % 12 || 12
/**
 * `hour12` is forced, since a locale with a 24-hour clock would otherwise give no such part.
 */
const dayPeriod = (date: Date, locale: string) => partOf(date, locale, 'dayPeriod', { hour: 'numeric', hour12: true })

/**
 * Era and year come from this calendar whatever the slide's language is, so they are in Japanese
 * in any case.
 */
const japaneseCalendar = 'ja-JP-u-ca-japanese'

/**
 * A letter group needs an entry here and an alternative in `pictureToken`; with only one of the
 * two it is not replaced. Case matters: `M` is the month and `m` the minute.
 */
const pictureParts: Readonly<Record<string, ((date: Date, locale: string) => string) | undefined>> = {
  yyyy: date => padded(date.getFullYear(), 4),
  yyy: date => padded(date.getFullYear(), 3),
  yy: date => padded(date.getFullYear() % 100, 2),
  // Not padded, unlike `yy`: 2005 gives "5" here and "05" there.
  y: date => String(date.getFullYear() % 100),
  MMMM: (date, locale) => format(date, locale, { month: 'long' }),
  MMM: (date, locale) => format(date, locale, { month: 'short' }),
  MM: date => padded(date.getMonth() + 1, 2),
  M: date => String(date.getMonth() + 1),
  dddd: (date, locale) => format(date, locale, { weekday: 'long' }),
  ddd: (date, locale) => format(date, locale, { weekday: 'short' }),
  dd: date => padded(date.getDate(), 2),
  d: date => String(date.getDate()),
  HH: date => padded(date.getHours(), 2),
  H: date => String(date.getHours()),
  hh: date => padded(hour12(date), 2),
  h: date => String(hour12(date)),
  mm: date => padded(date.getMinutes(), 2),
  m: date => String(date.getMinutes()),
  ss: date => padded(date.getSeconds(), 2),
  s: date => String(date.getSeconds()),
  AMPM: dayPeriod,
  'AM/PM': dayPeriod,
  'am/pm': dayPeriod,
  tt: dayPeriod,
  t: (date, locale) => dayPeriod(date, locale).slice(0, 1),
  // `getDay` counts from Sunday as 0, which is why 日 comes first.
  W: date => '日一二三四五六'[date.getDay()],
  ggg: date => partOf(date, japaneseCalendar, 'era', { era: 'long' }),
  e: date => partOf(date, japaneseCalendar, 'year', { year: 'numeric' }),
}

/**
 * The first alternative that fits wins, so longer groups must stand before shorter ones; otherwise
 * `MMMM` would be read as four single months. Quoted text comes first of all, which keeps the
 * letters in it from being replaced. The last alternative takes one character that is no Latin
 * letter.
 */
const pictureToken =
  /'(?:[^']|'')*'|"[^"]*"|AM\/PM|am\/pm|AMPM|yyyy|yyy|yy|y|MMMM|MMM|MM|M|dddd|ddd|dd|d|HH|H|hh|h|mm|m|ss|s|tt|t|ggg|e|W|[^A-Za-z]/gsu

/**
 * A longer picture is refused before the expression runs over it.
 */
const longestPicture = 256

/** A date as its picture says; undefined for a picture with other letters in it. */
export const patternDate = (picture: string, date: Date, locale: string) => {
  if (picture.length > longestPicture) return undefined
  const tokens = picture.match(pictureToken) ?? []
  // `match` skips letters that no alternative takes, so the tokens are then shorter than the
  // picture: "d x" has 3 characters but yields only "d" and the space. An empty picture passes and
  // gives an empty text.
  if (tokens.join('').length !== picture.length) return undefined
  return tokens
    .map(token => {
      const part = pictureParts[token]
      if (part) return part(date, locale)
      // A quote without its partner says nothing.
      return /^['"]/.test(token) ? token.slice(1, -1).replace(/''/g, "'") : token
    })
    .join('')
}

const numericDate = { year: 'numeric', month: 'numeric', day: 'numeric' } as const

/** The numbers of the locale's plain date, in its order. */
const dateParts = (date: Date, locale: string) =>
  new Intl.DateTimeFormat(locale, numericDate)
    .formatToParts(date)
    .filter(({ type }) => /^(?:year|month|day)$/.test(type))

/** The formats that languages without pictures share, from 2 on. */
const generalFormat = (index: number, date: Date, locale: string) => {
  const picture = (text: string) => patternDate(text, date, locale)
  const plain = () => format(date, locale, numericDate)
  // The time is by 12 hours even where the locale prefers 24, and it always follows the date after
  // one space.
  const withTime = (second?: '2-digit') =>
    `${plain()} ${format(date, locale, { hour: 'numeric', minute: '2-digit', ...(second && { second }), hour12: true })}`
  // Functions, so that only the format asked for is worked out.
  const formats: Readonly<Record<number, () => string | undefined>> = {
    2: () => format(date, locale, { year: 'numeric', month: 'long', day: 'numeric' }),
    3: () => format(date, locale, { year: '2-digit', month: 'numeric', day: 'numeric' }),
    4: () => picture('yyyy-MM-dd'),
    5: () => {
      // The first part that is not the day tells whether the year comes before the month. American
      // dates begin with the month and get `d-MMM-yy`; Swedish ones begin with the year and get
      // `yy-MMM-d`.
      const first = dateParts(date, locale).find(({ type }) => type !== 'day')
      return picture(first?.type === 'year' ? 'yy-MMM-d' : 'd-MMM-yy')
    },
    // The plain date with another separator: 3/5/2024 becomes 3.5.2024, and 2024-03-05 becomes
    // 2024/03/05.
    6: () =>
      dateParts(date, locale)
        .map(({ value }) => value)
        .join(plain().includes('/') ? '.' : '/'),
    7: () => format(date, locale, { year: '2-digit', month: 'short', day: 'numeric' }),
    8: () => picture(locale.toLowerCase() === 'he-il' ? 'd MMMM, yyyy' : 'd MMMM yyyy'),
    9: () => format(date, locale, { year: '2-digit', month: 'long' }),
    10: () => picture('MMM-yy'),
    11: () => withTime(),
    12: () => withTime('2-digit'),
    13: () => picture('h:mm AMPM'),
    14: () => picture('h:mm:ss AMPM'),
    15: () => picture('HH:mm'),
    16: () => picture('HH:mm:ss'),
  }
  // An index without an entry gives undefined, which reaches the caller as a missing text.
  return formats[index]?.()
}

/** Languages whose own calendar rules the general formats only come near to. */
const calendarLocales = new Set(['zh-tw', 'ko-kr', 'th-th', 'hi-in'])

interface FormattedDate {
  /** Missing when the language has no such format. */
  text: string | undefined
  /** The language has no order of formats that is known here. */
  isUnknownLocale?: boolean
  /** Its calendar is only approximated. */
  isApproximate?: boolean
}

const indexedDate = (index: number, date: Date, locale: string): FormattedDate => {
  const key = locale.toLowerCase()
  // Formats 0 and 1 come from the locale itself in all languages, so the picture tables are only
  // asked from 2 on.
  if (index === 0) return { text: format(date, locale, numericDate) }
  if (index === 1)
    return { text: format(date, locale, { year: 'numeric', month: 'long', day: 'numeric', weekday: 'long' }) }
  // Traditional Chinese of Taiwan is kept out of the Chinese pictures. It takes the general
  // formats and is marked as approximate.
  const pictures =
    key === 'ja-jp' ? japanesePictures : key.startsWith('zh') && key !== 'zh-tw' ? chinesePictures : undefined
  if (!pictures) return { text: generalFormat(index, date, locale), isApproximate: calendarLocales.has(key) }
  const picture = pictures[index]
  return { text: picture && patternDate(picture, date, locale) }
}

/** A date in the format that a field names by its number. */
export const numberedDate = (number: number, date: Date, locale: string): FormattedDate => {
  // An unknown language borrows the American order of formats, but names and date order still
  // follow its own locale. The result says so through `isUnknownLocale`.
  const own = formatMaps[locale.toLowerCase()]
  const entry = (own ?? american)[number === 13 ? 0 : number]
  // Entry 0 is a valid format, so a missing entry is told by comparing with undefined and not by
  // its truth value.
  const formatted =
    typeof entry === 'string'
      ? { text: patternDate(entry, date, locale) }
      : entry === undefined
        ? { text: undefined }
        : indexedDate(entry, date, locale)
  return { ...formatted, isUnknownLocale: !own }
}
