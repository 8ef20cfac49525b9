// Numbers as lists, pages and notes write them.

import { lookup } from '../lookup'

const roman = (value: number) => {
  // Must stay in descending order, with pairs such as "cm" as steps of their own, so that 900 is
  // not written "dcccc".
  const steps: [number, string][] = [
    [1000, 'm'],
    [900, 'cm'],
    [500, 'd'],
    [400, 'cd'],
    [100, 'c'],
    [90, 'xc'],
    [50, 'l'],
    [40, 'xl'],
    [10, 'x'],
    [9, 'ix'],
    [5, 'v'],
    [4, 'iv'],
    [1, 'i'],
  ]
  let rest = value
  return steps
    .map(([step, letters]) => {
      // `rest` carries over from step to step: 1999 takes m, then cm from 999, xc from 99 and ix
      // from 9.
      const count = Math.floor(rest / step)
      rest -= count * step
      return letters.repeat(count)
    })
    .join('')
}

/** a … z, then aa, bb and so on. */
const letters = (alphabet: string) => {
  const signs = [...alphabet]
  // Counts from 1. With 26 signs, 27 gives sign 0 twice (aa) and 54 gives sign 1 three times
  // (bbb). Zero would have no sign; `formatNumber` keeps it away.
  return (value: number) => signs[(value - 1) % signs.length].repeat(Math.ceil(value / signs.length))
}

/** 1 … count as single characters, and plain digits above. */
const enclosed = (first: number, count: number) => (value: number) =>
  value <= count ? String.fromCodePoint(first + value - 1) : String(value)

/**
 * The position of each sign is the digit it stands for.
 */
const eastAsianDigits = [...'〇一二三四五六七八九']

/** Digit by digit: 一〇五. */
const digitByDigit = (value: number) => [...String(value)].map(digit => eastAsianDigits[Number(digit)]).join('')

/** With units: 一百零五; 十 without a one before it. */
const counting = (zero: string) => (value: number) => {
  // The units below reach only to thousands, that is four digits.
  if (value >= 10_000) return digitByDigit(value)
  const units = ['', '十', '百', '千']
  // The unit follows from the distance to the last digit: 2030 first becomes 二千零三十零.
  const text = [...String(value)]
    .map((digit, index, all) => (digit === '0' ? zero : eastAsianDigits[Number(digit)] + units[all.length - 1 - index]))
    .join('')
  // Runs of zeros shrink to one and a zero at the end goes, leaving 二千零三十. With an empty `zero`
  // this must be skipped, as a pattern of a bare "+" throws.
  const withoutZeros = zero ? text.replace(new RegExp(`${zero}+`, 'g'), zero).replace(new RegExp(`${zero}$`), '') : text
  // Only at the start: 15 becomes 十五, but 110 keeps its one as 一百一十.
  return withoutZeros.replace(/^一十/, '十')
}

const ones =
  'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen'.split(
    ' ',
  )
/**
 * The two dashes fill places 0 and 1, so that the tens digit is the index; `words` handles values
 * below 20 before it looks here.
 */
const tens = '- - twenty thirty forty fifty sixty seventy eighty ninety'.split(' ')

/**
 * Hundreds call it again for what is left: 342 gives "three hundred" and then "forty-two". From
 * 1000 on it gives digits.
 */
const words = (value: number): string => {
  if (value < 20) return ones[value]
  if (value < 100) return tens[Math.floor(value / 10)] + (value % 10 ? `-${ones[value % 10]}` : '')
  if (value >= 1000) return String(value)
  return `${ones[Math.floor(value / 100)]} hundred${value % 100 ? ` ${words(value % 100)}` : ''}`
}

const irregular = lookup<string>({
  one: 'first',
  two: 'second',
  three: 'third',
  five: 'fifth',
  eight: 'eighth',
  nine: 'ninth',
  twelve: 'twelfth',
})

/**
 * Only the last word changes, and a hyphen ends the match: "twenty-one" becomes "twenty-first",
 * and "twenty" becomes "twentieth" through "twentie".
 */
const ordinalWords = (value: number) =>
  words(value).replace(/[a-z]+$/, last => irregular[last] ?? `${last.replace(/y$/, 'ie')}th`)

const ordinal = (value: number) => {
  // A tens digit of 1 always takes "th", so 112 is 112th while 123 is 123rd. Last digits from 4 to
  // 9 lie past the array and fall back to "th".
  const ending = Math.floor((value % 100) / 10) === 1 ? 'th' : (['th', 'st', 'nd', 'rd'][value % 10] ?? 'th')
  return value + ending
}

const capitalized = (text: string) => text[0].toUpperCase() + text.slice(1)

/**
 * Names come from documents, so a lookup may find nothing. Plain `decimal` has no entry and relies
 * on the digits that `formatNumber` falls back to.
 */
const formats = lookup<((value: number) => string) | undefined>({
  aiueo: letters('ｱｲｳｴｵｶｷｸｹｺｻｼｽｾｿﾀﾁﾂﾃﾄﾅﾆﾇﾈﾉﾊﾋﾌﾍﾎﾏﾐﾑﾒﾓﾔﾕﾖﾗﾘﾙﾚﾛﾜｦﾝ'),
  aiueoFullWidth: letters(
    'アイウエオカキクケコサシスセソタチツテトナニヌネノハヒフヘホマミムメモヤユヨラリルレロワヲン',
  ),
  arabicAlpha: letters('أبتثجحخدذرزسشصضطظعغفقكلمنهوي'),
  bullet: () => '•',
  cardinalText: value => capitalized(words(value)),
  chicago: letters('*†‡§'),
  chineseCounting: counting(''),
  chineseCountingThousand: counting('零'),
  // Swaps signs by their position in two strings of the same order, so 15 goes from 十五 to 拾伍. 零 is
  // not among them and stays.
  chineseLegalSimplified: value =>
    counting('零')(value).replace(
      /[一二三四五六七八九十百千]/g,
      sign => '壹贰叁肆伍陆柒捌玖拾佰仟'['一二三四五六七八九十百千'.indexOf(sign)],
    ),
  decimalEnclosedCircle: enclosed(0x2460, 20),
  decimalEnclosedCircleChinese: enclosed(0x2460, 20),
  decimalEnclosedFullstop: enclosed(0x2488, 20),
  decimalEnclosedParen: enclosed(0x2474, 20),
  decimalFullWidth: value => String(value).replace(/\d/g, digit => String.fromCharCode(0xff10 + Number(digit))),
  decimalZero: value => String(value).padStart(2, '0'),
  ganada: letters('가나다라마바사아자차카타파하'),
  hebrew1: letters('אבגדהוזחטיכלמנסעפצקרשת'),
  ideographDigital: digitByDigit,
  ideographTraditional: letters('甲乙丙丁戊己庚辛壬癸'),
  ideographZodiac: letters('子丑寅卯辰巳午未申酉戌亥'),
  iroha: letters('ｲﾛﾊﾆﾎﾍﾄﾁﾘﾇﾙｦﾜｶﾖﾀﾚｿﾂﾈﾅﾗﾑｳヰﾉｵｸﾔﾏｹﾌｺｴﾃｱｻｷﾕﾒﾐｼヱﾋﾓｾｽ'),
  japaneseCounting: counting(''),
  japaneseDigitalTenThousand: digitByDigit,
  lowerLetter: letters('abcdefghijklmnopqrstuvwxyz'),
  lowerRoman: roman,
  none: () => '',
  numberInDash: value => `- ${value} -`,
  ordinal,
  ordinalText: value => capitalized(ordinalWords(value)),
  russianLower: letters('абвгдежзиклмнопрстуфхцчшщэюя'),
  russianUpper: letters('АБВГДЕЖЗИКЛМНОПРСТУФХЦЧШЩЭЮЯ'),
  taiwaneseCounting: counting(''),
  taiwaneseCountingThousand: counting('零'),
  taiwaneseDigital: digitByDigit,
  upperLetter: letters('ABCDEFGHIJKLMNOPQRSTUVWXYZ'),
  upperRoman: value => roman(value).toUpperCase(),
  // Formats without a name are told by their first number.
  '001': value => String(value).padStart(3, '0'),
  '0001': value => String(value).padStart(4, '0'),
  '00001': value => String(value).padStart(5, '0'),
  α: letters('αβγδεζηθικλμνξοπρστυφχψω'),
})

/** A number in one of the formats that documents name; plain digits where it has no other form. */
export const formatNumber = (value: number, format = 'decimal') => {
  const write = formats[format]
  // Beyond this, letters would be repeated without end.
  const isWritable = value >= 1 && value < 10_000
  // `none` and `bullet` ignore the value, so they hold outside the range too. Any other format
  // gives plain digits there: 0 as `decimalZero` is "0", not "00".
  return write && (isWritable || format === 'none' || format === 'bullet') ? write(value) : String(value)
}
