// All markup that comes out of documents passes here before it reaches a page.

import createDOMPurify, { type Config, type DOMPurify } from 'dompurify'
import { safeDownloadDataUrl } from './download-url'
import { isSafeInlineCss } from './inline-css'
import { type DocumentLinkPolicy, resolveDocumentLink, resolveResourceUrl } from './link-policy'

/**
 * The sanitizing library. Called with a window it makes a new instance, on which the caller may set hooks and settings
 * of its own.
 */
export const documentSanitizer = createDOMPurify

type PageWindow = Window & typeof globalThis
type PolicyFactory = { createPolicy(name: string, rules: Record<string, (text: string) => string>): unknown }

const instances = new WeakMap<Window, DOMPurify>()
const policies = new WeakMap<Window, unknown>()

/** The window's own instance; undefined where the web view can't sanitize. */
export const sanitizerForWindow = (window: Window) => {
  const known = instances.get(window)
  if (known) return known
  const made = documentSanitizer(window as PageWindow)
  if (!made.isSupported) return undefined
  instances.set(window, made)
  return made
}

/** What lets sanitized markup into pages that demand trusted types; undefined where there are none. */
export const documentSanitizerPolicy = (window: Window) => {
  const factory = (window as { trustedTypes?: PolicyFactory }).trustedTypes
  if (!factory || policies.has(window)) return policies.get(window)
  const unchanged = (text: string) => text
  try {
    const rules = { createHTML: unchanged, createScriptURL: unchanged }
    policies.set(window, factory.createPolicy('paxel-document-sanitizer', rules))
  } catch {
    // The page's policy doesn't list the name; the library then goes without.
  }
  return policies.get(window)
}

const forbidden: Config = {
  FORBID_TAGS: ['base', 'embed', 'form', 'iframe', 'object', 'script', 'style', 'template'],
  FORBID_ATTR: ['action', 'formaction', 'srcdoc'],
  RETURN_DOM_FRAGMENT: true,
}

const pageProfile: Config = {
  ...forbidden,
  USE_PROFILES: { html: true },
  ADD_ATTR: ['target'],
  ADD_DATA_URI_TAGS: ['a'],
}

const foreignProfile: Config = {
  ...forbidden,
  USE_PROFILES: { html: true, svg: true, svgFilters: true },
  ADD_ATTR: ['target'],
  FORBID_TAGS: [...forbidden.FORBID_TAGS!, 'foreignObject'],
  // The library's own rule, and pictures that the page made.
  ALLOWED_URI_REGEXP: /^(?:(?:https?|mailto|tel|blob):|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i,
}

/** What the library makes of the markup; undefined when it can't. */
export const sanitizeHtml = (markup: string, window: Window, settings: Config) => {
  const policy = documentSanitizerPolicy(window) as Config['TRUSTED_TYPES_POLICY']
  try {
    const result: unknown = sanitizerForWindow(window)?.sanitize(markup, {
      ...settings,
      ...(policy && { TRUSTED_TYPES_POLICY: policy }),
    })
    return result
  } catch {
    return undefined // The callers then show the markup as text.
  }
}

const asFragment = (result: unknown, page: Document, fallback: string) => {
  if ((result as Node | undefined)?.nodeType === 11) return result as DocumentFragment
  const fragment = page.createDocumentFragment()
  fragment.append(fallback)
  return fragment
}

/** Cleans the markup that our own writers made. Where nothing can clean it, it shows as text. */
export const sanitizeDocPageHtml = (markup: string, window: Window): DocumentFragment => {
  const fragment = asFragment(sanitizeHtml(markup, window, pageProfile), window.document, markup)
  for (const link of fragment.querySelectorAll('a[href^="data:" i]')) {
    const isFile = link.classList.contains('zelvo-attachment') && safeDownloadDataUrl(link.getAttribute('href'))
    if (!isFile) link.removeAttribute('href')
  }
  return fragment
}

const loading = new Set(['image', 'use', 'feimage'])
const neverKept = /^(?:on.*|background|poster|srcset|ping)$/
const ownReference = /url\(\s*(["']?)#[^"'()]*\1\s*\)/gi

/** The value that an attribute may keep, or undefined. */
const allowedValue = (element: Element, name: string, value: string, policy: DocumentLinkPolicy) => {
  if (neverKept.test(name)) return undefined
  if (name === 'style') return isSafeInlineCss(value) ? value : undefined
  if (name === 'src') return resolveResourceUrl(value, policy.externalResourcePolicy)
  if (name === 'href' || name === 'xlink:href') {
    return loading.has(element.localName.toLowerCase())
      ? resolveResourceUrl(value, policy.externalResourcePolicy)
      : resolveDocumentLink(value, policy.externalLinkPolicy)
  }
  // Drawings take styles as attributes too: a filter or mask may lie in another file.
  const isDrawing = element.namespaceURI === 'http://www.w3.org/2000/svg'
  return isDrawing && !isSafeInlineCss(value.replace(ownReference, '')) ? undefined : value
}

const applyPolicy = (element: Element, policy: DocumentLinkPolicy) => {
  for (const attribute of [...element.attributes]) {
    const value = allowedValue(element, attribute.name.toLowerCase(), attribute.value, policy)
    if (value === undefined) element.removeAttributeNode(attribute)
    else if (value !== attribute.value) attribute.value = value
  }
  if (element.localName !== 'a') return
  if (element.getAttribute('href')?.startsWith('#')) element.removeAttribute('target')
  else if (element.getAttribute('target')?.toLowerCase() === '_blank') {
    element.setAttribute('rel', 'noopener noreferrer')
  }
}

/** Cleans HTML and SVG that others wrote. Where nothing can clean it, the fallback shows as text. */
export const sanitizeForeignHtml = (
  page: Document,
  markup: string,
  fallback: string,
  policy: DocumentLinkPolicy = {},
): DocumentFragment => {
  const window = page.defaultView
  const result = window ? sanitizeHtml(markup, window, foreignProfile) : undefined
  const fragment = asFragment(result, page, fallback)
  for (const element of fragment.querySelectorAll('*')) applyPolicy(element, policy)
  return fragment
}

/** `sanitizeForeignHtml` as markup. */
export const sanitizeForeignHtmlToString = (page: Document, markup: string, policy: DocumentLinkPolicy = {}) => {
  const holder = page.createElement('div')
  holder.append(sanitizeForeignHtml(page, markup, markup, policy))
  return holder.innerHTML
}
