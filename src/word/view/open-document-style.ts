/**
 * Supplies the styles of the OpenDocument view as one text. The dark rules are written once and
 * used twice: for a view marked dark, and within a media query for one that follows the system.
 * The viewer's background can be set from outside through a custom property, with a colour for
 * each theme as fallback.
 */
const surface = (fallback: string) => `var(--paxel-render-surface-background, ${fallback})`

/**
 * `theme` is a selector for an ancestor of the viewer. It also makes these rules more specific
 * than the light ones, so they win.
 */
const dark = (theme: string) => `
${theme} .odf-viewer { background: ${surface('#0d1117')}; color: #e6edf3; }
${theme} .odf-page { background: #161b22; color: inherit; box-shadow: 0 0 0 1px rgba(255, 255, 255, 0.08); }
`

export const openDocumentStyle = `
.odf-viewer { box-sizing: border-box; min-height: 100%; padding: 28px; overflow: auto; background: ${surface('#dfe5eb')}; }
.odf-shell { max-width: 980px; margin: 0 auto; }
.odf-page {
  position: relative;
  box-sizing: border-box;
  min-height: 360px;
  margin: 0 auto 18px;
  padding: 42px 48px;
  border-radius: 4px;
  background: white;
  color: #1f2937;
  box-shadow: 0 6px 24px rgba(15, 23, 42, 0.1);
}
.odf-part { content-visibility: auto; }
.odf-page p { margin: 0 0 12px; font-size: 15px; line-height: 1.85; white-space: pre-wrap; overflow-wrap: anywhere; }
${dark('[data-viewer-theme="dark"]')}
@media (prefers-color-scheme: dark) {${dark('[data-viewer-theme="system"]')}}
@media (max-width: 720px) {
  .odf-viewer { padding: 14px; }
  .odf-page { padding: 28px 24px; }
}
`
