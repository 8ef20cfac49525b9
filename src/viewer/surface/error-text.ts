import { type LocaleOptions, type MessageKey, translate } from '../../locales'

/** The property through which an error carries a text for readers beside its technical message. */
const textProperty = 'paxelErrorMessage'

const errorMessageKeys: Record<string, MessageKey> = {
  'Blob is not available in the current execution environment.': 'error.blobUnavailable',
  'Unsupported file source input.': 'error.sourceUnsupported',
  'Failed to read file as ArrayBuffer.': 'error.fileReadArrayBuffer',
  'Failed to read file as data URL.': 'error.fileReadDataUrl',
  'Failed to read file as text.': 'error.fileReadText',
  'Unable to read image data URL.': 'error.imageDataUrlRead',
  '文件不是有效的 DOCX/OOXML 压缩包，可能下载不完整或被服务端错误内容替换，请重新上传或检查文件源。':
    'word.error.invalidDocx',
  'ODF 文件缺少 content.xml': 'word.error.missingOdfContent',
  'ODF 文件缺少 content.xml。': 'word.error.missingOdfContent',
  'ODF XML 解析失败': 'word.error.odfXmlParseFailed',
  'ODF XML 解析失败。': 'word.error.odfXmlParseFailed',
  'OFD 文件中没有可渲染的文档': 'ofd.error.empty',
  'OFD 文件解析失败': 'ofd.error.parseFailed',
  'IndexedDB 不可用': 'archive.error.indexedDbUnavailable',
  'Web Worker is not supported by this browser.': 'archive.error.workerUnsupported',
}

const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null

const isFilled = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''

const attachedText = (error: unknown) => {
  try {
    return isRecord(error) ? error[textProperty] : undefined
  } catch {
    return undefined // A property that can't be read says nothing.
  }
}

/** The text to show for anything that was thrown, in the reader's language where we know the message. */
export const errorToMessage = (error: unknown, options?: LocaleOptions): string => {
  const localize = (text: string) => {
    const key = errorMessageKeys[text.trim()]
    return key ? translate(options, key) : text
  }
  const attached = attachedText(error)
  if (isFilled(attached)) return localize(attached)
  if (error instanceof Error) return localize(error.message)
  if (typeof error === 'string') return localize(error)
  if (error === undefined || error === null) return translate(options, 'error.unknown')
  if (isRecord(error)) {
    if (isFilled(error.message)) return localize(error.message)
    if (error.reason !== undefined && error.reason !== error) return errorToMessage(error.reason, options)
  }
  const text = String(error)
  return text === '[object Object]' ? translate(options, 'error.unknown') : text
}

const define = (error: object, text: string) =>
  Object.defineProperty(error, textProperty, { value: text, configurable: true, enumerable: false })

/** Gives an error a text for readers and answers the error to throw; it stays the same one where that can be. */
export const attachErrorMessage = (error: unknown, message: string): unknown => {
  const text = message.trim()
  if (!text) return error
  if (isRecord(error)) {
    try {
      return define(error, text)
    } catch {
      // A frozen error takes no property; a new one carries it.
    }
  }
  const carrier = define(new Error(text), text)
  return Object.defineProperty(carrier, 'cause', { value: error, configurable: true, enumerable: false })
}

export const isAbortError = (error: unknown) => (error as { name?: unknown } | null | undefined)?.name === 'AbortError'
