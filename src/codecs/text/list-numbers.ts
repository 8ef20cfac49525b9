// The numbers before the paragraphs of a list, in the schemes of DrawingML (ECMA-376 Part 1).

const romanDigits: readonly (readonly [text: string, value: number])[] = [
  ['M', 1000],
  ['CM', 900],
  ['D', 500],
  ['CD', 400],
  ['C', 100],
  ['XC', 90],
  ['L', 50],
  ['XL', 40],
  ['X', 10],
  ['IX', 9],
  ['V', 5],
  ['IV', 4],
  ['I', 1],
]

const toRoman = (number: number) => {
  let text = ''
  let left = number
  for (const [digit, value] of romanDigits) {
    text += digit.repeat(Math.floor(left / value))
    left %= value
  }
  return text
}

const toLetters = (number: number): string => {
  const rest = Math.floor((number - 1) / 26)
  return (rest ? toLetters(rest) : '') + String.fromCharCode(65 + ((number - 1) % 26))
}

const digits = '零一二三四五六七八九'

const chineseBelowTenThousand = (number: number, afterHigher: boolean) => {
  let text = ''
  let skipped = false
  for (const [unit, value] of [
    ['千', 1000],
    ['百', 100],
    ['十', 10],
    ['', 1],
  ] as const) {
    const digit = Math.floor(number / value) % 10
    if (!digit) {
      skipped = text !== ''
      continue
    }
    if (skipped) text += '零'
    skipped = false
    text += (digit === 1 && unit === '十' && !text && !afterHigher ? '' : digits[digit]) + unit
  }
  return text
}

/** A number up to 99999 in Chinese. */
export const chineseNumeral = (number: number) => {
  const higher = Math.floor(number / 10_000)
  const rest = number % 10_000
  if (!higher) return chineseBelowTenThousand(number, false) || digits[0]
  return `${digits[higher]}万${rest && rest < 1000 ? '零' : ''}${chineseBelowTenThousand(rest, true)}`
}

const bodies: Readonly<Record<string, (number: number) => string>> = {
  arabic: String,
  alphaUc: toLetters,
  alphaLc: number => toLetters(number).toLowerCase(),
  romanUc: toRoman,
  romanLc: number => toRoman(number).toLowerCase(),
}

const forms: Readonly<Record<string, (body: string) => string>> = {
  Period: body => `${body}. `,
  ParenR: body => `${body}) `,
  ParenBoth: body => `(${body}) `,
  Plain: body => body,
}

/** A number as a scheme such as "alphaUcParenR" writes it; an unknown scheme or number is written in plain digits. */
export const formatAutonumber = (scheme: string, number: number) => {
  if (!Number.isInteger(number) || number < 1 || number > 32_767) return String(number)
  if (scheme === 'ea1JpnChsDbPeriod') return `${chineseNumeral(number)}． `
  const [, body = '', form = ''] = /^(arabic|(?:alpha|roman)[UL]c)(Period|ParenR|ParenBoth|Plain)$/.exec(scheme) ?? []
  return body ? forms[form](bodies[body](number)) : String(number)
}

interface NumberedList {
  scheme: string | number
  start: number
}

/**
 * Counts the paragraphs of numbered lists. Called for each one that isn't empty, with its list if it belongs to one, it
 * gives the number. A list ends with the next paragraph of its level, or of one above, that is no part of it.
 */
export const createListCounter = () => {
  const counters: (NumberedList & { number: number })[] = []
  return (level: number, list: NumberedList | undefined) => {
    const counter: (typeof counters)[number] | undefined = counters[level]
    counters.length = Math.min(counters.length, level)
    if (!list) return undefined
    const continues = counter?.scheme === list.scheme && counter.start === list.start
    const number = continues ? counter.number + 1 : list.start
    counters[level] = { scheme: list.scheme, start: list.start, number }
    return number
  }
}
