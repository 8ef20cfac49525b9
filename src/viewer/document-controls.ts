import type { ViewerEvent, ViewState, ZoomState } from './contract'
import { createDocumentOutput, type OutputSettings } from './output/document-output'
import { createWatermarkLayer } from './output/watermark-layer'
import { isRestorableViewState } from './place/view-state'
import { createViewStateController } from './place/view-state-controller'
import { createDocumentFeatures } from './search/document-features'
import { createFitController } from './zoom/fit-controller'
import { createZoomController } from './zoom/zoom-controller'

interface ControlsSettings extends OutputSettings {
  /** The element that the viewer was made for. */
  content: HTMLElement
  isShown(): boolean
  emit(event: ViewerEvent): void
}

/**
 * Zoom, fit, place and search of the shown document, its watermark and its ways out of the viewer, whoever renders it.
 * They follow one another's changes.
 */
export const createDocumentControls = (settings: ControlsSettings) => {
  const { content, root, isShown, getOptions, emit, guard, getCapabilities } = settings

  const reportZoom = (payload: ZoomState = zoom.getState()) => {
    emit({ type: 'zoom-change', payload })
    emit({ type: 'operation-availability-change', payload: getCapabilities() })
  }
  const refreshProviders = () => {
    zoom.refreshProvider()
    viewState.refreshProvider()
  }

  const zoom = createZoomController({
    root,
    gestures: () => getOptions().zoomGestures,
    beforeZoom: guard,
    onChange: reportZoom,
  })
  const fit = createFitController({
    root,
    isShown,
    getFit: () => getOptions().fit,
    onFit(payload) {
      refreshProviders()
      reportZoom()
      emit({ type: 'fit-change', payload })
    },
  })
  const viewState = createViewStateController({
    root,
    onChange(payload) {
      const byReader = payload.source === 'user' || payload.source === 'api'
      if (byReader && payload.action !== 'fit') fit.markUserInteraction()
      emit({ type: 'view-state-change', payload })
    },
  })
  const features = createDocumentFeatures({
    root,
    searchOptions: () => getOptions().search,
    getAiOptions: () => getOptions().ai,
    onSearchChange: payload => emit({ type: 'search-change', payload }),
    onLocationChange: payload => emit({ type: 'location-change', payload }),
  })
  const output = createDocumentOutput(settings)
  const watermark = createWatermarkLayer(content, getOptions)
  zoom.observe()
  viewState.observe()
  fit.observe()

  return {
    zoom,
    fit,
    viewState,
    features,
    output,
    watermark,
    reportZoom,
    refreshProviders,
    /** Takes hold of a document that has just been drawn, and fits it unless it returns to a kept place. */
    async attach(keptPlace: ViewState | null | undefined) {
      refreshProviders()
      features.expectDocument()
      // From here on a kept place is safe from fits, however long the watermark takes to load.
      await Promise.all([watermark.show(), fit.applyInitialFit({ skip: isRestorableViewState(keptPlace) })])
    },
    /** Lets go of a document that is gone. */
    detach() {
      features.clearDocumentState()
      output.detach()
      watermark.remove()
      zoom.clearProvider()
      viewState.clearProvider()
      fit.resetAutoFit()
    },
    destroy() {
      features.destroyDocumentFeatures()
      zoom.destroy()
      viewState.destroy()
      fit.destroy()
    },
  }
}

export type DocumentControls = ReturnType<typeof createDocumentControls>
