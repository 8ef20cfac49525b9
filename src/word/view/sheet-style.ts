// Styles of documents that are shown as white sheets: HTML, plain text and Word 97–2003.

/** How their text looks. */
export const wordBinaryBaseCss = `
.zelvo-root { box-sizing: border-box; max-width: 100%; padding: 24px; background: #fff; color: #111; font: 14px/1.6 -apple-system, BlinkMacSystemFont, "Segoe UI", sans-serif; }
.zelvo-root * { box-sizing: border-box; }
.zelvo-paragraph { margin: 0 0 8px; white-space: normal; word-break: break-word; overflow-wrap: anywhere; }
.zelvo-line-at-least span, .zelvo-line-at-least ins, .zelvo-line-at-least del { line-height: normal; }
.zelvo-paragraph:last-child { margin-bottom: 0; }
.zelvo-table { margin: 12px 0; border-collapse: collapse; border-spacing: 0; max-width: 100%; }
.zelvo-cell > .zelvo-table { margin-top: 0; margin-bottom: 0; }
.zelvo-cell { padding: 6px 8px; vertical-align: top; word-break: break-word; overflow-wrap: anywhere; }
.zelvo-link { color: #1a73e8; text-decoration: none; }
.zelvo-link:hover { text-decoration: underline; }
.zelvo-image { display: inline-block; vertical-align: middle; }
.zelvo-image-fallback { display: inline-flex; align-items: center; gap: 6px; }
.zelvo-attachment { display: inline-flex; align-items: center; gap: 6px; padding: 4px 8px; border: 1px solid #d0d7de; border-radius: 6px; background: #f6f8fa; color: #0969da; text-decoration: none; }
.zelvo-attachments { margin-top: 20px; padding-top: 12px; border-top: 1px solid #e5e7eb; }
.zelvo-attachments-title { font-weight: 600; margin-bottom: 8px; }
.zelvo-page-break { display: block; height: 0; border-top: 1px dashed #cbd5e1; margin: 16px 0; }
`

/** Old Word documents say how much room their text takes; what they don't say is none. */
export const binaryTextStyle = `
.zelvo-page .zelvo-root { font: 10pt/normal "Times New Roman", serif; }
.zelvo-page .zelvo-paragraph, .zelvo-page .zelvo-cell .zelvo-paragraph { margin: 0; white-space: pre-wrap; tab-size: 48px; }
/* Text without a colour is white on a dark fill, but not on a light one within it. */
.zelvo-page [style*="background"] { color: #111; }
/* Columns are often just as wide as their text, and the lines between them take none of that. */
.zelvo-page .zelvo-cell > .zelvo-paragraph { margin: 0 -0.6px; }
.zelvo-page .zelvo-cell > .zelvo-paragraph:first-child { --zelvo-before: 0; }
.zelvo-page .zelvo-cell > .zelvo-paragraph:last-child { --zelvo-after: 0; }
.zelvo-page .zelvo-table { margin: 0; }
/* Documents with narrower margins than ours have tables that reach into these. */
.zelvo-page .zelvo-part > .zelvo-table { max-width: calc(100% + 38px); }
.zelvo-page .zelvo-cell { padding: 0 var(--zelvo-gap, 7px); }
.zelvo-page .zelvo-image { vertical-align: baseline; }
.zelvo-page .zelvo-blank { border-bottom: 1px solid; line-height: 0; vertical-align: 0.1em; white-space: break-spaces; }
`

/**
 * Background of the desk around the sheets, for the stage and the zoom viewer that scrolls it, so
 * both must get the same fallback in each theme or a seam shows between them. The custom property
 * wins wherever it is set or inherited: surface('#111827') gives
 * var(--paxel-render-surface-background, #111827), and the dark grey shows only while the property
 * is unset. A set value therefore replaces the light #ececec and the dark #111827 alike, and has
 * to change with the theme itself. The fallback doesn't step in for a set value that is no valid
 * background; the desk is then transparent. Sheets keep their own colours.
 */
const surface = (fallback: string) => `var(--paxel-render-surface-background, ${fallback})`

/** Rules for both ways to a dark theme: asked for, or followed from the system. */
const inDarkTheme = (rules: (theme: string) => string) =>
  `${rules('[data-viewer-theme="dark"]')}\n@media (prefers-color-scheme: dark) {${rules('[data-viewer-theme="system"]')}}`

/** Black text, but not text on black, of which the attribute says nearly the same. */
const blackText = 'span[style*="color:#000000"]:not([style*="background-color:#000000"])'

/** Text on a fill keeps its colour, or is dark. Word 97–2003 documents say of all inks but black what shows in the dark. */
const textInDark = (page: string) => `
${page} [style*="background-color"] { color: #111; }
${page} ${blackText} { color: #e6edf3 !important; }
${page} [style*="background-color"] ${blackText},
${page} ${blackText}[style*="background-color"] { color: #000000 !important; }
${page} [style*="--zelvo-ink"] { color: var(--zelvo-ink-in-dark) !important; }
${page} [style*="background-color"] [style*="--zelvo-ink"],
${page} [style*="background-color"][style*="--zelvo-ink"] { color: var(--zelvo-ink) !important; }
`

/** The sheets and the desk that they lie on. */
export const stageStyle = `
.zelvo-stage {
  box-sizing: border-box;
  display: flow-root;
  min-height: 100%;
  padding: 32px 24px 48px;
  background: ${surface('#ececec')};
}
.zelvo-page { width: 100%; max-width: 794px; margin: 0 auto; }
.zelvo-page + .zelvo-page { margin-top: 24px; }
.zelvo-page .zelvo-root {
  width: 100%;
  min-height: 1123px;
  padding: clamp(24px, 7%, 96px) clamp(20px, 6%, 88px);
  border: 1px solid #d9d9d9;
  background: #fff;
  /* Web pages name colours of the system, such as "windowtext". */
  color-scheme: light;
  box-shadow: 0 1px 2px rgba(0, 0, 0, 0.08), 0 8px 24px rgba(0, 0, 0, 0.08);
  overflow-wrap: anywhere;
}
.zelvo-page .zelvo-table { table-layout: fixed; border-collapse: collapse; width: auto; max-width: 100%; }
.zelvo-page .zelvo-cell { min-width: 1.5em; padding: 4px 6px; vertical-align: top; word-break: normal; overflow-wrap: normal; }
.zelvo-page .zelvo-cell .zelvo-paragraph { margin-bottom: 4px; overflow-wrap: break-word; }
.zelvo-page .zelvo-cell .zelvo-paragraph:last-child { margin-bottom: 0; }
.zelvo-page .zelvo-cell span { word-break: normal; overflow-wrap: break-word; }
.zelvo-page .zelvo-page-break { display: none; }
.zelvo-part { display: flow-root; }
${inDarkTheme(theme => `${theme} .zelvo-stage { background: ${surface('#111827')}; }`)}
@media (max-width: 860px) {
  .zelvo-stage { padding: 16px 12px 24px; }
  .zelvo-page { max-width: none; }
  .zelvo-page + .zelvo-page { margin-top: 16px; }
  .zelvo-page .zelvo-root { min-height: 0; padding: 24px 20px; box-shadow: none; }
}
`

/** Dark sheets, for texts whose colours can follow. */
export const darkSheetStyle = inDarkTheme(
  theme => `
${theme} .zelvo-page .zelvo-root { border-color: rgba(255, 255, 255, 0.12); background: #161b22; color: #e6edf3; color-scheme: dark; }
${theme} .zelvo-page .zelvo-cell[style*="background:#fff"],
${theme} .zelvo-page .zelvo-paragraph[style*="background:#fff"],
${theme} .zelvo-page .zelvo-paragraph [style*="background:#fff"] { background-color: transparent !important; color: inherit; }
${theme} .zelvo-cell[style*="background-color"] [style*="background:#fff"],
${theme} .zelvo-paragraph[style*="background-color"] [style*="background:#fff"] { background-color: #fff !important; color: #111; }
${textInDark(`${theme} .zelvo-page`)}
${theme} .zelvo-image { background: #fff; }
${theme} .zelvo-link { color: #58a6ff; }
${theme} .zelvo-attachment { border-color: #30363d; background: #21262d; color: #58a6ff; }
`,
)

/** Sheets of real size, scaled to the view. */
export const sheetZoomStyle = `
.zelvo-zoom-viewer { height: 100%; overflow: auto; background: ${surface('#ececec')}; }
${inDarkTheme(theme => `${theme} .zelvo-zoom-viewer { background: ${surface('#111827')}; }`)}
.zelvo-zoom-viewer .zelvo-stage { min-width: max-content; }
.zelvo-zoom-viewer .zelvo-page { position: relative; max-width: none; overflow: visible; }
.zelvo-zoom-viewer .zelvo-page .zelvo-root {
  position: absolute;
  top: 0;
  left: 50%;
  width: 794px;
  max-width: none;
  min-height: 1123px;
  /* In lengths, so that lines break alike at every zoom, and on paper. */
  padding: 56px 48px;
  margin: 0;
  transform-origin: top center;
  /* Sheets are laid out when they come near. */
  content-visibility: auto;
}
/* The same goes for what long ones hold. The margins keep what stands out from being cut off, feet of letters too. */
.zelvo-zoom-viewer .zelvo-part { margin: 0 -48px -8px; padding: 0 48px 8px; content-visibility: auto; }
`
