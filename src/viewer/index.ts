// The core's only door. A new renderer starts at ./contract, which says what it has to do.

export {
  resolveAssetBase,
  resolveAssetBaseOverride,
  resolveAssetUrl,
  resolveDocxWorkerUrl,
  resolveDocxWorkerZipUrl,
  resolvePdfAssetUrls,
  resolvePptxWorkerUrl,
  resolveSpreadsheetWorkerUrl,
  resolveViewerAssetUrl,
} from './assets'
export { createDefaultRendererBundle, defaultRendererRegistry } from './builtin'
export { snapshotCanvases } from './canvas-snapshot'
export { findDefinitionById, rendererDefinitions } from './catalogue'
export type * from './contract'
export { createViewer, type PrintRequest, type Viewer } from './controller'
export { startWorkerEarly, takeWorker } from './early-worker'
export { decodeText, detectTextEncoding } from './encoding'
export { attachErrorMessage, errorToMessage, isAbortError } from './error-text'
export { createEmitter, createNotifier } from './events'
export {
  availabilityFromDefinition,
  hasToolbarItems,
  isZoomActionDisabled,
  mergeToolbarAvailability,
  mergeZoomAvailability,
  noAvailability,
  normalizeToolbarOptions,
  type ToolbarSettings,
  toolbarPosition,
  zoomButtonAvailability,
} from './operations'
export { waitForFrame, waitForPaint } from './paint'
export { buildErrorState, buildUnsupportedState } from './preview-state'
export { applyPrintPageSize, cssPx, measurePrintPage, type PageSize, printPageCss } from './print-page'
export { queryAllDeep } from './providers'
export type { RendererRegistry } from './registry'
export {
  type AddressPolicy,
  bookmarkSwitchHref,
  type DocumentLinkPolicy,
  documentSanitizer,
  isSafeInlineCss,
  resolveDocumentLink,
  resolveLinkHref,
  resolveResourceUrl,
  sanitizeDocPageHtml,
  sanitizeForeignHtml,
  sanitizeForeignHtmlToString,
  sanitizeHtml,
} from './sanitizer'
export { findScrollContainer } from './scroll-container'
export { emptySearchState, findSearchProvider, registerSearchProvider, unregisterSearchProvider } from './search'
export {
  baseFileName,
  defaultFileName,
  describeRemoteSource,
  displayFileName,
  extensionOf,
  extensionOfBaseName,
  normalizeExtension,
  normalizeUrlPath,
  pdfRangeChunkSize,
  readAsArrayBuffer,
  toFile,
} from './source'
export {
  applySurfaceBackground,
  findShadowRoot,
  type InjectedStyle,
  injectStyleText,
  isShadowRoot,
  normalizeStyleIsolation,
} from './surface'
export {
  effectiveTheme,
  listenToQuery,
  normalizeDensity,
  normalizeTheme,
  oppositeTheme,
  queryDarkScheme,
  watchEffectiveTheme,
} from './theme'
export {
  cloneViewState,
  findViewStateProvider,
  registerViewStateProvider,
  scrollSnapshot,
  unregisterViewStateProvider,
  viewStateChangeEvent,
} from './view-state'
export { createWorkerBridge, type WorkerBridge, type WorkerLike } from './worker-bridge'
export {
  computeFitScale,
  findZoomProvider,
  normalizeZoomState,
  registerZoomProvider,
  unregisterZoomProvider,
} from './zoom'
