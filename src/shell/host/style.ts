// What the host app's page changes in the renderers' looks: no brands, no extra buttons, pages without a desk around them.

const pages = ['.docx-wrapper', '.docx-page-frame', '.docx-flow-frame']
  .map(parent => `.docx-fit-viewer ${parent} > section.docx:not([style*="background"])`)
  .join(', ')
const edges = 'top: 0; right: 0; bottom: 0; left: 0;'

/**
 * Belongs inside the viewer's root, because styles of the page don't reach into a shadow root.
 * `Canvas` follows `color-scheme`, so the `data-docx-dark-mode` rule turns the pages dark as well.
 * An `!important` background would beat an inline one, which is why `pages` passes over sections
 * that carry their own.
 */
export const hostStyle = `
.pptx-slideshow-button, .pptx-loading,
.excel-wrapper .loading-brand, .excel-wrapper .loading-copy,
.excel-wrapper .toolbar > .summary,
.excel-wrapper .sheet-loading > span:not(.sheet-loading-dot) { display: none !important; }
.excel-wrapper .loading-card { width: auto; }

.textLayer span, .textLayer br {
  position: absolute;
  color: transparent;
  white-space: pre;
  cursor: text;
  transform-origin: 0% 0%;
  -webkit-user-select: text;
  user-select: text;
}
@supports not (inset: 0) {
  .pdf-shell .textLayer { ${edges} overflow: hidden; }
  .excel-wrapper .table-host, .excel-wrapper .excel-image-lightbox, .excel-wrapper .loading { ${edges} }
  .excel-wrapper .excel-image-layer { top: 0; left: 0; }
}

.docx-fit-viewer { --paxel-render-surface-background: Canvas; color-scheme: light; }
.docx-fit-viewer[data-docx-dark-mode="true"] { color-scheme: dark; }
.docx-fit-viewer .docx-wrapper { padding: 0; }
.docx-fit-viewer .docx-page-frame, .docx-fit-viewer .docx-flow-frame, ${pages} {
  background: Canvas !important;
  border-radius: 0 !important;
  box-shadow: none !important;
  outline: none !important;
}
.docx-fit-viewer .docx-page-frame section.docx, .docx-fit-viewer .docx-flow-frame section.docx {
  box-shadow: none !important;
  outline: none !important;
}
`
