import type { SearchRequest, WorkbookSearchMatch } from '../protocol'
import { cellDisplayText } from './cell-text'
import { pause, type Workbook } from './workbook'
import { windowSize } from './worksheet-part'

export type SearchSettings = Pick<SearchRequest, 'caseSensitive' | 'wholeWord' | 'maxMatches'>

const defaultMaxMatches = 1000

const escapePattern = (text: string) => text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&')

const buildSearchPattern = (query: string, { wholeWord, caseSensitive }: SearchSettings) => {
  const literal = escapePattern(query)
  return new RegExp(wholeWord ? `\\b${literal}\\b` : literal, caseSensitive ? 'g' : 'gi')
}

/**
 * Finds a text in what cells show, hidden sheets included; `listed` says which sheet of the workbook each listed one is.
 * Other messages have their turn while a large sheet is searched.
 */
export const searchWorkbook = async (
  workbook: Workbook,
  listed: readonly number[],
  wanted: string,
  settings: SearchSettings,
): Promise<WorkbookSearchMatch[]> => {
  const matches: WorkbookSearchMatch[] = []
  const query = wanted.replace(/\s+/g, ' ').trim()
  if (!query) return matches
  const limit = Math.max(1, Math.floor(settings.maxMatches || defaultMaxMatches))
  const pattern = buildSearchPattern(query, settings)
  for (const [sheet, position] of listed.entries()) {
    const { name, finish } = workbook.sheets[position]
    // A damaged sheet says so when it is chosen; the others can be searched all the same.
    const searched = await finish().catch(() => undefined)
    if (!searched) continue
    const { rows } = searched
    for (let start = 0; start < rows.rowCount; start += windowSize) {
      for (const [row, { cells }] of [...rows.read(start, start + windowSize)].sort(([a], [b]) => a - b)) {
        for (let col = 0; col < cells.length; col++) {
          const text = cellDisplayText(cells[col])
          if (!text) continue
          for (const [matchText] of text.matchAll(pattern)) {
            matches.push({ sheet, sheetName: name, row, col, text, matchText })
            if (matches.length === limit) return matches
          }
        }
      }
      if (!rows.isInMemory) await pause()
    }
  }
  return matches
}
