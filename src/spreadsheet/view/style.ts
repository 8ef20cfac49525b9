/*
 * Builds one string of CSS that dresses the whole spreadsheet view: the grid and its cells,
 * pictures and charts, the bar of sheet tabs, the loading and error panels and the enlarged
 * picture. A few constants hold the selectors, fonts and edges that several rules share, and the
 * template joins them when the module loads, so the text is fixed from then on. The cell font and
 * padding come from the modules about cells, which keeps a single source for them. Nothing is put
 * into a page here; whoever imports the string has to add it to one.
 */
import { bodyFont } from './cell-look'
import { cellPadding } from './cell-text'

// Every rule stands below the view's root, so that no page around it is touched.

const root = '.excel-wrapper[data-paxel-spreadsheet-root]'
/**
 * The theme attribute sits on the root element itself, not on something around it, so no space may
 * come before its bracket. It weighs one attribute more than the plain root, and a dark rule
 * therefore beats its light counterpart wherever the two stand in the sheet. With .summary behind
 * them, the light selector counts three classes and attributes, the dark one four. Dark rules name
 * only what differs, which is colours; sizes and positions still come from the light rule.
 */
const dark = `${root}[data-spreadsheet-theme="dark"]`
/**
 * Family names with spaces are quoted, and the list ends in a generic family for systems that have
 * none of the others. It stands last in the font shorthand of the tabs, as the shorthand demands.
 * The tabs must name it again because browsers give buttons a font of their own instead of the
 * inherited one. Cells use the imported body font.
 */
const font = "Aptos, 'Segoe UI', 'PingFang SC', 'Microsoft YaHei', sans-serif"
/**
 * Stretches a box to all four edges of its nearest positioned ancestor. The offsets do nothing on
 * a static box, so each rule that uses them also sets an absolute position. The last semicolon
 * belongs to the text, since further declarations follow it in the loading panel and the lightbox.
 */
const everywhere = 'top: 0; right: 0; bottom: 0; left: 0;'

/**
 * Rules of equal weight are settled by order, so the narrow-screen and reduced-motion blocks must
 * stay at the end. The important mark on .hidden is what lets it beat later rules such as the flex
 * display of .loading. Layer numbers rise from the cell strips (0) over the loading badge (20),
 * pictures (35), loading panel (999) and error (1000) to the lightbox (1200). While the lightbox
 * closes, visibility waits out the 0.18 s fade; on opening it switches at once, as only opacity is
 * in transition then. Keyframe names can't be scoped by a selector, hence their long prefix.
 */
export const spreadsheetStyle = `
${root} {
  position: relative;
  display: flex;
  flex-direction: column;
  width: 100%;
  height: 100%;
  min-height: 0;
  overflow: hidden;
  background: var(--paxel-render-surface-background, #ffffff);
  color: #202124;
  font-family: ${font};
}
${root}, ${root} * { box-sizing: border-box; }
${dark} { background: var(--paxel-render-surface-background, #0f172a); color: #e5e7eb; color-scheme: dark; }
${root} .hidden { display: none !important; }

${root} .table-wrapper { position: relative; flex: 1 1 auto; min-height: 0; overflow: hidden; }
${root} .table-host { position: absolute; ${everywhere} }
${root} .table-target { width: 100%; height: 100%; }
${root} .excel-grid { overscroll-behavior: contain; -webkit-tap-highlight-color: transparent; user-select: none; -webkit-user-select: none; }
${root} .excel-strip { position: absolute; z-index: 0; display: flex; contain: strict; }
${root} .excel-cell { flex: none; height: 100%; padding: 0 ${cellPadding}px; font: ${bodyFont}; white-space: pre; }
${root} .excel-cell.one-line { line-height: inherit !important; }
${root} .cut, ${root} .replaced { pointer-events: auto; }
${root} .cut::after { content: '…'; }
${root} .excel-cell[data-spreadsheet-search="active"] { box-shadow: inset 0 0 0 2px #9a5700; }
${root} .excel-cell .lead { float: left; }
${root} .excel-cell.center { justify-content: center; text-align: center; }
${root} .excel-cell.right { justify-content: flex-end; text-align: right; }
${root} .excel-cell.boxed { display: flex; align-items: center; line-height: 1.2 !important; }
${root} .excel-cell.top { align-items: flex-start; }
${root} .excel-cell.bottom { align-items: flex-end; }
${root} .excel-cell.bottom > span { margin-bottom: 1px; }
${root} .excel-cell > .wrapped { min-width: 0; max-height: 100%; overflow-wrap: anywhere; white-space: pre-wrap; }

${root} .excel-image-viewport { position: absolute; z-index: 35; overflow: hidden; pointer-events: none; }
${root} .excel-image-layer { position: absolute; top: 0; left: 0; width: 0; height: 0; transform-origin: 0 0; }
${root} .excel-image { position: absolute; max-width: none; object-fit: fill; user-select: none; -webkit-user-select: none; }
${root} .excel-chart {
  position: absolute;
  overflow: hidden;
  background: #ffffff;
  box-shadow: 0 1px 3px rgba(15, 23, 42, 0.12);
  user-select: none;
  -webkit-user-select: none;
}
${root} .excel-chart svg { display: block; width: 100%; height: 100%; }

${root} .toolbar {
  display: flex;
  flex: none;
  align-items: center;
  justify-content: space-between;
  min-height: 44px;
  padding: 6px 12px;
  border-top: 1px solid #d7dbe0;
  background: #f8f9fa;
}
${dark} .toolbar { border-color: #374151; background: #111827; }
${root} .btn-group { display: flex; min-width: 0; overflow-x: auto; overscroll-behavior: contain; scrollbar-width: thin; }
${root} .sheet-tab {
  flex: none;
  min-width: 72px;
  max-width: min(260px, 70vw);
  height: 30px;
  margin: 0 6px 0 0;
  padding: 0 14px;
  overflow: hidden;
  border: 1px solid transparent;
  border-radius: 8px;
  background: transparent;
  color: inherit;
  font: 500 13px ${font};
  text-overflow: ellipsis;
  white-space: nowrap;
  cursor: pointer;
}
${root} .sheet-tab.active { border-color: #21a366; background: rgba(33, 163, 102, 0.12); color: #107c41; }
${dark} .sheet-tab.active { color: #6ee7a8; }
${root} .sheet-tab:focus-visible { outline: 2px solid #21a366; outline-offset: 1px; }
${root} .summary {
  flex: none;
  max-width: 42%;
  margin-left: 12px;
  overflow: hidden;
  color: #5f6368;
  font-size: 12px;
  text-overflow: ellipsis;
  white-space: nowrap;
}
${dark} .summary { color: #94a3b8; }

${root} .sheet-loading {
  position: absolute;
  right: 18px;
  bottom: 18px;
  z-index: 20;
  display: flex;
  align-items: center;
  padding: 8px 12px;
  border-radius: 999px;
  background: rgba(255, 255, 255, 0.94);
  box-shadow: 0 2px 10px rgba(15, 23, 42, 0.16);
  font-size: 12px;
  pointer-events: none;
}
${dark} .sheet-loading { background: rgba(30, 41, 59, 0.94); }
${root} .sheet-loading > span + span { margin-left: 8px; }
${root} .sheet-loading-dot {
  width: 8px;
  height: 8px;
  border-radius: 50%;
  background: #21a366;
  animation: paxel-spreadsheet-loading-pulse 1.2s ease-in-out infinite;
}
@keyframes paxel-spreadsheet-loading-pulse { 50% { opacity: 0.3; } }

${root} .loading {
  position: absolute;
  ${everywhere}
  z-index: 999;
  display: flex;
  align-items: center;
  justify-content: center;
  padding: 24px;
  background: rgba(255, 255, 255, 0.86);
  /* Not blurred: that takes a tenth of the time in which workbooks open. */
}
${dark} .loading { background: rgba(15, 23, 42, 0.86); }
${root} .loading-card { display: flex; align-items: center; width: 100%; max-width: 460px; }
${root} .loading-brand {
  display: flex;
  flex: none;
  align-items: center;
  justify-content: center;
  width: 78px;
  height: 78px;
  margin-right: 18px;
  border-radius: 18px;
  background: #107c41;
  color: #ffffff;
  font-weight: 700;
}
${root} .loading-copy { flex: 1 1 auto; min-width: 0; }
${root} .loading-copy p { margin: 4px 0 0; font-size: 13px; }
${root} .loading-kicker { display: block; font-size: 11px; letter-spacing: 0.08em; text-transform: uppercase; }
${root} .loading-spinner {
  flex: none;
  width: 28px;
  height: 28px;
  margin-left: 12px;
  border: 3px solid rgba(33, 163, 102, 0.25);
  border-top-color: #21a366;
  border-radius: 50%;
  animation: paxel-spreadsheet-loading-spin 0.8s linear infinite;
}
@keyframes paxel-spreadsheet-loading-spin { to { transform: rotate(360deg); } }

${root} .error {
  position: absolute;
  top: 50%;
  left: 50%;
  z-index: 1000;
  width: max-content;
  max-width: min(520px, calc(100% - 48px));
  padding: 16px 20px;
  border-radius: 12px;
  background: #fef2f2;
  color: #991b1b;
  transform: translate(-50%, -50%);
}
${dark} .error { background: #450a0a; color: #fecaca; }

${root} .excel-image-lightbox {
  position: absolute;
  ${everywhere}
  z-index: 1200;
  display: flex;
  align-items: center;
  justify-content: center;
  padding: clamp(16px, 4vw, 48px);
  background: rgba(15, 23, 42, 0.78);
  opacity: 0;
  visibility: hidden;
  pointer-events: none;
  transition: opacity 0.18s, visibility 0.18s;
}
${root} .excel-image-lightbox[data-open="true"] {
  opacity: 1;
  visibility: visible;
  pointer-events: auto;
  transition-property: opacity;
}
${root} .excel-image-lightbox img {
  max-width: 100%;
  max-height: 100%;
  object-fit: contain;
  transform: scale(0.985);
  transition: transform 0.18s;
}
${root} .excel-image-lightbox[data-open="true"] img { transform: none; }
${root} .excel-image-lightbox button {
  position: absolute;
  top: 16px;
  right: 16px;
  width: 40px;
  height: 40px;
  border: 0;
  border-radius: 50%;
  background: rgba(255, 255, 255, 0.92);
  color: #202124;
  font-size: 22px;
  line-height: 1;
  cursor: pointer;
}
${root} .excel-image-lightbox button:hover { transform: scale(1.04); }
${root} .excel-image-lightbox button:focus-visible { outline: 3px solid #21a366; }

@media (max-width: 720px) {
  ${root} .toolbar { flex-direction: column; align-items: stretch; }
  ${root} .summary { max-width: 100%; margin: 6px 0 0; white-space: normal; }
  ${root} .sheet-loading { right: 12px; bottom: 58px; left: 12px; }
  ${root} .loading-card { flex-direction: column; text-align: center; }
  ${root} .loading-brand { margin: 0 0 12px; }
  ${root} .loading-spinner { margin: 12px 0 0; }
  ${root} .excel-image-lightbox button { top: 12px; right: 12px; }
}
@media (prefers-reduced-motion: reduce) {
  ${root} .excel-image-lightbox, ${root} .excel-image-lightbox img { transition: none; }
}
`
