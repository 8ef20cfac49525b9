/** The toolbar and the navigation pane, whose colours the shell sets. Edges and margins stand in for newer shorthands. */
export const controlsStyle = `
.pdf-toolbar, .pdf-nav-pane {
  background: var(--pdf-chrome-bg);
  color: var(--pdf-chrome-text);
  font: 13px/1.4 system-ui, -apple-system, "Segoe UI", sans-serif;
}
.pdf-toolbar {
  display: flex;
  flex: 0 0 auto;
  align-items: center;
  min-height: 44px;
  padding: 0 10px;
  border-bottom: 1px solid var(--pdf-chrome-border);
}
.pdf-toolbar > * { flex: 0 0 auto; margin-right: 12px; }
.pdf-toolbar-group { display: flex; align-items: center; }
.pdf-toolbar button, .pdf-nav-pane button {
  border: 0;
  background: transparent;
  color: inherit;
  font: inherit;
  cursor: pointer;
}
.pdf-icon-button, .pdf-scale-button { height: 30px; border-radius: 7px; }
.pdf-icon-button { width: 30px; padding: 0; font-size: 17px; line-height: 1; }
.pdf-scale-button { min-width: 58px; padding: 0 6px; }
.pdf-toolbar button:hover, .pdf-nav-pane button:hover { background: var(--pdf-chrome-hover); }
.pdf-toolbar button:disabled { background: transparent; opacity: .35; cursor: default; }
.pdf-icon-button--active { color: var(--pdf-chrome-active); }
.pdf-page-meter, .pdf-rotation-meter { min-width: 44px; text-align: center; color: var(--pdf-chrome-muted); }
.pdf-page-meter strong { margin-right: 4px; color: var(--pdf-chrome-text); }
.pdf-panel-icon {
  display: inline-block;
  width: 16px;
  height: 13px;
  border: 1.5px solid currentColor;
  border-left-width: 6px;
  border-radius: 3px;
}

.pdf-nav-pane {
  display: flex;
  flex-direction: column;
  min-width: 0;
  min-height: 0;
  border-right: 1px solid var(--pdf-chrome-border);
}
.pdf-nav-head { display: flex; justify-content: space-between; padding: 10px 12px 6px; }
.pdf-nav-head strong { font-weight: 400; color: var(--pdf-chrome-muted); }
.pdf-nav-tabs { display: flex; padding: 0 8px 8px; }
.pdf-nav-tabs button { flex: 1 1 0; padding: 5px 0; border-radius: 7px; }
.pdf-nav-tabs .active { background: var(--pdf-chrome-hover); color: var(--pdf-chrome-active); }
.pdf-page-list, .pdf-outline-list { flex: 1 1 auto; min-height: 0; padding: 0 8px 12px; overflow-y: auto; }
.pdf-page-button, .pdf-outline-button {
  display: flex;
  align-items: center;
  width: 100%;
  padding: 6px;
  border-radius: 7px;
  text-align: left;
}
.pdf-nav-pane .pdf-page-button--active { background: var(--pdf-chrome-hover); color: var(--pdf-chrome-active); }
.pdf-page-thumb { flex: 0 0 auto; min-width: 28px; color: var(--pdf-chrome-muted); text-align: center; }
.pdf-page-label { overflow: hidden; margin-left: 8px; text-overflow: ellipsis; white-space: nowrap; }
.pdf-page-button--with-thumbnail { display: grid; grid-template-columns: 52px minmax(0, 1fr); min-height: 74px; }
.pdf-page-thumb--thumbnail {
  display: flex;
  align-items: center;
  justify-content: center;
  width: 46px;
  height: 60px;
  overflow: hidden;
  background: #ffffff;
  color: #607282;
  box-shadow: 0 0 0 1px var(--pdf-chrome-border);
}
.pdf-page-thumb--thumbnail img { max-width: 100%; max-height: 100%; object-fit: contain; }
.pdf-outline-button { padding-left: calc(4px + 14px * var(--outline-depth, 0)); }
.pdf-outline-toggle { flex: 0 0 auto; width: 18px; text-align: center; }
.pdf-outline-toggle::before { content: "▸"; display: inline-block; }
.pdf-outline-toggle--open::before { transform: rotate(90deg); }
.pdf-outline-toggle--empty::before { content: ""; }
.pdf-outline-title { overflow-wrap: anywhere; }
.pdf-outline-empty { padding: 16px 8px; color: var(--pdf-chrome-muted); }

.pdf-shell--compact .pdf-toolbar { overflow-x: auto; padding: 0 6px; }
.pdf-shell--compact .pdf-toolbar > * { margin-right: 6px; }
.pdf-shell--compact .pdf-icon-button { width: 26px; height: 26px; }
.pdf-shell--compact .pdf-scale-button { width: 54px; min-width: 54px; height: 26px; }
.pdf-shell--compact .pdf-content { grid-template-columns: minmax(0, 1fr); }
.pdf-shell--compact .pdf-nav-pane {
  position: absolute;
  top: 0;
  bottom: 0;
  left: 0;
  z-index: 30;
  width: min(82vw, 280px);
  max-width: calc(100% - 52px);
  box-shadow: 8px 0 24px rgba(15, 23, 42, .18);
}
.pdf-shell--compact .pdfViewer { padding: 12px 8px 22px; }
`
