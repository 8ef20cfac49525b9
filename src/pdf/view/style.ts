/*
 * Assembles the CSS of the PDF view as text and puts it into style elements. One element goes with
 * each view and joins the kit's rules, the shell's and the controls' in that order, so that at
 * equal specificity the later ones win. Colours run through custom properties set on `.pdf-shell`,
 * which the dark themes replace. A single separate rule goes into the document's head and serves
 * all views of the page.
 */
import kitStyle from 'pdfjs-dist/legacy/web/pdf_viewer.css?inline'
import { controlsStyle } from './controls/controls-style'
import { createElement } from './elements'

/**
 * Stretches an absolutely positioned box over its nearest positioned ancestor: the wrapper over
 * the viewport, for instance.
 */
const edges = 'top: 0; right: 0; bottom: 0; left: 0;'

/**
 * Shared by two rules, because a selector and a media query can't be joined in one: the theme
 * "dark", and "system" where the device prefers dark. Each property set for light needs its
 * counterpart here, or it keeps its light value.
 */
const darkChrome = `
  --pdf-chrome-bg: #111b24;
  --pdf-chrome-text: #e5eef8;
  --pdf-chrome-muted: #9fb0c3;
  --pdf-chrome-border: rgba(148, 163, 184, .2);
  --pdf-chrome-hover: rgba(45, 212, 191, .14);
  --pdf-chrome-active: #5eead4;
  --pdf-shell-bg: #0f1720;
  --pdf-wrapper-bg: #0b1219;
`

/**
 * Dark reading inverts the drawn page by .9: white, 255, becomes 255 × .1 = 25.5, about the
 * #1a1a1a given to the page behind it, so the two match while a canvas is missing. Turning the hue
 * by 180 degrees brings colours roughly back to their own. The print rules undo both and must come
 * after them, as their specificity is the same. The navigation column takes 22% within its bounds:
 * 176px of 800px, but 148px of 500px, where 22% would be 110px.
 */
const shellStyle = `
.pdf-shell {
  --pdf-chrome-bg: #ffffff;
  --pdf-chrome-text: #172033;
  --pdf-chrome-muted: #607282;
  --pdf-chrome-border: rgba(20, 35, 53, .1);
  --pdf-chrome-hover: rgba(33, 163, 102, .1);
  --pdf-chrome-active: #16774c;
  --pdf-shell-bg: #edf2f7;
  --pdf-wrapper-bg: #e8edf4;
  display: flex;
  flex-direction: column;
  width: 100%;
  height: 100%;
  min-height: 0;
  overflow: hidden;
  background: var(--paxel-render-surface-background, var(--pdf-shell-bg));
  color: var(--pdf-chrome-text);
}
[data-viewer-theme="dark"] .pdf-shell {${darkChrome}}
@media (prefers-color-scheme: dark) {
  [data-viewer-theme="system"] .pdf-shell {${darkChrome}}
}
.pdf-content {
  display: grid;
  flex: 1 1 auto;
  grid-template-columns: clamp(148px, 22%, 220px) minmax(0, 1fr);
  grid-template-rows: minmax(0, 1fr);
  min-height: 0;
  position: relative;
}
.pdf-shell--nav-hidden .pdf-content { grid-template-columns: minmax(0, 1fr); }
.pdf-viewport { position: relative; min-width: 0; overflow: hidden; }
.pdf-wrapper {
  position: absolute;
  ${edges}
  overflow: auto;
  background: var(--paxel-render-surface-background, var(--pdf-wrapper-bg));
}
.pdf-shell .pdfViewer { padding: 8px 14px 22px; }
.pdf-shell .pdfViewer .page {
  box-sizing: content-box;
  color-scheme: light;
  forced-color-adjust: none;
}
.pdf-shell .annotationLayer input, .pdf-shell .annotationLayer textarea, .pdf-shell .annotationLayer select {
  opacity: 0;
  pointer-events: none;
}
.pdf-shell .pdf-undrawn-field { --annotation-unfocused-field-background: none; }
.pdf-shell .pdf-undrawn-field input, .pdf-shell .pdf-undrawn-field textarea, .pdf-shell .pdf-undrawn-field select {
  opacity: 1;
}
.pdf-shell .page[data-pdf-unreadable]::before {
  content: attr(data-pdf-unreadable);
  position: absolute;
  top: 40%;
  right: 10%;
  left: 10%;
  color: #607282;
  text-align: center;
}
.pdf-shell .page[data-pdf-cut]::after {
  content: attr(data-pdf-cut);
  position: absolute;
  right: 0;
  bottom: 0;
  left: 0;
  padding: 4px 8px;
  background: #ffffff;
  color: #607282;
  font-size: 12px;
  text-align: center;
}
@supports not (overflow: clip) {
  .pdf-shell .textLayer { overflow: hidden; }
}
.pdf-state {
  position: absolute;
  ${edges}
  display: flex;
  align-items: center;
  justify-content: center;
  padding: 24px;
  overflow-wrap: anywhere;
  text-align: center;
  pointer-events: none;
}
.pdf-state--error { font-weight: 600; pointer-events: auto; }
.pdf-state[hidden], .pdf-nav-pane[hidden] { display: none; }

/* A page that is drawn anew gets another canvas. Fingers that began on the old one would no longer be heard. */
.pdfViewer .canvasWrapper canvas { pointer-events: none; }

.pdf-shell[data-pdf-reading-theme="dark"] .pdfViewer .page { background-color: #1a1a1a; }
.pdf-shell[data-pdf-reading-theme="dark"] .pdfViewer canvas,
.pdf-shell[data-pdf-reading-theme="dark"] .xfaLayer,
.pdf-shell[data-pdf-reading-theme="dark"] .pdf-undrawn-field { filter: invert(.9) hue-rotate(180deg); }
@media print {
  .pdf-shell[data-pdf-reading-theme="dark"] .pdfViewer .page { background-color: #ffffff; }
  .pdf-shell[data-pdf-reading-theme="dark"] .pdfViewer canvas,
  .pdf-shell[data-pdf-reading-theme="dark"] .xfaLayer,
  .pdf-shell[data-pdf-reading-theme="dark"] .pdf-undrawn-field { filter: none; }
}

.pdf-bbox-layer {
  position: absolute;
  ${edges}
  z-index: 20;
  overflow: hidden;
  pointer-events: none;
}
.pdf-bbox-highlight {
  position: absolute;
  box-sizing: border-box;
  border: 2px solid var(--pdf-bbox-color, #f97316);
  border-radius: 3px;
  background: rgba(249, 115, 22, .16);
  box-shadow: 0 0 0 1px rgba(255, 255, 255, .6);
}
@supports (background: color-mix(in srgb, red 18%, transparent)) {
  .pdf-bbox-highlight { background: color-mix(in srgb, var(--pdf-bbox-color, #f97316) 18%, transparent); }
}
`

/** The styles of the PDF view: the kit's own for what it draws, and ours around it. */
export const createPdfStyleElement = (page: Document) => {
  // The kit keeps its sizes on the page's root, which a shadow tree doesn't have.
  const kitRules = kitStyle.replace(/:root(?=\s*\{)/g, '.pdf-shell')
  // The replacement touches `:root` only directly before a brace, and the lookahead leaves that
  // brace in place: `:root {` becomes `.pdf-shell {`, while a `:root` followed by an attribute or
  // a comma stays as it is.
  return createElement(page, 'style', '', {}, `${kitRules}\n${shellStyle}\n${controlsStyle}`)
}

/**
 * Has to equal the class that the kit gives those canvases; it also serves as the mark by which
 * the rule is found again.
 */
const hiddenCanvas = 'hiddenCanvasElement'

/**
 * The kit measures text on canvases that it puts into the page's body, where the view's own styles may not reach. One
 * rule for the whole page keeps them out of sight.
 */
export const hideKitCanvases = (page: Document) => {
  // A second view in the same document finds the mark and adds nothing.
  if (page.head.querySelector(`style[data-paxel-pdf="${hiddenCanvas}"]`)) return
  // Sits outside the container, so emptying that on unmount leaves the rule in force for other
  // views.
  page.head.appendChild(
    createElement(page, 'style', '', { 'data-paxel-pdf': hiddenCanvas }, `.${hiddenCanvas} { display: none; }`),
  )
}
