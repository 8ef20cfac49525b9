// The looks of the view: how the worker's markup lies on a slide, the viewer's own elements, the shell, and paper.

const all = 'top: 0; right: 0; bottom: 0; left: 0;'
/** Room between slides, in pixels of a slide. */
export const slideGap = 50

/**
 * Stands before each selector for the worker's markup. Names as common as `.slide`, `.block` or
 * `.content`, and the bare `table`, `td` and `img`, would otherwise reach into the page around the
 * viewer. A new rule for that markup needs the prefix as well.
 */
const slideMarkup = '.korvel-pptx-content'

/** Three bars in the middle: here is a chart that can't be drawn. */
const chartSign = [
  [-16, 20],
  [0, 36],
  [16, 28],
]
  .map(
    ([x, height]) =>
      `linear-gradient(rgba(127, 127, 127, .4) 0 0) calc(50% + ${x}px) calc(50% - ${height / 2}px) / 12px ${height}px no-repeat`,
  )
  .join(', ')

/** Large bullets reach into the lines around them instead of moving these apart. */
const bulletStyle = `
${slideMarkup} .pptx-bullet { flex: none; white-space: pre; line-height: 0; }
${slideMarkup} .pptx-bullet img { height: 1em; margin-block-start: -1em; }
${slideMarkup} [style*='writing-mode']:not([style*='sideways']) .pptx-bullet img { margin-block-start: -.5em; margin-block-end: -.5em; }`

/** Part of the contract with the worker, whose markup brings positions, sizes and letters but no layout of its own. */
const slideStyle = `
${slideMarkup} .slide {
  position: relative;
  overflow: hidden;
  color: #000;
  background: #fff;
  font-size: 0;
  text-align: left;
  color-scheme: only light;
  forced-color-adjust: none;
}
${slideMarkup} .slide-background,
${slideMarkup} .pptx-backdrop,
${slideMarkup} .pptx-master-layer,
${slideMarkup} .pptx-layout-layer { position: absolute; ${all} }
${slideMarkup} .slide-background { overflow: hidden; }
${slideMarkup} .block { position: absolute; box-sizing: border-box; }
${slideMarkup} svg.drawing { position: absolute; top: 0; left: 0; overflow: visible; }
${slideMarkup} .pptx-filter { position: absolute; }
${slideMarkup} .pptx-picture { position: absolute; ${all} overflow: hidden; }
${slideMarkup} .pptx-picture img { position: absolute; display: block; max-width: none; max-height: none; object-fit: fill; }

${slideMarkup} .content { position: absolute; box-sizing: border-box; display: flex; flex-direction: column; }
${slideMarkup} .v-up { justify-content: flex-start; }
${slideMarkup} .v-mid { justify-content: center; }
${slideMarkup} .v-down { justify-content: flex-end; }
${slideMarkup} .slide-prgrph { display: flex; flex: none; align-items: baseline; box-sizing: border-box; inline-size: 100%; }
${slideMarkup} .pptx-text { flex: 1 1 0; min-width: 0; white-space: pre-wrap; overflow-wrap: break-word; tab-size: 96px; }
${slideMarkup} [data-pptx-wrap='none'] .pptx-text { flex: none; white-space: pre; }
${slideMarkup} .pptx-centered { display: grid; grid-template-columns: fit-content(100%); justify-content: center; }
${slideMarkup} .pptx-centered.v-mid { align-content: center; }
${slideMarkup} .pptx-centered.v-down { align-content: end; }
${slideMarkup} .pptx-columns { display: block; column-fill: auto; }
${bulletStyle}
${slideMarkup} .pptx-marker { flex: none; }
${slideMarkup} .pregraph-ltr { direction: ltr; }
${slideMarkup} .pregraph-rtl { direction: rtl; }
${slideMarkup} .h-left, ${slideMarkup} .h-right-rtl { justify-content: flex-start; text-align: start; }
${slideMarkup} .h-right, ${slideMarkup} .h-left-rtl { justify-content: flex-end; text-align: end; }
${slideMarkup} .h-mid { justify-content: center; text-align: center; }
${slideMarkup} .h-just, ${slideMarkup} .h-dist { text-align: justify; }
${slideMarkup} .h-mid > .pptx-bullet + .pptx-text, ${slideMarkup} .h-mid > .pptx-marker + .pptx-text { flex: 0 1 auto; }

${slideMarkup} .pptx-chart { border: 1px dashed rgba(127, 127, 127, .5); background: ${chartSign}; }

${slideMarkup} table { position: absolute; table-layout: fixed; border-collapse: collapse; box-sizing: border-box; }
${slideMarkup} td { box-sizing: border-box; min-width: 0; padding: 0; vertical-align: top; }
${slideMarkup} .pptx-table-cell-content { box-sizing: border-box; display: flex; flex-direction: column; }
`

/**
 * The content is absolute and gives the scale box no height, so that has to be set from outside.
 * Its origin at the top left is what the slideshow's translate and scale count from. Strict
 * containment keeps a slot from growing with its slide: without --korvel-pptx-slide-height it
 * would collapse. Slots of 540 pixels start 540 + 50 = 590 apart, and three of them take 3 * 540 +
 * 2 * 50 = 1720, as the last has no margin. The error rule needs !important to win over inline
 * styles and over the longer selectors above.
 */
export const viewerStyle = `${slideStyle}
.korvel-pptx-scale-box { position: relative; box-sizing: border-box; min-width: 0; margin: 0 auto; }
.korvel-pptx-content {
  position: absolute;
  top: 0;
  left: 0;
  box-sizing: border-box;
  transform-origin: 0 0;
}
.korvel-pptx-slide-slot {
  position: relative;
  box-sizing: border-box;
  height: var(--korvel-pptx-slide-height);
  contain: strict;
  content-visibility: auto;
  margin-bottom: ${slideGap}px;
  background: #fff;
  box-shadow: 0 2px 12px rgba(15, 23, 42, .18);
}
.korvel-pptx-slide-slot:last-child { margin-bottom: 0; }
.korvel-pptx-slide-text {
  position: absolute;
  ${all}
  overflow: hidden;
  color: transparent;
  font-size: 12px;
  white-space: pre-line;
}
.korvel-pptx-slide-error { display: flex !important; align-items: center; justify-content: center; background: #fff7ed !important; }
.korvel-pptx-slide-error-card {
  max-width: 70%;
  padding: 24px;
  border: 1px solid #fdba74;
  border-radius: 12px;
  background: #fff;
  color: #1f2d3b;
  font: 14px/1.5 system-ui, sans-serif;
  text-align: center;
}
.korvel-pptx-slide-error-card strong { display: block; margin-bottom: 10px; font-size: 18px; }
.korvel-pptx-thumbnail { display: block; width: 960px; max-width: 100%; height: auto; margin: 0 auto; }
`

/**
 * The overlay's class and the stem of its parts' names. buildOverlay writes the same stem into the
 * elements and adds -stage, -counter, -hint and -exit, so a change here must be made there too.
 */
const slideshow = '.korvel-pptx-presentation'
/**
 * Shared by counter, hint and exit button; each adds its own corner. None has a z-index: they lie
 * above the slide because buildOverlay appends them after the stage.
 */
const chrome = 'position: absolute; color: #fff; font-family: system-ui, sans-serif;'
/** Behind white signs; they may lie on black as well as on a white slide. */
const chromeSurface = 'rgba(90, 90, 90, .65)'

/**
 * Width, height, margin, padding and border undo what browsers give a popover, which the overlay
 * becomes when full screen isn't granted. Slots are hidden unless markActive has marked them, and
 * without the hidden ones and the margins the marked slide starts at the content's origin, where
 * layOut expects it. Counter and hint let presses through, so a link beneath them still works. A
 * slide that turns from `none` to `block` starts its animation anew, hence the fade on each turn;
 * readers who ask for reduced motion get none.
 */
export const slideshowStyle = `
${slideshow} {
  position: fixed;
  ${all}
  width: auto;
  height: auto;
  margin: 0;
  padding: 0;
  border: 0;
  z-index: 2147483000;
  overflow: hidden;
  outline: none;
  background: #000;
  cursor: default;
  -webkit-user-select: none;
  user-select: none;
}
${slideshow}-stage { position: absolute; ${all} overflow: hidden; }
${slideshow}-stage > .korvel-pptx-scale-box { position: absolute; ${all} margin: 0; }
.is-presenting > .korvel-pptx-slide-slot { display: none; margin: 0; box-shadow: none; }
.is-presenting > .korvel-pptx-slide-slot.is-active-slide { display: block; }
${slideshow}-counter {
  ${chrome}
  right: 18px;
  bottom: 14px;
  padding: 4px 12px;
  border-radius: 999px;
  background: ${chromeSurface};
  font-size: 13px;
  pointer-events: none;
}
${slideshow}-hint {
  ${chrome}
  left: 18px;
  bottom: 14px;
  opacity: .55;
  font-size: 12px;
  text-shadow: 0 0 4px #000;
  pointer-events: none;
}
${slideshow}-exit {
  ${chrome}
  top: 14px;
  right: 14px;
  width: 34px;
  height: 34px;
  border: 0;
  border-radius: 50%;
  background: ${chromeSurface};
  font-size: 15px;
  cursor: pointer;
}
${slideshow}-exit:hover { background: rgb(120, 120, 120); }
${slideshow}-exit:focus-visible { outline: 2px solid #fff; outline-offset: 2px; }
@media (prefers-reduced-motion: no-preference) {
  .is-presenting > .is-active-slide { animation: korvel-pptx-slide-in 140ms ease-out; }
}
@keyframes korvel-pptx-slide-in { from { opacity: .35; } }
`

/**
 * Used twice, as a selector and a media query can't share one rule: for the dark theme, and for
 * the system theme when the system is dark. It covers the same four variables that the shell sets
 * for light; one missing here would keep its light value.
 */
const dark = `
  --pptx-background: #101820;
  --pptx-text: #e5eef8;
  --pptx-panel: #1c2936;
  --pptx-edge: rgba(148, 163, 184, .28);
`
const shell = '.pptx-viewer-shell'

/**
 * Light is the default: without a data-viewer-theme of dark or system on an ancestor, its values
 * stay. The dark selectors are more specific, so they win over it. --pptx-surround prefers a
 * background handed in by the surroundings and falls back to the theme's. The render surface
 * paints it as a filled border image, which lies over any background of that element. The notice
 * and the button take their colors from the shell's variables and so must lie inside it. Their
 * display: flex would defeat the hidden attribute, hence the rule for [hidden].
 */
export const shellStyle = `
${shell} {
  --pptx-background: #eef3f8;
  --pptx-text: #1f2d3b;
  --pptx-panel: #fff;
  --pptx-edge: rgba(20, 35, 53, .12);
  position: relative;
  box-sizing: border-box;
  padding: 0 20px;
  --pptx-surround: var(--paxel-render-surface-background, var(--pptx-background));
  background: var(--pptx-surround);
  color: var(--pptx-text);
  font-family: Aptos, "Segoe UI", "PingFang SC", "Microsoft YaHei", sans-serif;
}
[data-viewer-theme="dark"] ${shell} { ${dark} }
@media (prefers-color-scheme: dark) {
  [data-viewer-theme="system"] ${shell} { ${dark} }
}
.pptx-render-surface {
  box-sizing: border-box;
  padding: 24px 0;
  border-image: linear-gradient(var(--pptx-surround), var(--pptx-surround)) fill 0;
}
@media (max-width: 600px) {
  ${shell} { padding: 0 8px; }
  .pptx-render-surface { padding: 8px 0; }
}
.pptx-loading, .pptx-slideshow-button {
  position: sticky;
  top: 12px;
  z-index: 3;
  display: flex;
  align-items: center;
  width: max-content;
  padding: 8px 14px;
  border: 1px solid var(--pptx-edge);
  border-radius: 999px;
  background: var(--pptx-panel);
  color: inherit;
  font-size: 13px;
}
.pptx-loading { margin: 0 auto 12px; }
.pptx-loading-dot { width: 9px; height: 9px; margin-right: 8px; border-radius: 50%; background: #22c55e; }
.pptx-slideshow-button { float: right; z-index: 4; margin-bottom: 12px; font-family: inherit; cursor: pointer; }
.pptx-slideshow-button:hover, .pptx-slideshow-button:focus-visible { border-color: currentColor; }
.pptx-loading[hidden], .pptx-slideshow-button[hidden] { display: none; }
.pptx-slideshow-button > * { margin-right: 6px; }
.pptx-slideshow-button-key { margin-right: 0; opacity: .6; font-size: 11px; }
`
