/*
 * Checks the merged ranges of a sheet in the order of their list and gathers what is wrong with
 * them. A merge is compared only with those before it, so a clash of two is reported once, at the
 * later one. One merge can give several issues, and `WTF` throws only after the whole list is
 * checked.
 */
import { type CellRange, formatCellRange, parseCellRange } from '../worker/cell-address'
import type { WorkSheet } from '../worker/library'

export interface MergeIssue {
  code: 'E_MERGE_RANGE' | 'E_MERGE_DUP' | 'E_MERGE_BOUNDS' | 'E_MERGE_OVERLAP'
  message: string
  /** The place of the merge in its list. */
  index: number
  /** That of the earlier merge which it repeats or overlaps. */
  other?: number
  /**
   * Text for a valid merge, the two ends themselves for an invalid one, and absent where an end is
   * missing.
   */
  range?: string | CellRange
  otherRange?: string
  /** The range of the sheet, where the merge leaves it. */
  ref?: string
}

/**
 * The ends belong to a range: A1:B2 and B2:C3 share B2, while A1:B2 and C1:D2 share nothing.
 */
const share = (a: CellRange, b: CellRange) => a.s.r <= b.e.r && b.s.r <= a.e.r && a.s.c <= b.e.c && b.s.c <= a.e.c
const holds = (outer: CellRange, { s, e }: CellRange) =>
  s.r >= outer.s.r && s.c >= outer.s.c && e.r <= outer.e.r && e.c <= outer.e.c

/** What is wrong with the merged ranges of a sheet. With `WTF` it throws the first fault instead. */
export const findMergeIssues = (sheet: WorkSheet, { WTF = false } = {}): MergeIssue[] => {
  const issues: MergeIssue[] = []
  const ref = sheet['!ref']
  const bounds = parseCellRange(ref ?? '')
  const merges: (Partial<CellRange> | undefined)[] = sheet['!merges'] ?? []
  const earlier: { index: number; merge: CellRange; range: string }[] = []
  merges.forEach((given, index) => {
    if (!given?.s || !given.e) {
      issues.push({ code: 'E_MERGE_RANGE', message: 'Merge range is malformed', index })
      return
    }
    const merge = { s: given.s, e: given.e }
    const range = formatCellRange(merge)
    const { s, e } = merge
    if (s.r < 0 || s.c < 0 || e.r < s.r || e.c < s.c) {
      issues.push({ code: 'E_MERGE_RANGE', message: 'Merge range is invalid', index, range: merge })
    } else {
      const twins = earlier.filter(other => other.range === range)
      // Of three equal merges the third names the second, not the first.
      const other = twins[twins.length - 1]?.index
      if (other !== undefined) {
        issues.push({ code: 'E_MERGE_DUP', message: 'Merge range is duplicated', index, other, range })
      }
      if (bounds && !holds(bounds, merge)) {
        issues.push({ code: 'E_MERGE_BOUNDS', message: 'Merge range exceeds worksheet range', index, range, ref })
      }
      for (const { index: other, merge: rival, range: otherRange } of earlier) {
        // Equal ranges overlap too, but they are already reported as duplicates.
        if (otherRange === range || !share(merge, rival)) continue
        issues.push({ code: 'E_MERGE_OVERLAP', message: 'Merge ranges overlap', index, other, range, otherRange })
      }
    }
    earlier.push({ index, merge, range })
  })
  const [first] = issues
  if (!WTF || !first) return issues
  // The index stands in where the range isn't text.
  const place = typeof first.range === 'string' ? first.range : first.index
  throw Object.assign(new Error(`${first.message} (${place})`), { code: first.code })
}
