/** What holds for every DOCX page; each document adds the classes of its own formats. */
export const docxStyle = `
.docx-wrapper { display: flow-root; }
.docx {
  box-sizing: border-box;
  /* What lies behind the text lies before the paper. */
  isolation: isolate;
  display: flex;
  flex-direction: column;
  position: relative;
  margin: 0 auto;
  background: white;
  overflow-wrap: break-word;
  text-align: start;
  text-autospace: normal;
  -webkit-text-size-adjust: none;
}
.docx > * { flex: none; box-sizing: border-box; }
.docx > header, .docx > article, .docx > aside { display: flow-root; }
.docx > article { position: relative; z-index: 0; }
.docx > footer { display: flex; flex-direction: column; justify-content: flex-end; margin-top: auto; }
.docx > aside + footer { margin-top: 0; }
.docx > footer > div { display: flow-root; }
.docx p, .docx-paragraph { display: block; white-space: pre-wrap; tab-size: 48px; }
.docx-web-page { font: 16px "Times New Roman", serif; }
.docx .docx-web-page p { white-space: normal; }
.docx table { border-collapse: collapse; border-spacing: 0; }
/* The line between two pieces of a table belongs to the upper one. */
.docx .docx-table-rest > tbody > tr:first-child > td { border-top: none; }
.docx img, .docx svg { max-width: none; }
.docx a { color: inherit; text-decoration: inherit; }
.docx ins, .docx del { text-decoration: none; }
.docx-label {
  display: inline-block;
  box-sizing: border-box;
  padding-inline-end: 0.25em;
  tab-size: 0;
  text-align: start;
  text-indent: 0;
}
.docx-tab {
  display: inline-block;
  box-sizing: border-box;
  height: 0.7em;
  overflow: hidden;
  line-height: 0.7em;
  white-space: pre;
  tab-size: 0;
  text-indent: 0;
}
/* As far apart as full stops are, and counted from the end, where those of all lines stand below each other. */
.docx-dots {
  background: radial-gradient(circle, currentcolor 0.04em, transparent 0.06em) right bottom / 0.25em 0.14em repeat-x;
  -webkit-print-color-adjust: exact;
}
/* Where sheets of paper have to be measured, nothing is left out. */
.docx[data-docx-whole], .docx[data-docx-whole] > article, .docx-print-document .docx, .docx-print-document .docx > article {
  content-visibility: visible !important;
}
/* The gap to the sheet before is written below its last paragraph. */
.docx > .docx-next-sheet > :first-child { margin-top: 0; }
.docx-column-break { break-after: column; }
.docx-note-line { width: 33%; margin-bottom: 8px; border-top: 1px solid; }
`
