import type { MessageKey, Translator } from '../../../locales'

/** What the kit's errors mean to a reader, by their names. */
const texts: Record<string, MessageKey> = {
  FormatError: 'pdf.error.damaged',
  InvalidPDFException: 'pdf.error.damaged',
  PasswordException: 'pdf.error.passwordNeeded',
  ResponseException: 'pdf.error.loadFailed',
  UnknownErrorException: 'pdf.error.damaged',
}

/** Why a document can't be shown, in the reader's language where we know the reason. */
export const readableLoadError = (error: unknown, translate: Translator) => {
  if (!(error instanceof Error)) return translate('pdf.error.loadFailed')
  const key = texts[error.name]
  return key ? translate(key) : error.message || translate('pdf.error.loadFailed')
}
