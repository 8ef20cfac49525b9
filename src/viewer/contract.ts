// The contract between the viewer and a renderer.
//
// A family of documents is a folder with a `package.ts`. It exports a RendererPackage: which formats it takes, and for
// each a handler that loads the rest on demand, draws the document into an element and answers it with `unmount`.
// What the document can do beyond being shown (search, zoom, kept place, export, thumbnail) it offers by registering a
// provider or an adapter. The viewer never asks which family it shows.

import type { LocaleOptions } from '../locales'

// --- What a package says about itself ---

/** A capability that the viewer offers by itself (true), through what the renderer registers, or not at all. */
export type Capability = boolean | 'adapter' | 'provider'

export interface RendererCapabilities {
  download?: boolean
  print?: Capability
  exportHtml?: Capability
  zoom?: Capability
  search?: Capability
}

/** One family of formats. The catalogue `rendererDefinitions` holds those that the viewer knows by name. */
export interface RendererDefinition {
  id: string
  /** English name of the family, shown when no renderer can open it. */
  label: string
  category: string
  /** Lower case, without dot; the first is the primary one. */
  extensions: readonly string[]
  async?: boolean
  supportLevel?: 'high-fidelity' | 'structured' | 'basic' | 'experimental'
  status?: 'stable' | 'experimental'
  packageName?: string
  presets?: readonly string[]
  containerVersions?: readonly string[]
  knownLimits?: readonly string[]
  capabilities?: RendererCapabilities
  /** This definition takes over `enhancesExtensions` from the one with this id. Both members or neither. */
  enhancesRendererId?: string
  enhancesExtensions?: readonly string[]
  /** 'stream-preferred': the renderer reads URLs and files itself; its handler may then get no bytes. */
  sourceAccess?: 'stream-preferred'
  /** Whole file names, or suffixes that begin with "*."; they win over extensions. */
  filenamePatterns?: readonly string[]
  /** May name the real type of a source, whatever its name says. */
  resolveSourceType?(source: SourceTypeQuery): Promise<string | null | undefined> | string | null | undefined
  /** Made from the package's handler when the package is installed. */
  load?(request: LoadRequest): Promise<RenderSession>
}

export interface SourceTypeQuery {
  filename: string
  extension: string
  url?: string
  file?: File
  buffer?: ArrayBuffer
  mimeType?: string
  signal?: AbortSignal
}

export interface RendererHandlerEntry {
  rendererId: string
  handler: FileRenderHandler
}

/** What a family's `package.ts` exports. It is loaded with the page, so it carries no view code. */
export interface RendererPackage {
  id: string
  label: string
  /** Rows of the catalogue, unchanged, or definitions of the package's own. */
  definitions: readonly RendererDefinition[]
  handlers: readonly RendererHandlerEntry[]
  /** Starts loading what the handler of a type will need, so that it arrives together with the document. */
  preload?(type: string, options?: ViewerOptions): void
  install?(tools: {
    registry: RendererRegistryView
    registerHandler(entry: RendererHandlerEntry): void
  }): Promise<void> | void
}

/** A package, a record of packages, or lists of these, nested to any depth. */
export type RendererInput =
  RendererPackage | { renderers?: RendererInput } | readonly RendererInput[] | null | undefined

export interface RendererRegistryView {
  register(definition: RendererDefinition): void
  unregister(id: string): boolean
  getById(id: string): RendererDefinition | undefined
  getByExtension(extension: string): RendererDefinition | undefined
  hasExtension(extension: string): boolean
  list(): RendererDefinition[]
  listExtensions(): string[]
}

// --- Showing a document ---

/**
 * Draws a document into `target`, replacing its children, and resolves once there is something to read.
 *
 * `bytes` are borrowed: download, reload and export use them again, so copy before transferring them to a worker. They
 * are empty when the definition prefers streams and `context.streamUrl` or `context.sourceFile` holds the document.
 * Styles go into `target` or through `injectStyleText`, never into the document's head: the page may be a shadow root.
 * To fail, release everything and reject; `attachErrorMessage` gives the error a text for readers. `unmount` is not
 * called then. An error named "AbortError" ends the load silently.
 */
export type FileRenderHandler = (
  bytes: ArrayBuffer,
  target: HTMLElement,
  type: string,
  context: RenderContext,
) => Promise<RenderedView>

export interface RenderedView {
  /** The root of what was drawn: `target` or an element in it. Providers are registered here or below. */
  $el: Element
  /**
   * For a view that stands before its document is read: resolves once it can be read, or when the view ends before.
   * Rejects when it can't be; the view then says why in its own place, in an element of class "paxel-render-error".
   */
  opened?: Promise<void>
  /** Releases everything: workers, object URLs, observers, listeners, providers and adapters. */
  unmount?(): Promise<void> | void
  /** Asked for where there is no `unmount`. */
  $destroy?(): Promise<void> | void
  destroy?(): Promise<void> | void
}

export interface RenderContext {
  filename: string
  url?: string
  /** The same as `url`, for renderers that read the document themselves. */
  streamUrl?: string
  sourceFile?: File
  /** Aborts when the next load, unload or destroy begins, also long after the document was shown. */
  signal?: AbortSignal
  options: ViewerOptions
  surface: RenderSurface
  /** Why the document is drawn; "preview" for readers. */
  renderPurpose: string
  /** Sets what export and print use, or clears it. Ignored once another document is loading. */
  registerExportAdapter(adapter: ExportAdapter | null): void
  registerThumbnailAdapter(adapter: ThumbnailAdapter | null): void
  /** Shows a document that this one embeds; answers nothing when it was aborted. */
  renderNestedBuffer(
    buffer: ArrayBuffer,
    extension: string,
    target: HTMLElement,
    nested?: NestedRenderOptions,
  ): Promise<{ $el: HTMLElement; destroy(): Promise<void> } | undefined>
  /** Saves a picture or copy that the renderer makes itself, if the reader may; false when nothing was saved. */
  requestSnapshotDownload(
    make: (watermark: ViewerOptions['watermark']) => Promise<{ blob: Blob; filename: string }>,
  ): Promise<boolean>
  /** Called, where present, when the first part of a document that still grows can be read. */
  onProgressiveRender?(): void
}

export interface NestedRenderOptions {
  options?: ViewerOptions
  signal?: AbortSignal
  renderPurpose?: string
  filename?: string
}

/** Where one load draws. `container` is the handler's `target`. */
export interface RenderSurface {
  host: HTMLElement
  container: HTMLElement
  shadowRoot?: ShadowRoot
  styleIsolation: StyleIsolation
}

export type StyleIsolation = 'shadow' | 'scoped' | 'none'

/** What the viewer hands to a definition's `load`. */
export interface LoadRequest {
  source: SourceDescriptor
  surface: RenderSurface
  options: ViewerOptions
  signal?: AbortSignal
  registerExportAdapter(adapter: ExportAdapter | null): void
  registerThumbnailAdapter(adapter: ThumbnailAdapter | null): void
  renderContext: Pick<RenderContext, 'renderPurpose' | 'renderNestedBuffer' | 'requestSnapshotDownload'>
}

/** A document while it is shown. */
export interface RenderSession {
  rendered: RenderedView
  destroy(): Promise<void>
  /** Overrides, field by field, what the definition's capabilities say. */
  getAvailability?(): Partial<OperationAvailability>
}

// --- Sources ---

/** A document to open. It is there when any of `url`, `file` and `buffer` is. */
export interface DocumentSource {
  url?: string
  file?: File | Blob
  buffer?: ArrayBuffer
  /**
   * Read as an address: of "a/b%20c.pdf?d#e" counts "b c.pdf". By default the name of the file or URL; a buffer or blob has
   * none and needs this or `type`.
   */
  filename?: string
  /** Counts where there is no `filename`. */
  name?: string
  /** Extension, with or without dot; wins over that of the file name. */
  type?: string
  size?: number
}

/** A source as the viewer loads it. */
export interface SourceDescriptor {
  kind: 'file' | 'buffer' | 'url' | 'empty'
  /** Never a path. */
  filename: string
  extension: string
  url?: string
  file?: File
  buffer?: ArrayBuffer
  size?: number
}

// --- Export, print, thumbnail ---

export interface ExportContext {
  mode: 'export' | 'print'
  title: string
  /**
   * An address for a picture that the copy shows. It holds as long as the copy needs it, and takes far less memory than
   * the picture as text; files get the picture itself in the end.
   */
  createUrl(picture: Blob): string
}

/**
 * How a document leaves the viewer. Without `toHtml` the drawn elements are copied. Addresses that begin with `blob:` may
 * stay in the markup: paper shows them, and files get what they lead to.
 */
export interface ExportAdapter {
  toHtml?(context: ExportContext): Promise<string> | string
  /** False: the copy carries its own styles. Read only with `toHtml`; default true. */
  includeDocumentStyles?: boolean
  /** Brings the view into a state that can be copied. */
  beforeSnapshot?(): Promise<void> | void
  printStyle?: string | ((context: ExportContext) => Promise<string> | string)
  /**
   * Every page in print order, unmounted ones too. `toHtml` numbers the same pages from 0 in
   * `data-viewer-print-page-index`: a wrong number uncovers what the reader covered.
   */
  getPrintMaskPages?(): Promise<Element[]> | Element[]
}

/** Stored for embedding pages, which take pictures of documents with it. */
export interface ThumbnailAdapter {
  captureSource?: 'embedded' | 'rendered'
  beforeCapture?(request: { signal?: AbortSignal }): Promise<void> | void
  capture?(request: { signal?: AbortSignal; width?: number; height?: number }): Promise<Blob | null | undefined>
  getTarget?(): Element | null | undefined
}

// --- Search ---

export interface SearchOptions {
  enabled?: boolean
  caseSensitive?: boolean
  wholeWord?: boolean
  /** Default: 1000. */
  maxMatches?: number
  /** Milliseconds from a change of the document to its next search; by default 180. */
  debounce?: number
  /** The classes of matches, and of the current one. */
  className?: string
  activeClassName?: string
}

export interface SearchMatch {
  id: string
  index: number
  text: string
  anchor?: DocumentAnchor | null
  line?: number
  page?: number
}

export interface SearchState {
  query: string
  total: number
  /** -1: none. */
  currentIndex: number
  current: SearchMatch | null
  /** May be empty although `total` counts matches. */
  matches: SearchMatch[]
}

/**
 * Searches a document that manages its own text; any other is searched in its markup. Register it on `$el` or below
 * and mark that element `data-viewer-search-provider`.
 */
export interface SearchProvider {
  search(query: string, options: SearchOptions): Promise<SearchState> | SearchState
  next?(): Promise<SearchState> | SearchState
  previous?(): Promise<SearchState> | SearchState
  clear?(): Promise<SearchState> | SearchState
  getState?(): SearchState
}

/** An addressable place in a document. */
export interface DocumentAnchor {
  id: string
  index: number
  line: number
  type: 'page' | 'line' | 'block'
  label: string
  text: string
  page?: number
  top: number
  left: number
  width: number
  height: number
}

export interface TextChunk {
  id: string
  text: string
  anchor: DocumentAnchor
  startLine: number
  endLine: number
}

export interface TextChunkOptions {
  enabled?: boolean
  collectText?: boolean
  /** In characters; by default 1200, and 160 of them shared with the next piece. */
  chunkSize?: number
  chunkOverlap?: number
  /** How much of each paragraph counts; by default all. */
  maxTextLength?: number
}

// --- Zoom and fit ---

export interface ZoomState {
  /** 1 = 100 %. */
  scale: number
  label: string
  canZoomIn: boolean
  canZoomOut: boolean
  canReset: boolean
  minScale?: number
  maxScale?: number
  /** The document is fitted to the width of its view, also when that changes. */
  followsWidth?: boolean
}

/** Zooms a document in its own steps and limits. Build `subscribe` on `createNotifier`. */
export interface ZoomProvider {
  getState(): Partial<ZoomState>
  /** The listener is called after every change of the state; the answer removes it. */
  subscribe(listener: () => void): () => void
  setZoom(scale: number): Promise<Partial<ZoomState> | void> | Partial<ZoomState> | void
  zoomIn(): Promise<Partial<ZoomState> | void> | Partial<ZoomState> | void
  zoomOut(): Promise<Partial<ZoomState> | void> | Partial<ZoomState> | void
  resetZoom(): Promise<Partial<ZoomState> | void> | Partial<ZoomState> | void
  fit?(request: FitRequest): Promise<Partial<FitResult>> | Partial<FitResult>
}

export type FitMode = 'auto' | 'contain' | 'cover' | 'width' | 'height' | 'actual' | 'scale-down'
export type FitResizePolicy = 'until-interaction' | 'always' | 'initial'
export type ChangeSource = 'api' | 'initial' | 'user' | 'viewer'

export interface FitSettings {
  mode: FitMode
  resize: FitResizePolicy
  padding: number
  minScale?: number
  maxScale?: number
}

export interface FitRequest extends FitSettings {
  source: ChangeSource
  reason: 'api' | 'initial' | 'resize' | 'retry'
  viewportWidth: number
  viewportHeight: number
  container: Element
}

/**
 * The reasons "pending", "retry", "image-not-ready" and "unmeasurable" say that the view can't be measured yet; the
 * viewer then tries again.
 */
export interface FitResult {
  applied: boolean
  mode: FitMode
  resize: FitResizePolicy
  source: ChangeSource
  provider: 'view-state' | 'zoom' | 'none'
  scale?: number
  reason?: string
  state?: ViewState
}

// --- Kept place ---

/** What stands in the middle of the view: its way down from the document's root. */
export interface ReadingPlace {
  /** The scroll position that it belongs to; with another one the place counts no more. */
  top: number
  /** At each step the child's number, and which share of its height lies above the middle. */
  path: [child: number, above: number][]
  /** Which share of the document's width lies to the left of the middle. */
  across?: number
}

export interface ScrollState {
  top?: number
  left?: number
  width?: number
  height?: number
  clientWidth?: number
  clientHeight?: number
  topRatio?: number
  leftRatio?: number
  /** Set by the viewer, and more exact than the position. */
  place?: ReadingPlace
}

/** What brings a reader back to the same place. Further fields of a renderer's own pass through untouched. */
export interface ViewState {
  renderer?: string
  page?: number
  scale?: number
  zoom?: Partial<ZoomState>
  rotation?: number
  scroll?: ScrollState
  navigation?: Record<string, unknown>
  extra?: Record<string, unknown>
  spreadsheet?: Record<string, unknown>
  [field: string]: unknown
}

export interface ViewStateChange {
  state: ViewState
  /** "restore", "fit", "scroll", "zoom-change" or an action of the renderer's own. */
  action: string
  source: ChangeSource
  timestamp: number
}

export interface ApplyViewStateOptions {
  action?: string
  source?: ChangeSource
  /** False: no change is reported. */
  notify?: boolean
}

/**
 * Reads and restores the place in a document that knows better than scroll positions; without one the viewer keeps
 * scroll and zoom. Build `subscribe` on `createEmitter`.
 */
export interface ViewStateProvider {
  getState(): ViewState
  applyState?(state: ViewState, options?: ApplyViewStateOptions): Promise<ViewState | void> | ViewState | void
  fit?(request: FitRequest): Promise<Partial<FitResult>> | Partial<FitResult>
  subscribe(listener: (change: ViewStateChange) => void): () => void
}

// --- Operations ---

export interface OperationAvailability {
  download: boolean
  print: boolean
  exportHtml: boolean
  zoom: boolean
  zoomIn: boolean
  zoomOut: boolean
  zoomReset: boolean
}

export type OperationName = 'download' | 'print' | 'export-html' | 'zoom-in' | 'zoom-out' | 'zoom-reset'
export type LifecyclePhase = 'load-start' | 'load-complete' | 'unload-start' | 'unload-complete'

export interface LifecyclePayload {
  phase: LifecyclePhase
  /** Extension of the file name. */
  type: string
  filename: string
  source: SourceDescriptor['kind']
  url?: string
  file?: File
  size?: number
  /** Counts the loads, unloads and destroys of a viewer; late events carry a lower one. */
  version: number
  timestamp: number
  duration?: number
  reason?: string
}

export interface OperationContext extends Omit<LifecyclePayload, 'phase' | 'duration'> {
  operation: OperationName
  label: string
}

/** Answers false to refuse the operation. */
export type OperationHook = (context: OperationContext) => unknown

export type ViewerEvent =
  | { type: LifecyclePhase; payload: LifecyclePayload }
  | { type: 'zoom-change'; payload: ZoomState }
  | { type: 'operation-availability-change'; payload: OperationAvailability }
  | { type: 'fit-change'; payload: FitResult }
  | { type: 'view-state-change'; payload: ViewStateChange }
  | { type: 'search-change'; payload: SearchState }
  | { type: 'location-change'; payload: DocumentAnchor | null | undefined }
  | { type: 'operation-before' | 'operation-cancel'; payload: OperationContext }
  | { type: 'theme-change'; payload: EffectiveTheme }

export type ThemePreference = 'light' | 'dark' | 'system'
export type EffectiveTheme = 'light' | 'dark'
export type ToolbarItem = 'search' | 'zoom' | 'download' | 'print' | 'exportHtml' | 'theme'
export type ToolbarPosition = 'top' | 'top-center' | 'bottom-right'

export interface ToolbarOptions extends Partial<Record<ToolbarItem, boolean>> {
  /** False hides a control; the operation stays allowed. */
  items?: Partial<Record<OperationName, boolean>>
  /** False hides a control and forbids the operation, API calls included. */
  permissions?: Partial<Record<OperationName, boolean>>
  order?: readonly string[]
  position?: ToolbarPosition | 'auto'
  beforeOperation?: OperationHook
  beforeDownload?: OperationHook
  beforePrint?: OperationHook
  beforeExportHtml?: OperationHook
}

// --- Options ---

export interface LifecycleHooks {
  onLoadStart?(payload: LifecyclePayload): Promise<void> | void
  onLoadComplete?(payload: LifecyclePayload): Promise<void> | void
  onUnloadStart?(payload: LifecyclePayload): Promise<void> | void
  onUnloadComplete?(payload: LifecyclePayload): Promise<void> | void
}

export interface Diagnostic {
  code: string
  level?: 'warning' | 'info'
  message: string
  detail?: unknown
}

export interface WatermarkOptions {
  enabled?: boolean
  text?: string
  image?: string
  gapX?: number
  gapY?: number
  width?: number
  height?: number
  rotate?: number
  opacity?: number
  fontSize?: number
  color?: string
  fontFamily?: string
}

/** What an embedding page sets. Each family of documents has a section of its own. */
export interface ViewerOptions extends LocaleOptions {
  /** "replace": only `renderers` and presets open documents; "extend", the default, adds them to the built-in ones. */
  rendererMode?: 'extend' | 'replace'
  /** What "extend" begins with where no registry is given: all formats by name, pictures only, or nothing. */
  builtinRenderers?: 'all' | 'lite' | 'none'
  /** Whether presets are installed that other scripts of the page offer; by default in "extend" mode. */
  autoRenderers?: boolean | { enabled?: boolean }
  /** The packages that open documents. */
  renderers?: RendererInput
  /** Sets of packages, as they are or by the names under which the page's scripts offer them. */
  preset?: PresetInput
  presets?: PresetInput
  /** "shadow" keeps the styles of viewer and page apart; the shell does so unless this is "scoped" or "none". */
  styleIsolation?: StyleIsolation | 'auto'
  /** The colour behind documents, and how much room the toolbar takes. */
  ui?: { surfaceBackground?: string; density?: 'compact' | 'comfortable' }
  /** "system", the default, follows the device. */
  theme?: ThemePreference
  /** Lies over the document, and over what is exported and printed of it. */
  watermark?: boolean | WatermarkOptions | null
  /** Each is awaited before the event of its name. One that throws ends the load or unload there. */
  hooks?: LifecycleHooks
  /** How documents are fitted once they show, and when their area is resized; by default they are not. */
  fit?: false | FitMode | Partial<FitSettings>
  /** False: Ctrl or Meta with the wheel, or two fingers, don't zoom. */
  zoomGestures?: boolean | { wheel?: boolean; pinch?: boolean }
  /** False: documents can't be searched. */
  search?: boolean | SearchOptions
  /** How the text of documents is cut for `getDocumentTextChunks`; false: it answers none. */
  ai?: boolean | TextChunkOptions
  /** Where the document begins, as `getViewState` told it earlier. */
  initialViewState?: ViewState | null
  /** False hides the toolbar, but forbids nothing. */
  toolbar?: boolean | ToolbarOptions
  /** Asked before every download, print, export and zoom step. */
  beforeOperation?: OperationHook
  /** Told when a document is opened as something else than its name says. */
  onDiagnostic?(diagnostic: Diagnostic): void

  docx?: DocxOptions
  spreadsheet?: SpreadsheetOptions
  presentation?: PresentationOptions
  pdf?: PdfOptions
  /** `handTool` lets a mouse drag pictures. */
  image?: { handTool?: boolean }
}

export type PresetInput = string | RendererInput | readonly PresetInput[]

/** For all documents of the Word package. */
export interface DocxOptions {
  /** Read documents in a worker, or in the page; by default in a worker only where `workerUrl` names one. */
  worker?: boolean
  workerUrl?: string
  /** Milliseconds without news of the worker after which it is given up. */
  workerTimeout?: number
  /** Not needed by the worker that comes with the viewer, which reads ZIP files by itself. */
  workerJsZipUrl?: string
  /** "block" keeps links within the document only. */
  externalLinkPolicy?: 'block' | 'allow'
  /** "block" loads nothing from outside the document. */
  externalResourcePolicy?: 'block' | 'allow'
  /** Shows pages light on dark, or never; default: as the theme. */
  darkMode?: boolean
  /** Begins new pages where Word did when it saved the document; by default only where the document asks for one. */
  visualPagination?: boolean
  /** Decides about those page breaks alone. */
  ignoreLastRenderedPageBreak?: boolean
  /** False waits for the last page before it shows the first. */
  progressive?: boolean
  /** Changes that wait for review: marked ("all", the default), accepted or rejected. */
  reviewMode?: 'all' | 'final' | 'original'
  [option: string]: unknown
}

export interface SpreadsheetOptions {
  /** Parse in a worker, or in the page. "auto", the default, decides by size and falls back to the page. */
  worker?: boolean | 'auto'
  /** Files of this many bytes and more go to the worker; by default 1 MiB. */
  workerAutoThreshold?: number
  workerUrl?: string
  /** Encoding of delimited text; found out by default. */
  textEncoding?: string
  /** False shows a sheet's own cells only, without blank ones around them. */
  fillViewport?: boolean
  resizableColumns?: boolean
  resizableRows?: boolean
  [option: string]: unknown
}

/** What begins with `ppt` is for PowerPoint 97–2003 files, the rest for newer ones. */
export interface PresentationOptions {
  workerUrl?: string
  /** "module" where `workerUrl` leads to a module. */
  workerType?: WorkerType
  pptWorkerUrl?: string
  /** False reads files in the page, which blocks meanwhile. */
  pptWorker?: boolean | 'auto'
  /** A module that shows the files in place of the viewer's own. Only such a one may need the next three. */
  pptModuleUrl?: string
  pptCache?: unknown
  pptWasmUrl?: string
  pptFontUrl?: string
  /** False draws every slide at once and keeps all pictures. */
  pptVirtualize?: boolean
  /** How far beyond the visible part slides are drawn. */
  pptVirtualRootMargin?: string
  /** Milliseconds after which a slide out of that range gives its picture back. */
  pptReleaseDelayMs?: number
  [option: string]: unknown
}

export interface PdfOptions {
  /** The view's own toolbar; default true. */
  toolbar?: boolean
  /** The zoom buttons in it; default true. */
  zoomToolbar?: boolean
  /** The pane with pages and table of contents; default true. */
  navigation?: boolean
  /** Default: where there is room for it. */
  defaultNavigationVisible?: boolean
  /** Shows small pictures in the page list. */
  thumbnails?: boolean
  /** Lets a mouse drag the pages. */
  handTool?: boolean
  /** In quarter turns, in degrees. */
  rotation?: number
  /** Shows pages light on dark, or never; default: as the theme. */
  darkMode?: boolean
  /** Wins over the viewer's own option. */
  initialViewState?: ViewState | null
  /** Places to point at. */
  bbox?: PdfBox | readonly PdfBox[] | null
  /** An offline font for Chinese text whose font the document lacks; default true. */
  cjkFontFallback?: boolean
  /** Repairs Chinese fonts whose text reads as control characters. Without one the console tells of them, unless false. */
  identityFontRepair?: boolean | IdentityFontRepair

  /** Reads a document at a URL piece by piece; default: on the page's own origin. */
  streaming?: boolean | 'same-origin'
  rangeChunkSize?: number
  withCredentials?: boolean
  disableStream?: boolean
  disableAutoFetch?: boolean

  /** The folder that holds `vendor/pdf/`. */
  assetBaseUrl?: string
  workerUrl?: string
  cMapUrl?: string
  wasmUrl?: string
  standardFontDataUrl?: string
  cjkFontFallbackPath?: string
  [option: string]: unknown
}

/** A place to mark on a page of a PDF. */
export interface PdfBox {
  id?: string
  /** Counted from 1; left out for the current page. */
  page?: number
  x: number
  y: number
  width: number
  height: number
  /** Default: points. */
  unit?: 'pdf-point' | 'percent' | 'pixel'
  /** The size of the picture that pixels are counted in. */
  sourceWidth?: number
  sourceHeight?: number
  /** Default: as usual for the unit, from the bottom for points. */
  origin?: 'bottom-left' | 'top-left'
  color?: string
  label?: string
}

/** Repairs the fonts of these families in the bytes of a PDF. */
export type IdentityFontRepair = (
  bytes: Uint8Array,
  families: string[],
) => Promise<{ repairedFonts: number; bytes: Uint8Array }>
