/**
 * Holds the style sheet that the picture view adds beside its elements. The view scrolls, and the
 * stage in it is at least as large but grows with the picture, so a small one is centred and a
 * large one can be scrolled to its edges. The picture has no maximum width, since the zoom sets
 * its size inline. Paddings of 24px on two sides make up the 48 that the zoom leaves free when it
 * fits. This dark background serves both the dark theme and the system theme on a dark system. A
 * closing lightbox stays visible for .18s while it fades.
 */
const dark = 'background: var(--paxel-render-surface-background, #111b24);'

/** How a picture stands in its view, and the larger one over it. */
export const imageViewerCss = `
.image-viewer {
  box-sizing: border-box;
  width: 100%;
  height: 100%;
  overflow: auto;
  background: var(--paxel-render-surface-background, #eef1f5);
}
[data-viewer-theme="dark"] .image-viewer { ${dark} }
@media (prefers-color-scheme: dark) {
  [data-viewer-theme="system"] .image-viewer { ${dark} }
}
.image-stage {
  box-sizing: border-box;
  display: flex;
  align-items: center;
  justify-content: center;
  width: max-content;
  min-width: 100%;
  min-height: 100%;
  padding: 24px;
}
.image-sheet > img {
  display: block;
  flex: none;
  max-width: none;
  background: #fff;
  box-shadow: 0 8px 28px rgba(15, 23, 42, .18);
  cursor: zoom-in;
}
.image-sheet > img:focus-visible { outline: 3px solid #21a366; outline-offset: 4px; }
.image-lightbox {
  position: absolute;
  top: 0;
  right: 0;
  bottom: 0;
  left: 0;
  z-index: 40;
  box-sizing: border-box;
  display: flex;
  align-items: center;
  justify-content: center;
  padding: 40px;
  background: rgba(8, 12, 18, .86);
  opacity: 0;
  visibility: hidden;
  pointer-events: none;
  transition: opacity .18s, visibility 0s .18s;
}
/* Visible at once, since only then it takes the focus. */
.image-lightbox[data-open="true"] { opacity: 1; visibility: visible; pointer-events: auto; transition: opacity .18s; }
.image-lightbox img {
  max-width: 100%;
  max-height: 100%;
  object-fit: contain;
  transform: scale(.985);
  transition: transform .18s;
}
.image-lightbox[data-open="true"] img { transform: none; }
.image-lightbox button {
  position: absolute;
  top: 16px;
  right: 16px;
  width: 40px;
  height: 40px;
  padding: 0;
  border: 0;
  border-radius: 50%;
  background: rgba(255, 255, 255, .16);
  color: #fff;
  font: 24px/40px system-ui, sans-serif;
  cursor: pointer;
}
.image-lightbox button:hover { background: rgba(255, 255, 255, .28); }
.image-lightbox button:focus-visible { outline: 2px solid #fff; outline-offset: 2px; }
@media (max-width: 767px) {
  .image-stage { padding: 12px; }
  .image-lightbox { padding: 16px; }
  .image-lightbox button { top: 12px; right: 12px; }
}
@media (prefers-reduced-motion: reduce) {
  .image-lightbox, .image-lightbox img { transition: none; }
}
`
