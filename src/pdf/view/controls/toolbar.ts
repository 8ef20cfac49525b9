/*
 * Builds the toolbar of the PDF view from plain DOM elements and hands clicks to the given
 * actions. It keeps no state of its own: a click changes nothing here until the caller passes a
 * state to `refresh`, which rewrites the meters and the pressed and disabled marks. Before the
 * first `refresh` the meters are empty and no button is disabled, so call it once after creation.
 */
import type { MessageKey, Translator } from '../../../locales'
import { createElement } from '../elements'
import { maxScale, minScale } from '../place/geometry'
import type { PdfState } from '../place/state'

/** What the buttons do. */
export interface ToolbarActions {
  toggleNavigation(): void
  /**
   * A relative step; the toolbar passes -1 or 1.
   */
  stepPage(by: number): void
  zoomIn(): void
  zoomOut(): void
  fitWidth(): void
  /**
   * Degrees to add to the present turn; the toolbar passes -90 or 90.
   */
  rotate(by: number): void
}

interface ToolbarSettings {
  document: Document
  translate: Translator
  hasNavigation: boolean
  hasZoom: boolean
  actions: ToolbarActions
}

/** A button that shows a sign and is named by a text. */
const createIconButton = (
  { document, translate }: ToolbarSettings,
  key: MessageKey,
  glyph: string | Node,
  onClick: () => void,
) => {
  // The sign is hidden from assistive technology, so this text alone names the button. It is read
  // once, so another language needs a new toolbar.
  const name = translate(key)
  const sign = createElement(document, 'span', '', { 'aria-hidden': 'true' }, glyph)
  const button = createElement(
    document,
    'button',
    'pdf-icon-button',
    { type: 'button', title: name, 'aria-label': name },
    sign,
  )
  button.addEventListener('click', onClick)
  return button
}

/** The view's own toolbar. `refresh` shows a state in it. */
export const createPdfToolbar = (settings: ToolbarSettings) => {
  const { document, translate, hasNavigation, hasZoom, actions } = settings
  const create = (name: 'div' | 'span' | 'strong', className = '', ...children: (Node | string)[]) =>
    createElement(document, name, className, {}, ...children)
  // With an empty modifier the inner `&&` yields an empty string and just the base class remains.
  const group = (modifier: string, ...children: Node[]) =>
    create('div', `pdf-toolbar-group${modifier && ` pdf-toolbar-group--${modifier}`}`, ...children)

  const panelIcon = create('span', 'pdf-panel-icon')
  // The method is handed over unbound and gets the click event, so actions must not rely on
  // `this`.
  const toggle = createIconButton(settings, 'pdf.toolbar.toggleNavigation', panelIcon, actions.toggleNavigation)
  const previous = createIconButton(settings, 'pdf.toolbar.previousPage', '‹', () => actions.stepPage(-1))
  const next = createIconButton(settings, 'pdf.toolbar.nextPage', '›', () => actions.stepPage(1))
  const pageNumber = create('strong')
  const pageCount = create('span')
  const zoomOut = createIconButton(settings, 'pdf.toolbar.zoomOut', '−', actions.zoomOut)
  const zoomIn = createIconButton(settings, 'pdf.toolbar.zoomIn', '+', actions.zoomIn)
  const fitName = translate('pdf.toolbar.fitWidth')
  const scale = createElement(document, 'button', 'pdf-scale-button', {
    type: 'button',
    title: fitName,
    'aria-label': fitName,
  })
  scale.addEventListener('click', actions.fitWidth)
  const rotateLeft = createIconButton(settings, 'pdf.toolbar.rotateLeft', '↺', () => actions.rotate(-90))
  const rotateRight = createIconButton(settings, 'pdf.toolbar.rotateRight', '↻', () => actions.rotate(90))
  const rotation = create('span', 'pdf-rotation-meter')

  // Controls that are not wanted are left out here but still exist, so `refresh` can write to them
  // without asking.
  const element = create(
    'div',
    'pdf-toolbar',
    ...(hasNavigation ? [toggle] : []),
    group('', previous, create('span', 'pdf-page-meter', pageNumber, pageCount), next),
    ...(hasZoom ? [group('zoom', zoomOut, scale, zoomIn)] : []),
    group('rotate', rotateLeft, rotation, rotateRight),
  )
  return {
    element,
    refresh(state: PdfState) {
      toggle.setAttribute('aria-pressed', String(state.navigationVisible))
      toggle.classList.toggle('pdf-icon-button--active', state.navigationVisible)
      pageNumber.textContent = String(state.page)
      // A count of 0 shows as "/ -".
      pageCount.textContent = `/ ${state.pageCount || '-'}`
      scale.textContent = `${Math.round(state.scale * 100)}%`
      rotation.textContent = `${state.rotation}°`
      previous.disabled = state.page <= 1
      // With no pages yet, page 1 is already past a count of 0, so both step buttons are disabled.
      next.disabled = state.page >= state.pageCount
      zoomOut.disabled = state.scale <= minScale
      zoomIn.disabled = state.scale >= maxScale
    },
  }
}
