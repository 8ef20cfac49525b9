// The styles of every document that leaves the viewer: what scrolled and was cut off on screen flows, page after page.

const content = '.viewer-export-content'
const within = (selectors: string, suffix = '') =>
  selectors
    .split(/\s*,\s*/)
    .map(selector => `${content} ${selector}${suffix}`)
    .join(',')

const exactColors = '-webkit-print-color-adjust:exact;print-color-adjust:exact'
const pageWidth = (fallback: string) => `var(--viewer-print-page-width,${fallback})`
const pageHeight = (fallback: string) => `var(--viewer-print-page-height,${fallback})`
const ends = (selectors: string) => `${within(selectors)}{break-after:page;page-break-after:always}
${within(selectors, ':last-child')}{break-after:auto;page-break-after:auto}`

/** What scrolls or cuts off on screen. */
const containers =
  '.file-render,.paxel,.viewer-stage,.pdf-shell,.pdf-content,.pdf-viewport,.pdf-wrapper,.docx-fit-viewer,.docx-wrapper,' +
  '.docx-canvas-wrapper,.zelvo-stage,.zelvo-paged-view,.code-viewer,.markdown-viewer,.email-shell,.archive-shell,' +
  '.eda-shell,.ebook-shell,.umd-shell,.drawing-shell,.audio-shell,.cad-shell,.cad-body,.cad-canvas-wrap,.dwg-preview-frame'

const otherPages = '.ofd-page,.drawing-svg,.cad-canvas-wrap,.dwg-preview-frame'

export const exportStyle = `
*,*::before,*::after{box-sizing:border-box}
html,body{margin:0;min-height:100%;background:#f2f4f7;color:#172033;font-family:Aptos,"Segoe UI","PingFang SC","Microsoft YaHei",sans-serif;${exactColors}}
/* The embedding page's own styles may come along, and its page rarely scrolls. */
html,body{position:static!important;height:auto!important;max-height:none!important;overflow:visible!important}
body{padding:24px}
.viewer-export-shell{position:relative;min-height:calc(100vh - 48px);overflow:visible;background:#f2f4f7}
${content}{position:relative;z-index:1;contain:none;width:100%;min-height:100%;overflow:visible}
.viewer-export-watermark{position:absolute;top:0;right:0;bottom:0;left:0;z-index:20;pointer-events:none;background-repeat:repeat;${exactColors}}
img,canvas,svg,video{max-width:100%}

${within(containers)}{position:relative!important;top:auto!important;right:auto!important;bottom:auto!important;left:auto!important;contain:none!important;width:100%!important;height:auto!important;min-height:0!important;max-height:none!important;overflow:visible!important}
${within('.pdf-toolbar,.pdf-nav-pane,.viewer-actions,.code-toolbar,.umd-toolbar,.umd-toc,.drawing-toolbar,.cad-toolbar')}{display:none!important}

${within('.docx-wrapper,.docx-canvas-wrapper,.zelvo-stage,.zelvo-paged-view')}{display:block;padding:0;gap:0;background:transparent}
${within('.docx-print-document')}{display:block;width:fit-content!important;max-width:100%;height:auto;margin:0 auto;overflow:visible}
${within('.docx-page-frame')}{width:${pageWidth('fit-content')};height:${pageHeight('auto')};min-height:${pageHeight('0')};max-width:100%;margin:0 auto 18px;overflow:hidden;break-inside:avoid}
${within('.docx-canvas-sheet')}{contain:none;width:${pageWidth('794px')};height:${pageHeight('1123px')};max-width:100%;margin:0 auto 18px;overflow:hidden;box-shadow:none;break-inside:avoid}
${within('.docx-canvas-sheet > img')}{display:block;width:100%;max-width:none;height:100%;object-fit:fill}
${within('.zelvo-page')}{width:${pageWidth('794px')};height:auto;min-height:${pageHeight('1123px')};margin:0 auto 18px;overflow:visible}
${within('.zelvo-page .zelvo-root')}{margin:0 auto;box-shadow:none;overflow:visible}
${within('.docx-page-frame > section.docx')}{position:relative;top:auto;left:auto;width:${pageWidth('auto')};max-width:none;min-height:${pageHeight('auto')};margin:0 auto;transform:none;box-shadow:none;break-inside:avoid}
${ends('.docx-page-frame,.docx-canvas-sheet,.zelvo-page')}

${within('.pdf-content,.pdf-shell--nav-hidden .pdf-content,.cad-body.without-layers')}{display:block;grid-template-columns:none}
${within('.pdfViewer')}{padding:0}
${within('.pdfViewer .page')}{margin:0 auto 16px;border:0;box-shadow:none}
${within('.pdf-export-document')}{display:grid;justify-content:center;gap:18px;padding:4px 0}
${within('.pdf-export-page')}{width:${pageWidth('auto')};height:${pageHeight('auto')};max-width:100%;overflow:hidden;background:#fff;box-shadow:0 12px 32px rgba(15,23,42,.12);break-inside:avoid}
${within('.pdf-export-page img')}{display:block;width:100%;height:100%;object-fit:contain}
${ends('.pdfViewer .page,.pdf-export-page')}

${within('.pptx-wrapper')}{width:100%;height:auto;overflow:visible;transform:none}
${within('.pptx-wrapper .slide')}{margin:0 auto 18px;box-shadow:none;break-inside:avoid}
${within('.ofd-stage')}{padding:0;overflow:visible}
${within(otherPages)}{box-shadow:none;break-inside:avoid}
${ends(`.pptx-wrapper .slide,${otherPages}`)}
${within('.code-area')}{overflow:visible;white-space:pre-wrap;overflow-wrap:anywhere}
${within('.umd-body,.umd-stage-wrap,.umd-stage')}{display:block;height:auto;overflow:visible}

@page{margin:12mm}
@media print{
html,body{min-height:0;background:#fff}
body{padding:0}
.viewer-export-shell,${content}{min-height:0;overflow:visible;background:#fff}
${within('.docx-print-document')}{width:auto!important;max-width:none;margin:0}
${within('.pdf-export-document')}{display:block;padding:0}
${within('.pdf-export-page,.docx-page-frame,.docx-canvas-sheet')}{max-width:none;margin:0;overflow:hidden;box-shadow:none}
${within('.pdf-export-page')}{width:${pageWidth('auto')};height:${pageHeight('auto')}}
${within('.docx-page-frame')}{width:${pageWidth('auto')};height:${pageHeight('auto')};min-height:${pageHeight('0')}}
${within('.docx-canvas-sheet')}{width:${pageWidth('794px')};height:${pageHeight('1123px')}}
${within('.zelvo-page')}{width:${pageWidth('794px')};min-height:${pageHeight('1123px')};max-width:none;margin:0}
${within('.docx-page-frame > section.docx,.zelvo-page .zelvo-root')}{width:${pageWidth('100%')};max-width:none;border:0}
${within(`.pptx-wrapper .slide,${otherPages}`)}{box-shadow:none}
}
`
