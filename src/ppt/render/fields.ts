// What stands in a slide's text in place of its fields: the slide's number, dates, and the texts of header and footer.

import type {
  Diagnostic,
  PptCharacterStyle,
  PptParagraph,
  PptSlide,
  PptTextField,
  PptTextFrame,
  PptTextRun,
} from '../model/types'
import { localeTags, numberedDate, patternDate } from './date-formats'

export interface FieldContext {
  /** The slide that is drawn, also for shapes of its master. */
  slide: PptSlide
  options: { fieldLocale?: string | undefined }
  /** The same for all fields of a slide. */
  date: Date
  warnings: Diagnostic[]
  shapeId: number
}

const messages = {
  HEADER_FOOTER_FIELD_MISSING:
    'A header/footer placeholder has no metacharacter record; its text is recovered from the current slide settings',
  DATE_LOCALE_FALLBACK:
    'A datetime field has no supported source language; en-US formatting is used. Set fieldLocale to override it.',
  DATE_LOCALE_INVALID: 'The requested date locale is invalid; en-US formatting is used',
  FIELD_DATE_INVALID: 'fieldDate is not a valid date; the original field marker is retained',
  DATE_FORMAT_UNSUPPORTED:
    'The datetime picture or calendar-specific format is not supported; the original field marker is retained',
}

const warnOnce = ({ slide, warnings, shapeId }: FieldContext, code: string, message: string) => {
  if (warnings.some(warning => warning.code === code && warning.shapeId === shapeId)) return
  warnings.push({ code, severity: 'warning', message, slideId: slide.id, shapeId })
}

const warn = (context: FieldContext, code: keyof typeof messages) => warnOnce(context, code, messages[code])

/** The kinds of placeholders that show what the header and footer settings say, with the field that each holds. */
const placeholderFields: Readonly<Record<number, PptTextField['type']>> = {
  7: 'genericDate',
  8: 'slideNumber',
  9: 'footer',
  10: 'header',
}

export const isHeaderFooter = (placeholderType: number | undefined) =>
  placeholderType !== undefined && placeholderType in placeholderFields

/** Whether the slide's settings let a shape with this kind of placeholder show. */
export const headerFooterVisible = (placeholderType: number | undefined, slide: PptSlide) => {
  if (!isHeaderFooter(placeholderType)) return true
  if (slide.suppressHeaderFooter || !slide.headersFooters) return false
  const { showDate, showSlideNumber, showFooter, showHeader } = slide.headersFooters
  return { 7: showDate, 8: showSlideNumber, 9: showFooter, 10: showHeader }[placeholderType!] === true
}

const localeOf = ({ language, alternateLanguage }: PptCharacterStyle, context: FieldContext) => {
  // Up to 1024 an identifier names no language.
  const identifier = [language, alternateLanguage].find(id => id !== undefined && id > 1024)
  const tag = context.options.fieldLocale ?? localeTags[identifier ?? 0]
  if (!tag) {
    warn(context, 'DATE_LOCALE_FALLBACK')
    return 'en-US'
  }
  try {
    return Intl.getCanonicalLocales(tag)[0] ?? 'en-US'
  } catch {
    warn(context, 'DATE_LOCALE_INVALID')
    return 'en-US'
  }
}

const dateValue = (format: number | string | undefined, style: PptCharacterStyle, context: FieldContext) => {
  const { date } = context
  if (Number.isNaN(date.getTime())) {
    warn(context, 'FIELD_DATE_INVALID')
    return undefined
  }
  const locale = localeOf(style, context)
  let value: string | undefined
  if (typeof format === 'string') value = patternDate(format, date, locale)
  else {
    const { text, isUnknownLocale, isApproximate } = numberedDate(format ?? 0, date, locale)
    value = text
    if (isUnknownLocale) {
      const message =
        'This date language has no exact format-ID table in this build; the default mapping is used with the selected locale'
      warnOnce(context, 'DATE_FORMAT_APPROXIMATED', message)
    }
    if (isApproximate) {
      const message =
        'This datetime locale uses calendar-specific rules that are approximated with the browser locale formatter'
      warnOnce(context, 'DATE_FORMAT_APPROXIMATED', message)
    }
  }
  if (value === undefined) warn(context, 'DATE_FORMAT_UNSUPPORTED')
  return value
}

/** What a field shows; undefined when it can't be said, and its mark stays. */
const fieldValue = (
  { type, format }: Pick<PptTextField, 'type' | 'format'>,
  style: PptCharacterStyle,
  context: FieldContext,
) => {
  const { slide } = context
  const settings = slide.headersFooters
  if (type === 'dateTime') return dateValue(format, style, context)
  if (slide.suppressHeaderFooter) return ''
  if (type === 'slideNumber') return String(slide.displayNumber ?? slide.index + 1)
  if (type === 'header' || type === 'footer') return settings?.[type] ?? ''
  if (type !== 'genericDate') return undefined
  if (settings?.useUserDate) return settings.userDate ?? ''
  return settings?.useCurrentDate ? dateValue(settings.format, style, context) : ''
}

/** The text of a header or footer placeholder whose fields the file doesn't mark. */
const recoverPlaceholder = (frame: PptTextFrame, type: PptTextField['type'], context: FieldContext): PptTextFrame => {
  const [paragraph] = frame.paragraphs
  if (!paragraph) return frame
  warn(context, 'HEADER_FOOTER_FIELD_MISSING')
  const run: PptTextRun = paragraph.runs[0] ?? { text: '', style: {}, sourceStart: 0, sourceEnd: 0 }
  const value = fieldValue({ type }, run.style, context)
  const text = frame.paragraphs.map(({ runs }) => runs.map(each => each.text).join('')).join('')
  // Without a setting, what the author typed stays: all but the "*" that marks an empty field.
  const isTyped = text.replace(/[\s*]/g, '') !== ''
  if (value === undefined || (!value && isTyped)) return frame
  return { ...frame, paragraphs: [{ ...paragraph, runs: [{ ...run, text: value }] }] }
}

/** The frame with a value in place of each field's mark; the given frame stays as it is. */
export const resolveTextFields = (
  frame: PptTextFrame,
  context: FieldContext,
  placeholderType?: number,
): PptTextFrame => {
  if (!frame.fields?.length) {
    return isHeaderFooter(placeholderType)
      ? recoverPlaceholder(frame, placeholderFields[placeholderType!], context)
      : frame
  }
  const fields = [...frame.fields].sort((a, b) => a.position - b.position)
  let next = 0
  let offset = 0

  const resolveRun = (run: PptTextRun): PptTextRun => {
    const start = run.sourceStart ?? offset
    const end = (offset = run.sourceEnd ?? start + run.text.length)
    let text = ''
    let done = 0
    while (next < fields.length && fields[next].position < end) {
      const field = fields[next++]
      const at = field.position - start
      if (at < done || at >= run.text.length) continue
      const value = fieldValue(field, run.style, context)
      if (value === undefined) continue
      text += run.text.slice(done, at) + value
      done = at + 1
    }
    return done ? { ...run, text: text + run.text.slice(done) } : run
  }

  const resolveParagraph = (paragraph: PptParagraph) => {
    const runs = paragraph.runs.map(resolveRun)
    // The mark that ends the paragraph.
    offset++
    return { ...paragraph, runs }
  }

  return { ...frame, paragraphs: frame.paragraphs.map(resolveParagraph) }
}
