/*
 * Evaluates single formulas against one row of sample cells, and expects a formula that can't be
 * computed to come back as its own text after "=".
 */
import { expect, test } from 'vitest'
import { createFormulaEvaluator, type FindCell, moveFormula } from './formulas'
import type { CellRecord } from './sheet'

const number = (v: number): CellRecord => ({ t: 'n', v })
const formula = (f: string): CellRecord => ({ t: 'z', f })

/** Row 1 of the sheet "Data". */
const values: CellRecord[] = [
  number(1),
  { t: 's', v: 'a' },
  number(2),
  { t: 'b', v: true },
  { t: 's', v: '3' },
  formula('G1'),
  formula('F1'),
  formula('A1+C1'),
]
/**
 * Rows below the first are empty, while sheets of other names are missing, which makes a formula
 * fail.
 */
const findCell: FindCell = (sheet, row, column) =>
  sheet.toLowerCase() === 'data' ? (row ? undefined : values[column]) : 'missing'

/**
 * A new evaluator each time keeps results and steps apart. The formula stands in row index 4,
 * hence 5 for ROW().
 */
const evaluate = (f: string) => {
  const cell = formula(f)
  createFormulaEvaluator(findCell, false).fill(cell, 'Data', 4)
  return cell.v === undefined ? cell.w : cell.v
}

test.each([
  ['1+2*3', 7],
  ['2^3^2', 64],
  ['-2^2', 4],
  ['50%', 0.5],
  ['"say ""hi"""&TRUE', 'say "hi"TRUE'],
  ['A1&D1', '1TRUE'],
  ['"a"="A"', true],
  ['9<"a"', true],
  ['IF(0,1)', false],
  ['IF(A1=1,"yes",1/0)', 'yes'],
  ['ROUND(2.5,0)', 3],
  ['ROUND(-2.5,0)', -3],
  ['ROUND(1.005,2)', 1.01],
  ['ROUND(1234.5,-2)', 1200],
  ['SUM(A1:C1)', 3],
  ['SUM(E1)', 0],
  ['SUM("3",TRUE)', 4],
  ['Z9', 0],
  ['H1*2', 6],
  ["'DATA'!A1+data!C1", 3],
  ['ROW()', 5],
  ['ROW(B9:B5)', 9],
])('%s gives %j', (text, value) => expect(evaluate(text)).toBe(value))

test.each(['1/0', '0^0', 'IF("yes",1)', 'VLOOKUP(A1,A1:C1,1)', '{1,2}', 'Missing!A1', 'F1', '1+'])(
  '%s can’t be computed and shows itself',
  text => expect(evaluate(text)).toBe(`=${text}`),
)

test('no formula is long or deep enough to do harm', () => {
  // The first text nests deeper than 128 levels; the second has 10,001 characters, above the limit
  // of 8192.
  for (const text of [`${'('.repeat(500)}1`, `1${'+1'.repeat(5000)}`]) expect(evaluate(text)).toBe(`=${text}`)
})

test('a shared formula moves its references along', () => {
  // Two rows down and one column right: A1 becomes B3, and $D1 moves by its row alone.
  expect(moveFormula('A1+$B$2&"A1"&SUM(C1:$D1)', 2, 1)).toBe('B3+$B$2&"A1"&SUM(D3:$D3)')
})
