import type {
  AlignmentRecord,
  BorderRecord,
  DxfRecord,
  FillRecord,
  FontRecord,
  WorkbookStyles,
  XfRecord,
} from './styles'

/** All that decides about a cell's look. Cells of the same format share one record, so nobody may change it. */
export interface CellStyle extends DxfRecord {
  numFmtId?: number
  font?: FontRecord
  fill?: FillRecord
  border?: BorderRecord
  alignment?: AlignmentRecord
}

/** A cell format together with what it leaves to its parent style. */
export const resolveCellStyle = (styles: WorkbookStyles, xf: XfRecord | undefined): CellStyle | undefined => {
  if (!xf) return undefined
  const {
    fontId = -1,
    fillId = -1,
    borderId = -1,
    numFmtId,
    alignment,
  }: XfRecord = {
    ...styles.CellStyleXf[xf.xfId ?? -1],
    ...xf,
  }
  const [font, fill, border] = [styles.Fonts[fontId], styles.Fills[fillId], styles.Borders[borderId]]
  return {
    ...(numFmtId !== undefined && { numFmtId }),
    ...(font && { font }),
    ...(fill && { fill }),
    ...(border && { border }),
    ...(alignment && { alignment }),
  }
}

/** Lays a partial style over another; of fonts and borders each member by itself, of fills the whole. */
export const mergeStyle = (base: CellStyle, layer: DxfRecord | undefined): CellStyle =>
  layer
    ? {
        ...base,
        ...layer,
        ...((base.font || layer.font) && { font: { ...base.font, ...layer.font } }),
        ...((base.border || layer.border) && { border: { ...base.border, ...layer.border } }),
      }
    : base
