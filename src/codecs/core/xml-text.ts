import { escapeHtml } from './utils'

/** Text for markup in which U+FFFD stands for each character that XML 1.0 refuses, lone surrogates included. */
export const escapeXmlText = (value: string) =>
  escapeHtml(value.replace(/[^\t\n\r\u{20}-\u{d7ff}\u{e000}-\u{fffd}\u{10000}-\u{10ffff}]/gu, '\ufffd'))
