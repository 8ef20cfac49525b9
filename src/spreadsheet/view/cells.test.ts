/*
 * Checks, by plain calls without a page, what the helpers for drawing cells and charts return:
 * borders, spilling text, fonts and colours, pie sectors, copied text and shortened numbers. The
 * tests share no changing state, so their order doesn't matter. Small helpers build the border
 * data, and plain arithmetic stands in for measuring on a screen, which lets the expected numbers
 * be worked out by hand.
 */
import { expect, test } from 'vitest'
import { type Borders, resolveCellBorders } from './cell-borders'
import { composeFontShorthand, readableColor, toGridCellStyle } from './cell-look'
import { buildSectorPath } from './chart-sector'
import { toTabSeparated } from './clipboard'
import type { GridBorder } from './grid/config'
import { fitNumber } from './number-fit'
import { isPlainNumber, measureSpill } from './text-spill'

const line = (width: number, style: GridBorder['style'] = 'solid'): GridBorder => ({ width, style, color: '#000000' })

/** The lines that the two cells of a row draw on the edge between them. */
const sharedEdge = (left: GridBorder, right: GridBorder) => {
  const cells: Borders[] = [{ borderRight: left }, { borderLeft: right }]
  // Both cells are asked through the same lookup by column, so either answer can take the
  // neighbour's wish into account. Columns other than 0 and 1 give undefined.
  const draws = (col: number) => resolveCellBorders({ row: 0, col, rowspan: 1, colspan: 1 }, (_row, at) => cells[at])
  return [draws(0)?.borderRight?.width, draws(1)?.borderLeft?.width]
}

test('an edge between two cells is drawn once, by the heavier line', () => {
  // Equal lines go to the right cell's borderLeft. At equal width a double line beats a solid one,
  // but width counts before style, so 2 dotted beats 1 double.
  expect(sharedEdge(line(1), line(1))).toEqual([undefined, 1])
  expect(sharedEdge(line(1, 'double'), line(1))).toEqual([1, undefined])
  expect(sharedEdge(line(1, 'double'), line(2, 'dotted'))).toEqual([undefined, 2])
})

test('a merged block has all the lines that its outer cells want', () => {
  const cells: Record<string, Borders> = {
    '0:1': { borderTop: line(1), borderLeft: line(1) },
    '0:2': { borderRight: line(2) },
    '1:1': { borderBottom: line(3) },
  }
  // The block covers rows 0 and 1 and columns 1 and 2. Cell 1:2 has no entry, so the right line
  // has to come from 0:2 alone.
  const borders = resolveCellBorders({ row: 0, col: 1, rowspan: 2, colspan: 2 }, (row, col) => cells[`${row}:${col}`])
  expect(borders).toEqual({ borderTop: line(1), borderRight: line(2), borderBottom: line(3), borderLeft: line(1) })
})

test('long texts take the room of free neighbours, up to 32 of them', () => {
  const spill = (needed: number, align: 'left' | 'center' | 'right', free: number) =>
    measureSpill({ needed, width: 50, align, freeWidth: offset => (Math.abs(offset) <= free ? 50 : undefined) })
  expect(spill(120, 'left', 9)).toEqual({ left: 0, right: 70 })
  expect(spill(120, 'right', 1)).toEqual({ left: 50, right: 0 })
  expect(spill(110, 'center', 9)).toEqual({ left: 30, right: 30 })
  // 32 neighbours of 50 give 1600, although 99 are free and the text lacks 9949.
  expect(spill(9999, 'left', 99)).toEqual({ left: 0, right: 1600 })
  expect([spill(50, 'left', 9), spill(120, 'left', 0)]).toEqual([undefined, undefined])
  expect(['-1,234.50', '45%', '2024-01-31', 'word'].map(isPlainNumber)).toEqual([true, true, false, false])
})

test('names of fonts can’t say more than a name', () => {
  expect(composeFontShorthand({ fontFamily: 'A"; color: red', fontSize: '12px' })).toContain(
    '12px "A\\"; color: red", ',
  )
  expect(composeFontShorthand({ fontFamily: 'serif' })).toBe('normal normal 11px serif')
  expect(toGridCellStyle({ style: { backgroundColor: '#000080' } })).toMatchObject({ color: '#ffffff' })
})

test('a sector that is the whole circle is closed by two arcs', () => {
  expect(buildSectorPath({ x: 0, y: 0 }, 10, 0, 0, 360).match(/A/g)).toHaveLength(2)
  expect(buildSectorPath({ x: 0, y: 0 }, 10, 5, 0, 360).match(/A/g)).toHaveLength(4)
  // The path runs backwards: from the centre to the end angle at 10 0, then by an arc to the start
  // at the top, where y is -10.
  expect(buildSectorPath({ x: 0, y: 0 }, 10, 0, 0, 90)).toMatch(/^M0 0L10 .*A10 10 0 0 0 .*-10Z$/)
})

test('copied cells keep their tabs, breaks and quotes', () => {
  expect(
    toTabSeparated([
      ['a', 'b "c"'],
      ['1\n2', ''],
    ]),
  ).toBe('a\t"b ""c"""\n"1\n2"\t')
})

test.each([
  [{ color: '#000000' }, '#000000', undefined],
  [{ color: '#ff9900' }, '#ff9900', '#ff9900'],
  [{ color: '#0000ff' }, '#0000ff', '#8282ff'],
  [{ backgroundColor: '#ffffcc' }, '#202124', '#202124'],
  [{ backgroundColor: '#000080' }, '#ffffff', '#ffffff'],
  [{ backgroundColor: '#ffffcc', color: '#000000' }, '#000000', '#000000'],
])('text in %j can be read on a light and on a dark sheet', (style, light, dark) => {
  expect([readableColor(style, false), readableColor(style, true)]).toEqual([light, dark])
})

// Room counts characters here: 5715.12 has exactly 7 and 1.23E+08 exactly 8.
test.each([
  ['5715.1234', true, 7, '5715.12'],
  ['-0.5', true, 2, '-1'],
  ['123456789', true, 8, '1.23E+08'],
  ['5715.12', false, 5, '#####'],
  ['12', true, 1, '#'],
])('of the number %s shows what fits', (text, isGeneral, room, expected) =>
  expect(fitNumber(text, isGeneral, form => form.length <= room)).toBe(expected),
)
