// The shell's look. Theme and density are two attributes of the shell; every size and colour is a custom property that
// an embedding page may set. Gaps are margins and edges are named one by one: the oldest web views know no more.

const dark = `
  color-scheme: dark;
  --paxel-bg: #0f1720;
  --paxel-content-bg: #111b24;
  --paxel-text: #e5eef8;
  --paxel-muted: #cbd5e1;
  --paxel-border: rgba(148, 163, 184, .18);
  --paxel-toolbar-bg: rgba(15, 23, 42, .9);
  --paxel-toolbar-border: rgba(148, 163, 184, .18);
  --paxel-group-bg: rgba(148, 163, 184, .1);
  --paxel-group-border: rgba(148, 163, 184, .16);
  --paxel-button-color: #d7dee8;
  --paxel-button-hover-bg: rgba(45, 212, 191, .14);
  --paxel-button-hover-color: #5eead4;
  --paxel-button-disabled-color: #64748b;
  --paxel-input-bg: rgba(15, 23, 42, .78);
  --paxel-input-color: #f8fafc;
`

/**
 * Used by both `:host` and the shell. Layout and paint containment make the element the containing
 * block of its fixed descendants and clip what reaches beyond it: this is what keeps the print
 * panel's `position: fixed` within the shell instead of the browser window. Style containment
 * keeps CSS counters from leaking out. Size containment is left out, so contents still count
 * towards the element's size.
 */
const isolated = 'contain: layout paint style;'
/**
 * Shared by the toolbar's buttons and the read-only zoom meter. `font: inherit` has to stay above
 * the size, weight and line height, because the shorthand resets all three. Rules that include
 * this block put their own declarations after it, and the later one wins within a rule: the
 * read-only meter thus turns `cursor: pointer` back into `default`.
 */
const buttonLook = `
  box-sizing: border-box;
  border: 0;
  background: transparent;
  color: var(--paxel-button-color);
  font: inherit;
  font-size: 12px;
  font-weight: 800;
  line-height: 1;
  white-space: nowrap;
  cursor: pointer;
`

/**
 * Light colours and regular sizes are the defaults on `.paxel-web-shell`. The dark block sets only
 * colours and the compact block only sizes, so the two combine freely; a theme that is neither
 * `dark` nor `system` stays light. The floating toolbar points the button and search variables at
 * their `--paxel-floating-*` values, so the rules that read them need no second version: a compact
 * button is 26px high in the top bar and 28px when floating. `[hidden]` needs `!important`, as the
 * `display: flex` of several parts would otherwise show them.
 */
export const shellStyle = `
:host {
  display: block;
  box-sizing: border-box;
  width: 100%;
  height: 100%;
  min-width: 0;
  min-height: 0;
  ${isolated}
}
.paxel-web-shell, .paxel-web-shell * { box-sizing: border-box; }
.paxel-web-shell {
  --paxel-bg: transparent;
  --paxel-content-bg: transparent;
  --paxel-text: #172033;
  --paxel-muted: #607282;
  --paxel-font: 14px/1.45 system-ui, -apple-system, BlinkMacSystemFont, "Segoe UI", sans-serif;
  --paxel-border: rgba(20, 35, 53, .08);
  --paxel-toolbar-bg: rgba(255, 255, 255, .92);
  --paxel-toolbar-border: rgba(20, 35, 53, .06);
  --paxel-toolbar-shadow: 0 18px 44px rgba(15, 23, 42, .16);
  --paxel-toolbar-radius: 999px;
  --paxel-toolbar-gap: 6px;
  --paxel-toolbar-min-height: 45px;
  --paxel-toolbar-padding: 6px 10px;
  --paxel-toolbar-floating-min-height: 42px;
  --paxel-toolbar-floating-padding: 6px;
  --paxel-toolbar-floating-offset: 16px;
  --paxel-group-bg: rgba(20, 35, 53, .035);
  --paxel-group-border: rgba(20, 35, 53, .08);
  --paxel-group-gap: 2px;
  --paxel-group-padding: 2px;
  --paxel-button-color: #40546a;
  --paxel-button-hover-bg: rgba(33, 163, 102, .1);
  --paxel-button-hover-color: #16774c;
  --paxel-button-disabled-color: #aab5c0;
  --paxel-button-radius: 8px;
  --paxel-button-min-width: 42px;
  --paxel-button-height: 30px;
  --paxel-button-padding: 0 10px;
  --paxel-icon-button-size: 30px;
  --paxel-zoom-meter-min-width: 48px;
  --paxel-zoom-meter-padding: 0 8px;
  --paxel-floating-button-min-width: 48px;
  --paxel-floating-button-height: 32px;
  --paxel-floating-icon-button-size: 32px;
  --paxel-floating-zoom-meter-min-width: 54px;
  --paxel-search-input-height: 30px;
  --paxel-search-input-padding: 0 10px;
  --paxel-search-button-min-width: 32px;
  --paxel-search-button-padding: 0 8px;
  --paxel-search-count-min-width: 42px;
  --paxel-floating-search-input-height: 32px;
  --paxel-focus-ring: rgba(31, 157, 103, .22);
  --paxel-z-toolbar: 20;
  --paxel-z-floating-toolbar: 30;
  position: relative;
  display: flex;
  flex-direction: column;
  width: 100%;
  height: 100%;
  overflow: hidden;
  ${isolated}
  background: var(--paxel-render-surface-background, var(--paxel-bg));
  color: var(--paxel-text);
  font: var(--paxel-font);
  letter-spacing: normal;
}
.paxel-web-shell[data-viewer-theme="dark"] {${dark}}
@media (prefers-color-scheme: dark) {
  .paxel-web-shell[data-viewer-theme="system"] {${dark}}
}
.paxel-web-shell[data-viewer-density="compact"] {
  --paxel-toolbar-gap: 3px;
  --paxel-toolbar-min-height: 34px;
  --paxel-toolbar-padding: 3px 5px;
  --paxel-toolbar-floating-min-height: 32px;
  --paxel-toolbar-floating-padding: 3px;
  --paxel-toolbar-floating-offset: 10px;
  --paxel-button-radius: 6px;
  --paxel-button-min-width: 34px;
  --paxel-button-height: 26px;
  --paxel-button-padding: 0 6px;
  --paxel-icon-button-size: 26px;
  --paxel-zoom-meter-min-width: 42px;
  --paxel-zoom-meter-padding: 0 5px;
  --paxel-floating-button-min-width: 38px;
  --paxel-floating-button-height: 28px;
  --paxel-floating-icon-button-size: 28px;
  --paxel-floating-zoom-meter-min-width: 46px;
  --paxel-search-input-height: 26px;
  --paxel-search-input-padding: 0 8px;
  --paxel-search-button-min-width: 28px;
  --paxel-search-button-padding: 0 6px;
  --paxel-search-count-min-width: 36px;
  --paxel-floating-search-input-height: 28px;
}

.paxel-web-content {
  position: relative;
  flex: 1 1 auto;
  min-width: 0;
  min-height: 0;
  overflow: auto;
  overscroll-behavior: contain;
  background: var(--paxel-render-surface-background, var(--paxel-content-bg));
}
.paxel-web-source-status {
  position: absolute;
  top: 0;
  right: 0;
  bottom: 0;
  left: 0;
  z-index: 10;
  display: flex;
  flex-direction: column;
  align-items: center;
  justify-content: center;
  padding: 24px;
  overflow: auto;
  background: var(--paxel-toolbar-bg);
  color: var(--paxel-text);
  text-align: center;
}
.paxel-web-source-status strong { font-size: 18px; }
.paxel-web-source-status p {
  max-width: 560px;
  margin: 0;
  white-space: pre-wrap;
  overflow-wrap: anywhere;
}
.paxel-web-source-status strong:not([hidden]) + p { margin-top: 12px; }

.paxel-web-toolbar {
  display: flex;
  flex: 0 0 auto;
  align-items: center;
  min-height: var(--paxel-toolbar-min-height);
  padding: var(--paxel-toolbar-padding);
  border-bottom: 1px solid var(--paxel-toolbar-border);
  background: var(--paxel-toolbar-bg);
  overflow-x: auto;
  z-index: var(--paxel-z-toolbar);
}
.paxel-web-toolbar[hidden], .paxel-web-shell [hidden] { display: none !important; }
.paxel-web-toolbar > * { flex: none; }
.paxel-web-toolbar > * + * { margin-inline-start: var(--paxel-toolbar-gap); }
/* Margins pack the controls: what doesn't fit can then be scrolled to from either end. */
.paxel-web-toolbar > :first-child { margin-inline-start: auto; }
.paxel-web-toolbar[data-toolbar-position="top-center"] > :last-child { margin-inline-end: auto; }
.paxel-web-toolbar[data-toolbar-position="bottom-right"] {
  position: absolute;
  right: calc(var(--paxel-toolbar-floating-offset) + env(safe-area-inset-right, 0px));
  bottom: calc(var(--paxel-toolbar-floating-offset) + env(safe-area-inset-bottom, 0px));
  flex-wrap: wrap;
  max-width: calc(100% - 32px);
  min-height: var(--paxel-toolbar-floating-min-height);
  padding: var(--paxel-toolbar-floating-padding);
  border: 1px solid var(--paxel-border);
  border-radius: min(var(--paxel-toolbar-radius), 24px);
  overflow: visible;
  box-shadow: var(--paxel-toolbar-shadow);
  -webkit-backdrop-filter: blur(16px);
  backdrop-filter: blur(16px);
  z-index: var(--paxel-z-floating-toolbar);
}
.paxel-web-toolbar-group {
  display: inline-flex;
  align-items: center;
  padding: var(--paxel-group-padding);
  border: 1px solid var(--paxel-group-border);
  border-radius: 999px;
  background: var(--paxel-group-bg);
}
.paxel-web-toolbar-group > * + * { margin-inline-start: var(--paxel-group-gap); }
.paxel-web-search > * + * { margin-inline-start: 4px; }

.paxel-web-toolbar button {
  ${buttonLook}
  min-width: var(--paxel-button-min-width);
  height: var(--paxel-button-height);
  padding: var(--paxel-button-padding);
  border-radius: var(--paxel-button-radius);
}
.paxel-web-toolbar button:hover:not(:disabled) {
  background: var(--paxel-button-hover-bg);
  color: var(--paxel-button-hover-color);
}
.paxel-web-toolbar button:focus-visible { outline: 2px solid var(--paxel-button-hover-color); outline-offset: 1px; }
.paxel-web-toolbar button:disabled { color: var(--paxel-button-disabled-color); cursor: not-allowed; }
.paxel-web-toolbar .paxel-web-icon-button {
  display: inline-flex;
  align-items: center;
  justify-content: center;
  width: var(--paxel-icon-button-size);
  min-width: var(--paxel-icon-button-size);
  padding: 0;
}
.paxel-web-icon-button svg {
  width: 15px;
  height: 15px;
  fill: none;
  stroke: currentColor;
  stroke-width: 2;
  stroke-linecap: round;
  stroke-linejoin: round;
}
.paxel-web-toolbar .paxel-web-zoom-meter {
  display: inline-flex;
  align-items: center;
  justify-content: center;
  min-width: var(--paxel-zoom-meter-min-width);
  height: var(--paxel-button-height);
  padding: var(--paxel-zoom-meter-padding);
  color: var(--paxel-button-color);
}
.paxel-web-zoom-meter--readonly { ${buttonLook} cursor: default; }

.paxel-web-print-menu { position: relative; display: inline-flex; justify-content: flex-end; }
.paxel-web-print-menu-panel {
  /* Fixed within the shell, it is not cut off by the scrolling toolbar. */
  position: fixed;
  margin-top: calc(var(--paxel-button-height) + 4px);
  z-index: 40;
  display: none;
  flex-direction: column;
  min-width: 118px;
  padding: 4px;
  border: 1px solid var(--paxel-group-border);
  border-radius: 10px;
  background: var(--paxel-toolbar-bg);
  box-shadow: var(--paxel-toolbar-shadow);
}
.paxel-web-print-menu[data-open="true"] .paxel-web-print-menu-panel { display: flex; }
.paxel-web-toolbar .paxel-web-print-menu-panel button { width: 100%; border-radius: 8px; text-align: start; }
.paxel-web-print-menu-panel button + button { margin-top: 2px; }
[data-toolbar-position="bottom-right"] .paxel-web-print-menu-panel {
  position: absolute;
  right: 0;
  bottom: calc(100% + 6px);
  margin-top: 0;
  z-index: 50;
}

.paxel-web-search input {
  width: 18vw;
  min-width: 128px;
  max-width: 220px;
  height: var(--paxel-search-input-height);
  padding: var(--paxel-search-input-padding);
  border: 0;
  border-radius: 999px;
  outline: none;
  background: var(--paxel-input-bg, transparent);
  color: var(--paxel-input-color, inherit);
  font: inherit;
  font-size: 12px;
  line-height: var(--paxel-search-input-height);
}
.paxel-web-search input::-webkit-search-cancel-button { display: none; }
.paxel-web-search input:focus { box-shadow: 0 0 0 2px var(--paxel-focus-ring); }
.paxel-web-toolbar .paxel-web-search button {
  flex: none;
  min-width: var(--paxel-search-button-min-width);
  height: var(--paxel-search-input-height);
  padding: var(--paxel-search-button-padding);
  border-radius: 999px;
}
.paxel-web-search-count {
  min-width: var(--paxel-search-count-min-width);
  color: var(--paxel-muted);
  font-size: 12px;
  font-weight: 800;
  line-height: var(--paxel-search-input-height);
  text-align: center;
  white-space: nowrap;
}

[data-toolbar-position="bottom-right"] {
  --paxel-button-min-width: var(--paxel-floating-button-min-width);
  --paxel-button-height: var(--paxel-floating-button-height);
  --paxel-button-radius: 999px;
  --paxel-icon-button-size: var(--paxel-floating-icon-button-size);
  --paxel-zoom-meter-min-width: var(--paxel-floating-zoom-meter-min-width);
  --paxel-search-input-height: var(--paxel-floating-search-input-height);
}
[data-toolbar-position="bottom-right"] .paxel-web-search { max-width: 100%; }
[data-toolbar-position="bottom-right"] .paxel-web-search input { width: max(18vw, 120px); min-width: 0; max-width: 190px; }

@media (max-width: 640px) {
  .paxel-web-print-menu-panel { right: 10px; }
  /* Above the toolbar and not its button, which may stand at the edge of the screen. */
  [data-toolbar-position="bottom-right"] .paxel-web-print-menu { position: static; }
  [data-toolbar-position="bottom-right"] .paxel-web-print-menu-panel {
    right: 10px;
    min-width: min(148px, calc(100vw - 32px));
  }
  .paxel-web-toolbar .paxel-web-search input { width: 120px; min-width: 0; max-width: none; }
}
`
