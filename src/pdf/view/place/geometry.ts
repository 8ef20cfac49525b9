// Scales and angles as the PDF view counts them.

export const minScale = 0.2
export const maxScale = 3
export const zoomStep = 0.1

/** Closer scales are the same one. */
const scaleTolerance = 0.001

export const clampPdfScale = (scale: number) => Math.round(Math.min(Math.max(scale, minScale), maxScale) * 100) / 100

export const isSameScale = (left: number, right: number) => Math.abs(left - right) <= scaleTolerance

/** The nearest quarter turn, from 0 to 270; 0 for anything that is no number. */
export const normalizePdfRotation = (angle: unknown) => {
  const turns = Math.round(Number(angle ?? 0) / 90) % 4
  return Number.isFinite(turns) ? ((turns + 4) % 4) * 90 : 0
}

/** How a page is shown that the document itself turns already. */
export const displayedRotation = (ofPage: number, ofView: number) =>
  (normalizePdfRotation(ofPage) + normalizePdfRotation(ofView)) % 360
