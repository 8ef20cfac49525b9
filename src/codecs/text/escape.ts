const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

/** Text for markup, in element content and in attributes alike. */
export const escapeHtml = (value: unknown) => String(value).replace(/[&<>"']/g, character => ENTITIES[character])

/** Text for XML; control characters that it refuses are left out. */
export const escapeXmlDropping = (value: unknown) =>
  escapeHtml(String(value).replace(/[\x00-\x08\x0b\x0c\x0e-\x1f]/g, ''))

/** Text for XML in which U+FFFD stands for each character that it refuses, lone surrogates included. */
export const escapeXmlReplacing = (value: string) =>
  escapeHtml(value.replace(/[^\t\n\r\u{20}-\u{d7ff}\u{e000}-\u{fffd}\u{10000}-\u{10ffff}]/gu, '\ufffd'))
