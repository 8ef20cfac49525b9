import { isPdfPageRendered } from './pdf-page-ready'

const layers = '.annotationLayer, .xfaLayer'
const controls = 'input, textarea, select, button'
/** Inputs that `readonly` doesn't stop. */
const pressed = new Set(
  ['checkbox', 'radio', 'range', 'color', 'file', 'button', 'image', 'submit', 'reset', 'hidden'], // prettier
)

const lockControls = (layer: Element) => {
  for (const control of layer.querySelectorAll<HTMLInputElement>(controls)) {
    const isText = control.matches('textarea') || (control.matches('input') && !pressed.has(control.type))
    if (isText) control.readOnly ||= true
    else control.disabled ||= true
  }
  for (const element of layer.querySelectorAll('[contenteditable]:not([contenteditable="false"])')) {
    element.setAttribute('contenteditable', 'false')
  }
}

/**
 * Lets screen readers reach the text of a page: where no structure tree speaks for it, its spans must not be mere
 * presentation.
 */
const createTextTidying = () => {
  const freed = new WeakSet<Element>()
  return (page: Element) => {
    const hasStructure = page.querySelector('.structTree') !== null
    for (const layer of page.querySelectorAll('.textLayer')) {
      layer.removeAttribute('tabindex')
      for (const span of layer.querySelectorAll('span')) {
        if (hasStructure) {
          if (freed.has(span) && !span.hasAttribute('role')) span.setAttribute('role', 'presentation')
        } else if (span.getAttribute('role') === 'presentation') {
          span.removeAttribute('role')
          freed.add(span)
        }
      }
    }
  }
}

interface PdfObserverSettings {
  root: Element
  /** Called once, when the page can be read. */
  onReady(): void
  /** Called once, when the document can't be shown. */
  onError?(error: Error): void
  pageNumber?(): number
}

/** Keeps the forms of a PDF view read-only and its text accessible, and watches for the page to read. Answers the stop. */
export const observePdfContentReady = ({ root, onReady, onError, pageNumber = () => 1 }: PdfObserverSettings) => {
  const tidyText = createTextTidying()
  let decided = false

  const decide = () => {
    const failure = root.querySelector('.pdf-state--error')
    if (decided || !(failure || isPdfPageRendered(root, pageNumber()))) return
    decided = true
    if (failure) onError?.(new Error(failure.textContent ?? ''))
    else onReady()
  }
  const tidyPages = (pages: Iterable<Element>) => {
    for (const page of pages) {
      for (const layer of page.querySelectorAll(layers)) lockControls(layer)
      tidyText(page)
    }
    decide()
  }
  /** A long document changes often and a page at a time, so only what changed is looked at. */
  const observer = new MutationObserver(records => {
    const changed = new Set<Element>()
    for (const { target } of records) {
      const page = (target as Element).closest?.('.pdfViewer .page')
      if (page) changed.add(page)
    }
    tidyPages(changed)
  })
  observer.observe(root, {
    childList: true,
    subtree: true,
    attributes: true,
    attributeFilter: ['class', 'hidden', 'tabindex', 'role', 'type', 'readonly', 'disabled', 'contenteditable'],
  })
  tidyPages(root.querySelectorAll('.pdfViewer .page'))
  return () => observer.disconnect()
}
