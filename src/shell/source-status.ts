import { translate } from '../locales'
import { buildErrorState, type ViewerOptions } from '../viewer'
import { createPart } from './elements'
import type { ReadingPhase } from './source-reading'

interface SourceStatus {
  phase?: ReadingPhase
  error?: unknown
  type: string
  options?: ViewerOptions
  /** The core shows the error in the document's place already. */
  renderErrorShown?: boolean
}

const write = (element: HTMLElement, text: string) => {
  // A live region announces every change, so the same text isn't written twice.
  if (element.textContent !== text) element.textContent = text
}

/** Covers the shell while a document is read, and says why it could not be. */
export const createSourceStatus = (shell: HTMLElement, content: HTMLElement) => {
  let overlay: { box: HTMLElement; title: HTMLElement; text: HTMLElement } | undefined

  const createOverlay = () => {
    const page = shell.ownerDocument
    const box = createPart(page, 'paxel-web-source-status', 'source-status')
    const title = box.appendChild(page.createElement('strong'))
    const text = box.appendChild(page.createElement('p'))
    content.after(box)
    return { box, title, text }
  }

  return ({ phase, error, type, options, renderErrorShown = false }: SourceStatus) => {
    content.setAttribute('aria-busy', String(Boolean(phase)))
    content.toggleAttribute('inert', Boolean(phase))
    if (!phase && (!error || renderErrorShown)) {
      overlay?.box.remove()
      overlay = undefined
      return
    }
    const { box, title, text } = (overlay ??= createOverlay())
    box.dataset.paxelSourceState = phase ? 'loading' : 'error'
    box.setAttribute('role', phase ? 'status' : 'alert')
    box.setAttribute('aria-live', phase ? 'polite' : 'assertive')
    box.setAttribute('aria-atomic', 'true')
    const state = phase ? undefined : buildErrorState(type, error, undefined, options)
    title.hidden = !state
    write(title, state?.title ?? '')
    write(text, state?.message ?? translate(options, `preview.${phase!}`))
  }
}
