// The core's only door. A new renderer starts at ./contract, which says what it has to do.

export { abortReason, unlessAborted } from './aborts'
export type * from './contract'
export { createViewer, type Viewer } from './controller'
export { createEmitter, createNotifier } from './events'
export {
  availabilityFromDefinition,
  hasToolbarItems,
  isZoomActionDisabled,
  mergeToolbarAvailability,
  mergeZoomAvailability,
  normalizeToolbarOptions,
  type ToolbarSettings,
  toolbarPosition,
  zoomButtonAvailability,
} from './operations'
export type { PrintRequest } from './output/document-output'
export { cssPx, printPageCss } from './output/print-page'
export { dragToScroll, overrideStyle } from './place/drag-to-scroll'
export { findScrollContainer, findScrollerAround } from './place/scroll-container'
export {
  cloneViewState,
  findViewStateProvider,
  registerViewStateProvider,
  scaleToRestore,
  scrollSnapshot,
  unregisterViewStateProvider,
  viewStateChangeEvent,
} from './place/view-state'
export { queryAllDeep } from './providers'
export { defaultAssetPaths } from './renderers/asset-paths'
export {
  resolveAssetBase,
  resolveAssetBaseOverride,
  resolveAssetUrl,
  resolveDocxWorkerUrl,
  resolveDocxWorkerZipUrl,
  resolvePdfAssetUrls,
  resolvePptWorkerUrl,
  resolvePptxWorkerUrl,
  resolveSpreadsheetWorkerUrl,
  resolveViewerAssetUrl,
} from './renderers/assets'
export { createDefaultRendererBundle, defaultRendererRegistry } from './renderers/builtin'
export { findDefinitionById, rendererDefinitions } from './renderers/catalogue'
export { startWorkerEarly, takeWorker } from './renderers/early-worker'
export type { RendererRegistry } from './renderers/registry'
export { createWorkerBridge, type WorkerBridge, type WorkerLike } from './renderers/worker-bridge'
export {
  type AddressPolicy,
  bookmarkSwitchHref,
  type DocumentLinkPolicy,
  documentSanitizer,
  isSafeDownload,
  isSafeInlineCss,
  resolveDocumentLink,
  resolveLinkHref,
  resolveResourceUrl,
  sanitizeDocPageHtml,
  sanitizeForeignHtml,
  sanitizeForeignHtmlToString,
  sanitizeHtml,
} from './sanitizer'
export { emptySearchState, findSearchProvider, registerSearchProvider, unregisterSearchProvider } from './search/search'
export { decodeText, detectTextEncoding } from './source/encoding'
export {
  baseFileName,
  defaultFileName,
  describeRemoteSource,
  displayFileName,
  escapeFileName,
  extensionOf,
  extensionOfBaseName,
  normalizeExtension,
  normalizeUrlPath,
  pdfRangeChunkSize,
  readAsArrayBuffer,
  toFile,
} from './source/source'
export { attachErrorMessage, errorToMessage, isAbortError } from './surface/error-text'
export { createTurns, mapInTurns, waitForFrame, waitForPaint } from './surface/paint'
export { buildErrorState, buildUnsupportedState } from './surface/preview-state'
export {
  applySurfaceBackground,
  findShadowRoot,
  injectStyleText,
  isShadowRoot,
  normalizeStyleIsolation,
} from './surface/surface'
export {
  effectiveTheme,
  listenToQuery,
  normalizeDensity,
  normalizeTheme,
  oppositeTheme,
  queryDarkScheme,
  watchEffectiveTheme,
} from './surface/theme'
export { createTimeLimit, withinTimeLimit } from './time-limit'
export { normalizeFitSettings } from './zoom/fit-controller'
export {
  computeFitScale,
  findZoomProvider,
  normalizeZoomState,
  registerZoomProvider,
  unregisterZoomProvider,
} from './zoom/zoom'
