// All markup that the worker makes of a document passes here before it enters the page.

import { sanitizeHtml } from '../../viewer'
import { createStyleSanitizer, isEmbedded, isSafeCssValue } from './slide-css'

const settings: Parameters<typeof sanitizeHtml>[2] = {
  RETURN_DOM_FRAGMENT: true,
  USE_PROFILES: { html: true, svg: true, svgFilters: true },
  ADD_ATTR: ['target'],
  // A video's picture is checked like every other address below.
  ADD_URI_SAFE_ATTR: ['poster'],
  // The library's own rule, and pictures that the page made.
  ALLOWED_URI_REGEXP: /^(?:(?:https?|mailto|tel|blob):|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i,
  FORBID_TAGS: ['script', 'style', 'iframe', 'object', 'embed', 'form'],
  FORBID_ATTR: ['srcdoc'],
}

const addressAttributes = ['src', 'srcset', 'poster', 'href', 'xlink:href']
const htmlNamespace = 'http://www.w3.org/1999/xhtml'

/** Takes away every address that the page would load by itself, and every reference out of a drawing. */
const cleanElement = (element: Element, sanitizeStyle: (declarations: string) => string) => {
  const isHtml = element.namespaceURI === htmlNamespace
  for (const { name, value } of [...element.attributes]) {
    if (name === 'style') {
      const style = sanitizeStyle(value)
      if (!style) element.removeAttribute(name)
      else if (style !== value) element.setAttribute(name, style)
    } else if (addressAttributes.includes(name)) {
      if (!(isHtml && element.localName === 'a') && !isEmbedded(value)) element.removeAttribute(name)
    } else if (!isHtml && /url\s*\(/i.test(value) && !isSafeCssValue(value)) element.removeAttribute(name)
  }
  if (/^\s*_blank\s*$/i.test(element.getAttribute('target') ?? '')) element.setAttribute('rel', 'noopener noreferrer')
}

/** Makes slides of markup for one page. A web view that can't sanitize shows a notice in place of each slide. */
export const createSlideSanitizer = (page: Document, notice: string) => {
  const sanitizeStyle = createStyleSanitizer(page)
  return {
    sanitizeStyle,
    /** The slide's element. */
    sanitizeSlide(markup: string): HTMLElement {
      const fragment = page.defaultView && sanitizeHtml(markup, page.defaultView, settings)
      const slide = (fragment as DocumentFragment | undefined)?.firstElementChild as HTMLElement | null | undefined
      if (!slide) {
        const refused = page.createElement('section')
        refused.className = 'slide korvel-pptx-slide-error'
        refused.textContent = notice
        return refused
      }
      cleanElement(slide, sanitizeStyle)
      for (const element of slide.querySelectorAll('*')) cleanElement(element, sanitizeStyle)
      return slide
    },
  }
}
