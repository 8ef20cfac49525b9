// Fits DOCX pages to the view.

import type { RenderContext } from '../../viewer'
import { observeDocxPageFrames } from './docx-frames'
import { attachPageScaler } from './page-scaler'

/**
 * `surface('#ececec')` gives `var(--paxel-render-surface-background, #ececec)`: a value set for
 * that property wins over the light and the dark fallback alike.
 */
const surface = (fallback: string) => `var(--paxel-render-surface-background, ${fallback})`

/** The class name in it tells this sheet from those of the document when pages are copied. */
const fittingStyle = `
.docx-fit-viewer { height: 100%; overflow: auto; background: ${surface('#ececec')}; }
.docx-fit-viewer[data-docx-dark-mode="true"] { background: ${surface('#242424')}; color-scheme: dark; }
.docx-fit-viewer .docx-wrapper {
  box-sizing: border-box;
  width: 100%;
  min-width: 0;
  padding: 24px 14px 40px;
  background: ${surface('#e7e9ec')};
}
.docx-fit-viewer[data-docx-dark-mode="true"] .docx-wrapper { background: ${surface('#242424')}; }
.docx-fit-viewer .docx-page-frame, .docx-fit-viewer .docx-flow-frame {
  position: relative;
  width: 100%;
  margin: 0 auto 28px;
  overflow: visible;
}
.docx-fit-viewer .docx-page-frame { margin-bottom: 24px; }
.docx-fit-viewer .docx-page-frame > section.docx, .docx-fit-viewer .docx-flow-frame > section.docx {
  position: absolute;
  top: 0;
  left: 50%;
  margin: 0;
  background: var(--paxel-docx-page-background, white);
  box-shadow: 0 1px 3px rgba(0, 0, 0, 0.2), 0 6px 18px rgba(0, 0, 0, 0.08);
  overflow: hidden;
  transform-origin: top center;
  /* Pages are laid out when they come near. */
  content-visibility: auto;
}
.docx-fit-viewer[data-docx-dark-mode="true"] section.docx {
  box-shadow: 0 2px 12px rgba(0, 0, 0, 0.5);
  outline: 1px solid rgba(255, 255, 255, 0.12);
  outline-offset: -1px;
}
.docx-fit-viewer .docx-flow-frame > section.docx {
  height: auto;
  min-height: var(--docx-page-height);
  overflow: visible;
}
.docx-fit-viewer section.docx > article { position: relative; z-index: 1; }
`

/** Attaches frames, scaling and zoom to the pages in the target; answers how to take them off again. */
export const attachDocxFitting = (target: HTMLElement, { options }: Pick<RenderContext, 'options'>) => {
  // Only an explicit `true` fixes the pages; without it they grow with their text.
  const hasFixedPages = options.docx?.visualPagination === true
  // `sideRoom` is the 14 pixels of padding on both sides of `.docx-wrapper` in the styles above,
  // so the two have to change together. A view of 422 pixels leaves 394 for a page.
  const scaler = attachPageScaler(target, {
    name: 'docx',
    className: 'docx-fit-viewer',
    css: fittingStyle,
    sideRoom: 28,
    fillsWidth: true,
    // Offset and scroll sizes don't include the page's own transform, so zooming doesn't change
    // what is measured. In a growing page, text may run past the box, so the larger height counts;
    // a fixed page cuts it off.
    measure: page => ({
      width: page.offsetWidth,
      height: hasFixedPages ? page.offsetHeight : Math.max(page.scrollHeight, page.offsetHeight),
    }),
  })
  // The scaler must exist first, since observing reports the pages found so far before it returns.
  const stopObserving = observeDocxPageFrames(target, hasFixedPages, scaler.setPages)
  return () => {
    // Stopped first, so that no change to the wrapper reaches `setPages` of a detached scaler.
    stopObserving()
    scaler.detach()
  }
}
