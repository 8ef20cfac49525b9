// Which operations a document offers now, what the embedding page shows and allows of them, and the guard before each.

import type {
  Capability,
  OperationAvailability,
  OperationContext,
  OperationHook,
  OperationName,
  RendererDefinition,
  RenderSession,
  ToolbarItem,
  ToolbarOptions,
  ToolbarPosition,
  ViewerOptions,
  ZoomState,
} from './contract'
import { normalizeExtension } from './source/source'

/**
 * Shared by several answers and therefore frozen; callers get a spread copy that they may change.
 */
const noAvailability: Readonly<OperationAvailability> = /* @__PURE__ */ Object.freeze({
  download: false,
  print: false,
  exportHtml: false,
  zoom: false,
  zoomIn: false,
  zoomOut: false,
  zoomReset: false,
})

/**
 * A missing capability counts as no, like every value but these three.
 */
const isCapable = (capability: Capability | undefined) =>
  capability === true || capability === 'adapter' || capability === 'provider'

/**
 * Downloading is on unless the definition says false, while the other operations must be declared.
 * Without a definition everything is off, whatever the session says.
 */
export const availabilityFromDefinition = (
  definition: RendererDefinition | undefined,
  session?: RenderSession | null,
): OperationAvailability => {
  if (!definition) return { ...noAvailability }
  const { capabilities = {} } = definition
  const zoom = isCapable(capabilities.zoom)
  return {
    download: capabilities.download !== false,
    print: isCapable(capabilities.print),
    exportHtml: isCapable(capabilities.exportHtml),
    zoom,
    zoomIn: zoom,
    zoomOut: zoom,
    zoomReset: zoom,
    ...session?.getAvailability?.(),
  }
}

/** A document that nothing opens can still be downloaded. */
export const availabilityWithoutRenderer = (extension: string): OperationAvailability => ({
  ...noAvailability,
  download: normalizeExtension(extension) !== '',
})

/**
 * Narrows what the document offers to what its present zoom state can do. A document without zoom
 * keeps all three steps off, whatever the state says.
 */
export const mergeZoomAvailability = (
  availability: OperationAvailability,
  { canZoomIn, canZoomOut, canReset }: ZoomState,
): OperationAvailability => {
  // One possible step is enough to keep zoom on. With only canZoomIn true, zoom and zoomIn stay
  // on, zoomOut and zoomReset go off.
  const zoom = availability.zoom && (canZoomIn || canZoomOut || canReset)
  return { ...availability, zoom, zoomIn: zoom && canZoomIn, zoomOut: zoom && canZoomOut, zoomReset: zoom && canReset }
}

type Toolbar = ViewerOptions['toolbar']

/**
 * A toolbar of true, false or undefined becomes an empty record, so lookups in it find no
 * restriction. Whoever must tell a hidden toolbar apart has to compare with false before.
 */
const recordOf = (toolbar: Toolbar): ToolbarOptions => (toolbar && typeof toolbar === 'object' ? toolbar : {})

/** Hiding the whole toolbar forbids nothing; only `permissions` do. */
export const isOperationPermitted = (toolbar: Toolbar, operation: OperationName) =>
  recordOf(toolbar).permissions?.[operation] !== false

type ToolbarMaps = Pick<ToolbarOptions, 'items' | 'permissions'>

/**
 * Both maps are keyed by operation, such as 'zoom-in', not by toolbar item. An absent entry
 * allows; an explicit false in either map is enough to hide.
 */
export const isToolbarItemAllowed = ({ items, permissions }: ToolbarMaps, operation: OperationName) =>
  items?.[operation] !== false && permissions?.[operation] !== false

const defaultOrder: readonly ToolbarItem[] = ['search', 'zoom', 'download', 'print', 'exportHtml', 'theme']

/** All six items, those that the record names first. */
export const toolbarItemOrder = ({ order }: { order?: readonly string[] }): ToolbarItem[] => {
  // Pages may pass anything as order: what is no array counts as empty, and unknown names are
  // dropped.
  const named = (Array.isArray(order) ? order : [])
    .map(item => (item === 'export-html' ? 'exportHtml' : item))
    .filter((item): item is ToolbarItem => defaultOrder.includes(item as ToolbarItem))
  // A Set keeps the first place of each name, so defaults that were already named aren't repeated.
  // ['theme', 'theme'] gives theme, search, zoom, download, print, exportHtml.
  return [...new Set([...named, ...defaultOrder])]
}

type ToolbarItemFlags = Record<ToolbarItem, boolean>

/**
 * Toolbar options with each item settled to a plain boolean and a complete order. The remaining
 * options, permissions and items among them, pass through because the zoom buttons consult them
 * later.
 */
export interface ToolbarSettings extends ToolbarItemFlags, Omit<ToolbarOptions, ToolbarItem | 'order'> {
  order: ToolbarItem[]
}

const zoomOperations: readonly OperationName[] = ['zoom-in', 'zoom-out', 'zoom-reset']

export const normalizeToolbarOptions = ({ toolbar }: Pick<ViewerOptions, 'toolbar'>): ToolbarSettings => {
  const record = recordOf(toolbar)
  // An item with several operations stays as long as one of them is allowed, so zoom goes only
  // when all three steps are refused. Search and theme pass no operations and depend on their own
  // flag alone.
  const offers = (item: ToolbarItem, operations: readonly OperationName[] = []) =>
    toolbar !== false &&
    record[item] !== false &&
    (!operations.length || operations.some(operation => isToolbarItemAllowed(record, operation)))
  // The record comes first so that the settled flags and order replace its raw values.
  return {
    ...record,
    download: offers('download', ['download']),
    print: offers('print', ['print']),
    exportHtml: offers('exportHtml', ['export-html']),
    zoom: offers('zoom', zoomOperations),
    search: offers('search'),
    theme: offers('theme'),
    order: toolbarItemOrder(record),
  }
}

/**
 * An item shows only if the page wants it and the document can do it. Theme needs nothing from the
 * document, and search depends on a separate flag from the caller.
 */
export const mergeToolbarAvailability = (
  settings: ToolbarItemFlags,
  availability: OperationAvailability,
  searchOffered = true,
): ToolbarItemFlags => ({
  download: settings.download && availability.download,
  print: settings.print && availability.print,
  exportHtml: settings.exportHtml && availability.exportHtml,
  zoom: settings.zoom && availability.zoom,
  search: settings.search !== false && searchOffered,
  theme: settings.theme !== false,
})

export const hasToolbarItems = (items: ToolbarItemFlags) => defaultOrder.some(item => items[item])

interface ZoomButtons {
  toolbar: ToolbarSettings
  zoomState: ZoomState
  renderedReady: boolean
  hasError?: boolean
}

/**
 * Tells which zoom buttons the toolbar has. They need a finished rendering without an error and at
 * least one possible step. Whether a particular step is possible right now isn't asked here but in
 * isZoomActionDisabled, so at the largest zoom the button for zooming in can still be offered.
 */
export const zoomButtonAvailability = ({ toolbar, zoomState, renderedReady, hasError = false }: ZoomButtons) => {
  const { canZoomIn, canZoomOut, canReset } = zoomState
  const on = toolbar.zoom && renderedReady && !hasError && (canZoomIn || canZoomOut || canReset)
  const offers = (operation: OperationName) => on && isToolbarItemAllowed(toolbar, operation)
  return { zoomIn: offers('zoom-in'), zoomOut: offers('zoom-out'), zoomReset: offers('zoom-reset') }
}

/**
 * Links the zoom state's names to the matching names in the availability record.
 */
const availabilityOfAction = { canZoomIn: 'zoomIn', canZoomOut: 'zoomOut', canReset: 'zoomReset' } as const

interface ZoomAction {
  toolbarDisabled?: boolean
  availability: OperationAvailability
  zoomState: ZoomState
  action: keyof typeof availabilityOfAction
}

/**
 * A session may turn off zoom alone and leave the single steps on, so zoom is checked besides the
 * step itself.
 */
export const isZoomActionDisabled = ({ toolbarDisabled = false, availability, zoomState, action }: ZoomAction) =>
  toolbarDisabled || !availability.zoom || !availability[availabilityOfAction[action]] || !zoomState[action]

/**
 * A position outside the three known ones counts as not given, and the document's type decides.
 */
export const toolbarPosition = ({ toolbar }: Pick<ViewerOptions, 'toolbar'>, type: string): ToolbarPosition => {
  const { position } = recordOf(toolbar)
  if (position === 'top' || position === 'top-center' || position === 'bottom-right') return position
  return type === 'pdf' ? 'bottom-right' : 'top'
}

interface OperationGuard {
  context: OperationContext
  options: ViewerOptions
  onBefore?(context: OperationContext): void
  onCancel?(context: OperationContext): void
  onError?(error: unknown, context: OperationContext): void
}

/**
 * Hooks in the order they are asked: the viewer's general one, the toolbar's general one, then the
 * one for this operation. Zoom operations have no hook of their own, so their lookup gives
 * undefined and is filtered out.
 */
const hooksOf = ({ beforeOperation, toolbar }: ViewerOptions, operation: OperationName) => {
  const record = recordOf(toolbar)
  const specific: Partial<Record<OperationName, OperationHook | undefined>> = {
    download: record.beforeDownload,
    print: record.beforePrint,
    'export-html': record.beforeExportHtml,
  }
  return [beforeOperation, record.beforeOperation, specific[operation]].filter(
    hook => hook !== undefined && hook !== null,
  )
}

/**
 * Asks permissions and hooks whether an operation may run. A refused permission is answered at once, without a promise,
 * so that printing can tell before it opens a window.
 */
export const runOperationGuard = ({
  context,
  options,
  onBefore,
  onCancel,
  onError,
}: OperationGuard): boolean | Promise<boolean> => {
  // Told before permissions are looked at, so a refused operation still reports before and then
  // cancel.
  onBefore?.(context)
  if (!isOperationPermitted(options.toolbar, context.operation)) {
    onCancel?.(context)
    return false
  }
  const hooks = hooksOf(options, context.operation)
  if (!hooks.length) return true
  const ask = async () => {
    try {
      for (const hook of hooks) {
        // Hooks are awaited one by one, and only an exact false refuses; undefined from a hook
        // without an answer lets the next one be asked.
        if ((await hook(context)) !== false) continue
        onCancel?.(context)
        return false
      }
      return true
    } catch (error) {
      // A hook that throws or rejects counts as a refusal. If onError itself throws, the promise
      // rejects instead and onCancel isn't called.
      onError?.(error, context)
      onCancel?.(context)
      return false
    }
  }
  return ask()
}
