import type { GridColumn } from './grid/config'

export const minZoom = 0.25
export const maxZoom = 2.5

export const clampZoomScale = (zoom: number) => (Number.isFinite(zoom) ? Math.min(Math.max(zoom, minZoom), maxZoom) : 1)

/**
 * The zoom in which all columns of a sheet can be seen, if that takes a smaller one. A sheet that is too wide for any
 * opens so that it can be read.
 */
export const openingZoom = (viewWidth: number, sheetWidth: number) => {
  const scale = Math.floor((viewWidth / sheetWidth) * 100) / 100
  return scale < minZoom ? 1 : Math.min(scale, 1)
}

/** The size of a single thing at a zoom, in whole pixels and never nothing. */
export const scaleSize = (size: number, zoom: number) => Math.max(1, Math.round(size * zoom))

export const scaleFont = (font: string, zoom: number) =>
  zoom === 1 ? font : font.replace(/([\d.]+)px/g, (_, size: string) => `${Number(size) * zoom}px`)

export const scaleColumns = (columns: readonly GridColumn[], zoom: number): readonly GridColumn[] =>
  zoom === 1 ? columns : columns.map(column => ({ ...column, width: column.width * zoom }))
