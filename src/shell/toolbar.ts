/*
 * Turns a view of the viewer into toolbar controls and patches them into the page. Each draw notes
 * the focus, builds the controls, hides the toolbar if there are none, patches them in and then
 * gives the focus back; that order matters. The search box, the focus keeper and the keyboard
 * binding are made once and outlive the draws. A press calls one of the actions, whose effect
 * shows with a later draw.
 */
import { createTranslator } from '../locales'
import {
  type EffectiveTheme,
  hasToolbarItems,
  mergeToolbarAvailability,
  normalizeToolbarOptions,
  type OperationAvailability,
  type SearchState,
  type ToolbarItem,
  toolbarPosition,
  type ViewerOptions,
  type ZoomState,
  zoomButtonAvailability,
} from '../viewer'
import { patchChildren } from './patch-elements'
import { createPrintMenu } from './print-menu'
import { createSearchBox } from './search-form'
import { createThemeToggle } from './theme-toggle'
import { createControl } from './toolbar-control'
import { createToolbarFocusKeeper } from './toolbar-focus'
import { bindToolbarKeyboard } from './toolbar-keyboard'
import { createZoomGroup } from './zoom-group'

/** What the toolbar shows of the viewer. */
export interface ToolbarView {
  options: ViewerOptions
  /** Of the shown document. */
  type: string
  loading: boolean
  ready: boolean
  hasError: boolean
  isSearchable: boolean
  availability: OperationAvailability
  zoomState: ZoomState
  search?: SearchState
  theme: EffectiveTheme
}

/** What the controls do. Nobody waits for it: the outcome shows when the toolbar is drawn next. */
export interface ToolbarActions {
  search(query: string): unknown
  clearSearch(): unknown
  previousSearchResult(): unknown
  nextSearchResult(): unknown
  zoomIn(): unknown
  zoomOut(): unknown
  resetZoom(): unknown
  download(): unknown
  print(): unknown
  printWithMask(): unknown
  exportHtml(): unknown
  toggleTheme(): unknown
}

/** Draws the toolbar's controls, as often as the viewer changes. */
export const createToolbar = (toolbar: HTMLElement, content: HTMLElement, actions: ToolbarActions) => {
  const page = toolbar.ownerDocument
  const captureFocus = createToolbarFocusKeeper(toolbar, content)
  const unbindKeyboard = bindToolbarKeyboard(toolbar)
  const searchBox = createSearchBox(page, actions)

  const createControls = (view: ToolbarView) => {
    const { options, loading, ready, hasError, availability, zoomState } = view
    const t = createTranslator(options)
    const disabled = loading || hasError
    const settings = normalizeToolbarOptions(options)
    const offered = zoomButtonAvailability({ toolbar: settings, zoomState, renderedReady: ready, hasError })
    // `zoom` stands after the spread and so overrides the merged value: the group appears only if
    // at least one of its buttons is offered, never as a meter alone.
    const shown = {
      ...mergeToolbarAvailability(settings, availability, view.isSearchable),
      zoom: Object.values(offered).some(Boolean),
    }
    if (!hasToolbarItems(shown)) return []
    // The short text is also the label, as `createControl` would otherwise have a screen reader
    // read the longer title.
    const createPlain = (key: string, text: string, title: string, action: () => unknown) =>
      createControl(page, { key, text, label: text, title, disabled }, action)
    // Functions, so that only the controls that are shown get built.
    const create: Record<ToolbarItem, () => HTMLElement> = {
      search: () => searchBox.createForm(t, view.search, disabled),
      zoom: () => createZoomGroup(page, t, { offered, availability, zoomState, toolbarDisabled: disabled }, actions),
      download: () => createPlain('download', t('toolbar.download'), t('toolbar.downloadTitle'), actions.download),
      print: () => createPrintMenu(page, t, disabled, actions),
      exportHtml: () =>
        createPlain('export-html', t('toolbar.exportHtml'), t('toolbar.exportHtmlTitle'), actions.exportHtml),
      theme: () => createThemeToggle(page, t, view.theme, disabled, actions.toggleTheme),
    }
    return settings.order.filter(item => shown[item]).map(item => create[item]())
  }

  return {
    draw(view: ToolbarView) {
      // Must come before the patch, which may remove the focused control and with it the caret.
      const restoreFocus = captureFocus()
      const controls = createControls(view)
      // Set before the focus is restored: in a hidden toolbar nothing can take it, and the keeper
      // then turns to the content.
      toolbar.hidden = !controls.length
      toolbar.dataset.toolbarPosition = toolbarPosition(view.options, view.type)
      patchChildren(toolbar, controls)
      // While a document loads, a disabled control keeps its claim on the focus.
      restoreFocus(controls.length > 0 && (view.loading || !(view.ready || view.hasError)))
    },
    showQuery: searchBox.showQuery,
    clearQuery: searchBox.clear,
    destroy: unbindKeyboard,
  }
}
