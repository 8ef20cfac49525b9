// Number formats, as the library writes them. Of the library nothing else comes along.
import { SSF } from '@e965/xlsx'

/** The system's short date, which the library writes with two digits of the year. */
export const shortDate = 'm/d/yyyy'

/** These differ between languages, and many files that use them don't write them out. */
const regionalFormats: Readonly<Record<number, string>> = {
  5: '"$"#,##0_);\\("$"#,##0\\)',
  6: '"$"#,##0_);[Red]\\("$"#,##0\\)',
  7: '"$"#,##0.00_);\\("$"#,##0.00\\)',
  8: '"$"#,##0.00_);[Red]\\("$"#,##0.00\\)',
  32: 'h:mm',
  33: 'h:mm:ss',
  41: '_(* #,##0_);_(* \\(#,##0\\);_(* "-"_);_(@_)',
  42: '_("$"* #,##0_);_("$"* \\(#,##0\\);_("$"* "-"_);_(@_)',
  43: '_(* #,##0.00_);_(* \\(#,##0.00\\);_(* "-"??_);_(@_)',
  44: '_("$"* #,##0.00_);_("$"* \\(#,##0.00\\);_("$"* "-"??_);_(@_)',
}
/** In all East Asian languages these are dates. */
const regionalDates = [27, 28, 29, 30, 31, 36, 50, 51, 54, 57, 58]

const builtInFormats: Readonly<Record<number, string>> = {
  ...SSF.get_table(),
  ...regionalFormats,
  ...Object.fromEntries(regionalDates.map(id => [id, shortDate])),
  14: shortDate,
  22: `${shortDate} h:mm`,
}

/** A language without a currency, which the library would show as a dollar sign. */
const languageCode = /\[\$-[^\]]*\]/g

/** Many decimals would show the hair that is added here, and it leads to other fractions. */
const exactFormat = /\.[0#?]{9}|[0#?] *\//

/** Binary fractions miss some decimal halves by a hair; they are rounded up all the same. */
const toRoundable = (value: unknown, format: string) =>
  typeof value === 'number' && !Number.isInteger(value) && !exactFormat.test(format)
    ? value * (1 + Number.EPSILON)
    : value

/** The code of a format, or of the built-in one of an id. */
export const formatCode = (format: string | number) =>
  typeof format === 'number' ? (builtInFormats[format] ?? 'General') : format

/** A value by a format code, or by the id of a built-in one. Throws for a code that makes no sense. */
export const formatValue = (format: string | number, value: unknown, date1904: boolean): string => {
  const code = formatCode(format)
  const plain = code.includes('[$-') ? code.replace(languageCode, '') : code
  return SSF.format(plain, toRoundable(value, plain), { date1904 })
}
