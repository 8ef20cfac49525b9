/*
 * Builds the zoom controls in the order out, scale, reset, in. Each button appears only if it is
 * offered, and whether it is disabled is asked separately, so an offered button can still be
 * disabled. The scale is shown in either case: as a button that resets the zoom, or as a mere
 * display.
 */
import type { Translator } from '../locales'
import { isZoomActionDisabled, type OperationAvailability, type ZoomState } from '../viewer'
import { createPart, createReadonlyZoomMeter } from './elements'
import { createControl, iconButton } from './toolbar-control'

interface ZoomActions {
  zoomIn(): unknown
  zoomOut(): unknown
  resetZoom(): unknown
}

interface ZoomView {
  /** The buttons to show; without the one for reset, the meter only tells the scale. */
  offered: Record<'zoomIn' | 'zoomOut' | 'zoomReset', boolean>
  availability: OperationAvailability
  zoomState: ZoomState
  toolbarDisabled: boolean
}

export const createZoomGroup = (page: Document, t: Translator, view: ZoomView, actions: ZoomActions) => {
  // What is left is what `isZoomActionDisabled` needs besides the action.
  const { offered, ...state } = view
  const { label } = view.zoomState
  const group = createPart(page, 'paxel-web-toolbar-group', 'toolbar-group')
  group.setAttribute('role', 'group')
  group.setAttribute('aria-label', t('toolbar.zoomGroup'))

  if (offered.zoomOut) {
    const disabled = isZoomActionDisabled({ ...state, action: 'canZoomOut' })
    const look = { key: 'zoom-out', text: '-', title: t('toolbar.zoomOut'), className: iconButton, disabled }
    group.append(createControl(page, look, actions.zoomOut))
  }
  if (offered.zoomReset) {
    const reset = { title: t('toolbar.zoomReset'), disabled: isZoomActionDisabled({ ...state, action: 'canReset' }) }
    // Meter and 1:1 button do the same but need different keys, by which the focus finds its way
    // back. The meter's label makes a screen reader say the scale, such as 100%, not the title.
    const meter = { ...reset, key: 'zoom-meter', text: label, label, className: 'paxel-web-zoom-meter' }
    const actual = { ...reset, key: 'zoom-reset', text: '1:1', className: iconButton }
    group.append(createControl(page, meter, actions.resetZoom), createControl(page, actual, actions.resetZoom))
  } else {
    group.append(createReadonlyZoomMeter(page, label, 'paxel-web-zoom-meter'))
  }
  if (offered.zoomIn) {
    const disabled = isZoomActionDisabled({ ...state, action: 'canZoomIn' })
    const look = { key: 'zoom-in', text: '+', title: t('toolbar.zoomIn'), className: iconButton, disabled }
    group.append(createControl(page, look, actions.zoomIn))
  }
  return group
}
