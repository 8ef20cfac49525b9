/**
 * Holds the mask designer's stylesheet as one string, which installStyle writes into a single
 * style element for each document or shadow root. The layer has no height, so the toolbar fixed to
 * its lower edge grows upward over the pages without shifting them. Layer and canvases let
 * pointers through to the pages, and covers, stamps and the toolbar take them back for themselves.
 * A canvas takes them just while it carries is-armed, the class that the drawing code also tests
 * before it starts a cover.
 */
const all = 'top: 0; right: 0; bottom: 0; left: 0;'

/**
 * The layer's z-index is one above the canvas's, which keeps the toolbar within reach over an
 * armed page. Without touch-action: none the browser could take a touch drag for scrolling and
 * break it off with pointercancel.
 */
export const maskDesignerStyle = `
.qv-print-mask-layer { position: sticky; bottom: 16px; left: 0; z-index: 2147483001; height: 0; pointer-events: none; }
.qv-print-mask-canvas { position: absolute; ${all} z-index: 2147483000; pointer-events: none; }
.qv-print-mask-canvas.is-armed { pointer-events: auto; cursor: crosshair; touch-action: none; }
.qv-print-mask-block { position: absolute; box-sizing: border-box; background: #000; pointer-events: auto; }
.qv-print-mask-block-remove {
  position: absolute;
  top: -8px;
  right: -8px;
  width: 18px;
  height: 18px;
  padding: 0;
  border: 1px solid #fff;
  border-radius: 50%;
  background: #b42318;
  color: #fff;
  font: 700 13px/1 system-ui, sans-serif;
  cursor: pointer;
}
.qv-print-stamp {
  position: absolute;
  box-sizing: border-box;
  outline: 1px dashed #16774c;
  border-radius: 4px;
  transform-origin: center;
  pointer-events: auto;
  touch-action: none;
  cursor: move;
}
.qv-print-stamp > img {
  display: block;
  width: 100%;
  max-width: none;
  height: 100%;
  object-fit: contain;
  pointer-events: none;
  -webkit-user-select: none;
  user-select: none;
}
.qv-print-stamp-resize {
  position: absolute;
  right: -7px;
  bottom: -7px;
  width: 15px;
  height: 15px;
  border: 1px solid #fff;
  border-radius: 3px;
  background: #16774c;
  touch-action: none;
  cursor: nwse-resize;
}
.qv-print-stamp-input { display: none; }
.qv-print-mask-toolbar {
  position: absolute;
  bottom: 0;
  left: 50%;
  display: flex;
  flex-wrap: wrap;
  align-items: center;
  justify-content: center;
  box-sizing: border-box;
  width: max-content;
  max-width: calc(100% - 24px);
  padding: 8px 14px;
  border: 1px solid rgba(20, 35, 53, .14);
  border-radius: 24px;
  background: #fff;
  box-shadow: 0 8px 28px rgba(15, 23, 42, .22);
  color: #172033;
  font: 13px/1.4 system-ui, -apple-system, "Segoe UI", sans-serif;
  pointer-events: auto;
  transform: translateX(-50%);
}
.qv-print-mask-toolbar > * { margin: 3px; }
.qv-print-mask-toolbar > button {
  min-width: 42px;
  min-height: 30px;
  padding: 0 12px;
  border: 1px solid transparent;
  border-radius: 15px;
  background: #eef2f5;
  color: inherit;
  font: inherit;
  cursor: pointer;
}
.qv-print-mask-toolbar > button:hover, .qv-print-mask-toolbar > .is-active { background: #d8f0e4; color: #0f5f3b; }
.qv-print-mask-toolbar > button:focus-visible { outline: 2px solid #16774c; outline-offset: 1px; }
.qv-print-mask-toolbar > .primary { background: #16774c; color: #fff; }
.qv-print-mask-toolbar > .primary:hover { background: #0f5f3b; color: #fff; }
`
