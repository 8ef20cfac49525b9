// The looks of the view around the slides. What a slide shows is never recoloured.

const dark = `
  --ppt-binary-background: #101820;
  --ppt-binary-text: #e5eef8;
  --ppt-binary-panel: #1c2936;
`
/**
 * The selectors below share this name, which has to match the class that createSurroundings gives
 * the outermost element, or the rules miss it.
 */
const shell = '.ppt-binary-shell'

/**
 * The dark rules win over the light colours by their extra attribute selector, not by their place,
 * and replace just the three variables. A hidden notice needs its own rule because display: flex
 * would otherwise override the hidden attribute. The narrow-screen rules weigh the same as those
 * they change, so they must come after them: at 640px or less the shell's padding drops from 22px
 * 20px to 14px 10px. The last page still keeps its zero margin there, since :last-child weighs
 * more.
 */
export const viewStyle = `
${shell} {
  --ppt-binary-background: #eef3f8;
  --ppt-binary-text: #1f2d3b;
  --ppt-binary-panel: #fff;
  box-sizing: border-box;
  min-width: max-content;
  min-height: 100%;
  padding: 22px 20px;
  background: var(--paxel-render-surface-background, var(--ppt-binary-background));
  color: var(--ppt-binary-text);
  font: 13px/1.5 system-ui, "PingFang SC", "Microsoft YaHei", sans-serif;
}
[data-viewer-theme="dark"] ${shell} { ${dark} }
@media (prefers-color-scheme: dark) {
  [data-viewer-theme="system"] ${shell} { ${dark} }
}
.ppt-binary-loading {
  position: sticky;
  top: 12px;
  left: 0;
  display: flex;
  align-items: center;
  width: max-content;
  margin: 0 auto;
  padding: 8px 14px;
  border-radius: 999px;
  background: var(--ppt-binary-panel);
}
.ppt-binary-loading[hidden] { display: none; }
.ppt-binary-loading-dot { width: 9px; height: 9px; margin-right: 8px; border-radius: 50%; background: #22c55e; }
/* Before the first slide is drawn, nothing of the pages has its size yet. */
${shell}[aria-busy="true"] .ppt-binary-mount { height: 0; overflow: hidden; visibility: hidden; }
.ppt-binary-page {
  position: relative;
  overflow: hidden;
  margin: 0 auto 22px;
  background: #fff;
  box-shadow: 0 2px 12px rgba(15, 23, 42, .18);
  color-scheme: only light;
  forced-color-adjust: none;
}
.ppt-binary-page:last-child { margin-bottom: 0; }
/* A page is as large as it is zoomed, whatever the picture on it measures. */
.ppt-binary-page > canvas[data-slide-index] { display: block; width: 100% !important; height: 100% !important; }
.ppt-binary-page-error {
  position: absolute;
  top: 0;
  left: 0;
  display: flex;
  align-items: center;
  justify-content: center;
  width: 100%;
  height: 100%;
  background: #fff7ed;
  color: #1f2d3b;
  text-align: center;
}
@media (max-width: 640px) {
  ${shell} { padding: 14px 10px; }
  .ppt-binary-page { margin-bottom: 14px; }
}
`
