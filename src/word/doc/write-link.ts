import { escapeHtml } from '../../codecs/text/escape'
import { resolveLinkHref } from '../../viewer'
import type { WriterContext } from './writer-context'

/** Puts a link around markup, unless the reader's app doesn't let documents lead there. */
export const writeLink = (content: string, href: string | undefined, { externalLinkPolicy }: WriterContext) => {
  const address = resolveLinkHref(href, externalLinkPolicy)
  if (!address) return content
  const outside = address.startsWith('#') ? '' : ' target="_blank" rel="noreferrer noopener"'
  return `<a class="zelvo-link" href="${escapeHtml(address)}"${outside}>${content}</a>`
}
