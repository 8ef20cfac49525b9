// Which addresses of a document may stay in the page.

export type AddressPolicy = 'allow' | 'block'

export interface DocumentLinkPolicy {
  /** Links to follow; "block" keeps those within the document. */
  externalLinkPolicy?: AddressPolicy | undefined
  /** What the page would load by itself; "block" keeps what the document carries. */
  externalResourcePolicy?: AddressPolicy | undefined
}

const withoutControls = (value: unknown) =>
  String(value ?? '')
    .replace(/[\0-\x20\x7f-\x9f]/g, '')
    .trim()

const isRelative = (address: string) => !/^(?:[a-z][a-z\d+.-]*:|\/\/)/i.test(address) && !address.includes('\\')

/** "#name" for the text `\l "name"`, with which fields point at a bookmark; undefined for any other text. */
export const bookmarkSwitchHref = (value: unknown) => {
  const found = /^\\l\s+(?:"([^"]*)"|([^\s"]+))\s*$/i.exec(String(value ?? '').trim())
  const name = (found?.[1] ?? found?.[2] ?? '').trim()
  return /^[a-z_]\w{0,39}$/i.test(name) ? `#${name}` : undefined
}

/** The cleaned address of a link, or undefined when the link has to go. */
export const resolveLinkHref = (value: unknown, policy: AddressPolicy = 'block') => {
  const address = withoutControls(value)
  if (address.startsWith('#')) return address
  if (!address || policy !== 'allow') return undefined
  return /^(?:https?|mailto|tel):/i.test(address) || isRelative(address) ? address : undefined
}

/** `resolveLinkHref` for links that may be written as a field does. */
export const resolveDocumentLink = (value: unknown, policy: AddressPolicy = 'block') =>
  resolveLinkHref(bookmarkSwitchHref(value) ?? value, policy)

const embedded = /^(?:#|blob:|data:image\/(?:png|gif|jpe?g|webp);base64,)/i

/** The cleaned address of a picture or the like, or undefined when it must not load. */
export const resolveResourceUrl = (value: unknown, policy: AddressPolicy = 'block') => {
  const address = withoutControls(value)
  if (embedded.test(address)) return address
  if (!address || policy !== 'allow') return undefined
  return /^https?:/i.test(address) || isRelative(address) ? address : undefined
}
