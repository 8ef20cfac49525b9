// The rules for whatever leaves the viewer as a document: it runs nothing and asks for nothing.

import type { Config, DOMPurify } from 'dompurify'
import { documentSanitizer, documentSanitizerPolicy } from '../sanitizer/sanitize'
import { isFragment, sanitizeExportCss, withoutBlanks } from './css-filter'

type PageWindow = Window & typeof globalThis

const settings: Config = {
  WHOLE_DOCUMENT: true,
  IN_PLACE: true,
  USE_PROFILES: { html: true, svg: true, svgFilters: true, mathMl: true },
  ADD_TAGS: ['use'],
  ADD_ATTR: ['target', 'rel', 'download'],
  FORBID_TAGS: ['script', 'iframe', 'object', 'embed', 'base', 'form', 'link'],
  FORBID_ATTR: ['srcdoc'],
  // The library's own rule, pictures that the page made, and posters that the document carries.
  ALLOWED_URI_REGEXP:
    /^(?:(?:https?|ftps?|mailto|tel|callto|sms|cid|xmpp|matrix|blob):|data:image\/|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i,
}

const media =
  /^(?:#|blob:|data:(?:image\/(?:avif|bmp|gif|jpeg|png|webp|x-icon)|audio\/[\w.+-]+|video\/[\w.+-]+|text\/vtt)(?:;[^,]*)?,)/i
const isMedia = (address: string) => media.test(address)

const svg = 'http://www.w3.org/2000/svg'
const playing = new Set(['img', 'audio', 'video', 'source', 'track', 'input'])

/** The rule for an attribute that loads something or refers to something; undefined for all others. */
const ruleFor = (element: Element, attribute: string) => {
  const tag = element.localName
  if (attribute === 'src') return playing.has(tag) ? isMedia : undefined
  if (attribute === 'poster') return tag === 'video' ? isMedia : undefined
  if (attribute === 'background') return isMedia
  if (attribute !== 'href' && attribute !== 'xlink:href') return undefined
  if (element.namespaceURI !== svg || tag === 'a') return undefined
  return tag === 'use' || tag === 'mpath' ? isFragment : isMedia
}

const cleanCss = (css: string) => {
  try {
    return sanitizeExportCss(css)
  } catch {
    return '' // Nobody writes styles that exhaust the pattern matcher.
  }
}

const cleanAttribute = (element: Element, { name, value }: Attr) => {
  if (name === 'ping' || name === 'srcset') return ''
  // What the page made for itself leads nowhere from outside.
  if (name === 'href' && element.localName === 'a') return /^blob:/i.test(withoutBlanks(value)) ? '' : value
  const rule = ruleFor(element, name)
  if (rule) {
    const address = withoutBlanks(value)
    return rule(address) ? address : ''
  }
  // Drawings take styles as attributes too, and a filter or mask may lie in another file.
  const isStyle = name === 'style' || (element.namespaceURI === svg && /[(\\]/.test(value))
  return isStyle ? cleanCss(value) : value
}

const cleanAttributes = (element: Element) => {
  for (const attribute of [...element.attributes]) {
    const value = cleanAttribute(element, attribute)
    if (value === attribute.value) continue
    if (value) attribute.value = value
    else element.removeAttributeNode(attribute)
  }
  if (element.localName === 'a' && element.getAttribute('target')?.trim().toLowerCase() === '_blank') {
    element.setAttribute('rel', 'noopener noreferrer')
  }
}

/** A sanitizer for one document, whose elements it cleans in their place; undefined where none can run. */
export const createExportSanitizer = ({ defaultView }: Document): DOMPurify | undefined => {
  const sanitizer = defaultView ? documentSanitizer(defaultView as PageWindow) : undefined
  if (!sanitizer?.isSupported) return undefined
  const policy = documentSanitizerPolicy(defaultView!) as Config['TRUSTED_TYPES_POLICY']
  sanitizer.setConfig({ ...settings, ...(policy && { TRUSTED_TYPES_POLICY: policy }) })
  sanitizer.addHook('afterSanitizeElements', node => {
    if (node.nodeName.toLowerCase() !== 'style') return
    const css = cleanCss(node.textContent ?? '')
    if (!css) (node as Element).remove()
    else if (css !== node.textContent) node.textContent = css
  })
  sanitizer.addHook('afterSanitizeAttributes', cleanAttributes)
  return sanitizer
}
