export { isSafeDownload, safeDownloadDataUrl } from './download-url'
export { isSafeInlineCss } from './inline-css'
export {
  type AddressPolicy,
  bookmarkSwitchHref,
  type DocumentLinkPolicy,
  resolveDocumentLink,
  resolveLinkHref,
  resolveResourceUrl,
} from './link-policy'
export {
  documentSanitizer,
  sanitizeDocPageHtml,
  sanitizeForeignHtml,
  sanitizeForeignHtmlToString,
  sanitizeHtml,
} from './sanitize'
