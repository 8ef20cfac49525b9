/*
 * Joins the toolbar, the navigation pane and the state box to the view. A reader's action goes to
 * the layout or changes the shared state, tagged with its name and the source 'user';
 * refreshPdfChrome then carries the state back into classes, texts and both controls. Toolbar and
 * pane are optional, and without them their calls do nothing. Whoever changes the state elsewhere
 * has to call refreshPdfChrome for it to show.
 */
import type { Translator } from '../../../locales'
import type { PdfElements } from '../elements'
import type { KitViewer } from '../kit/kit-viewer'
import { zoomStep } from '../place/geometry'
import type { PdfLayout } from '../place/layout'
import type { PdfState } from '../place/state'
import { createPdfNavigation } from './navigation'
import { buildOutline, type OutlineItem } from './outline'
import type { PdfThumbnails } from './thumbnails'
import { createPdfToolbar } from './toolbar'

const compactWidth = 720

/** Whether there is little room beside the pages. A view without any size yet counts as wide. */
export const isCompact = (container: HTMLElement) => {
  // A container without a width is judged by the window instead; only if that has none either does
  // the view count as wide. 720 is still compact, 721 is not.
  const width = container.clientWidth || (container.ownerDocument.defaultView?.innerWidth ?? 0)
  return width > 0 && width <= compactWidth
}

interface ControlSettings {
  container: HTMLElement
  elements: PdfElements
  state: PdfState
  translate: Translator
  hasToolbar: boolean
  hasZoom: boolean
  hasNavigation: boolean
  layout: PdfLayout
  linkService: KitViewer['linkService']
  createThumbnails?(list: HTMLElement, onPicture: (page: number, url: string) => void): PdfThumbnails
}

/** What surrounds the pages: toolbar, navigation pane and the box that tells of loading and errors. */
export const createPdfControls = (settings: ControlSettings) => {
  const { container, elements, state, translate, hasToolbar, hasNavigation, layout } = settings
  const { shell, content, stateBox } = elements
  const document = shell.ownerDocument
  const byReader = (action: string) => ({ action, source: 'user' }) as const

  const openOutlineItem = async ({ dest }: OutlineItem) => {
    // An entry without a destination is a mere heading: nothing moves and nothing is reported.
    if (!dest) return
    await layout.keepSideways(() => settings.linkService.goToDestination(dest))
    layout.report(byReader('outline-click'))
  }
  const toolbar = hasToolbar
    ? createPdfToolbar({
        document,
        translate,
        hasNavigation,
        hasZoom: settings.hasZoom,
        actions: {
          toggleNavigation() {
            state.navigationVisible = !state.navigationVisible
            // Declared further down as a constant, which works because this runs on a click, after
            // the setup is done.
            refreshPdfChrome()
            layout.report(byReader('navigation-toggle'))
          },
          stepPage: by => layout.goToPdfPage(state.page + by, byReader('page-step')),
          zoomIn: () => layout.scaling.zoomTo(state.scale + zoomStep, byReader('zoom-in')),
          zoomOut: () => layout.scaling.zoomTo(state.scale - zoomStep, byReader('zoom-out')),
          fitWidth: () => layout.scaling.fitWidthForGood({ source: 'user' }),
          // The sign of the step chooses the name that is reported: -90 gives 'rotate-left', 90
          // gives 'rotate-right'.
          rotate: by =>
            void layout.rotatePdfPages(state.rotation + by, byReader(by < 0 ? 'rotate-left' : 'rotate-right')),
        },
      })
    : undefined
  const navigation = hasNavigation
    ? createPdfNavigation({
        document,
        translate,
        createThumbnails: settings.createThumbnails,
        onMode(mode) {
          state.navigationMode = mode
          refreshPdfChrome()
          layout.report(byReader('navigation-mode-change'))
        },
        onPage: page => layout.goToPdfPage(page, byReader('page-click')),
        onOutlineItem: item => void openOutlineItem(item),
      })
    : undefined
  // The toolbar stands above the content, while the pane goes inside it, ahead of the pages.
  if (toolbar) content.before(toolbar.element)
  if (navigation) content.prepend(navigation.element)

  const refreshPdfChrome = () => {
    shell.classList.toggle('pdf-shell--compact', isCompact(container))
    shell.classList.toggle('pdf-shell--nav-hidden', !state.navigationVisible)
    shell.classList.toggle('pdf-shell--toolbar-hidden', !hasToolbar)
    stateBox.hidden = state.status === 'ready'
    for (const name of ['pdf-state--error', 'paxel-render-error']) {
      stateBox.classList.toggle(name, state.status === 'error')
    }
    const text = state.status === 'error' ? state.errorText : translate('pdf.state.loading')
    // Written only when it differs, so frequent refreshes leave the text node alone.
    if (stateBox.textContent !== text) stateBox.textContent = text
    toolbar?.refresh(state)
    navigation?.refresh(state)
  }

  return {
    refreshPdfChrome,
    setOutline(outline: unknown) {
      // The pane only notes the new outline; the refresh after it builds the rows and the count.
      navigation?.setOutline(buildOutline(outline, translate))
      refreshPdfChrome()
    },
    // Does not refresh: the page list asks for new pictures at the next refreshPdfChrome.
    forgetThumbnails: () => navigation?.forgetThumbnails(),
    release: () => navigation?.release(),
  }
}
