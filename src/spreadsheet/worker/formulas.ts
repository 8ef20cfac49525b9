// Values for formulas that were stored without one. A small evaluator: arithmetic, references, IF, ROUND, ROW and SUM.
// What it can't compute shows its formula; a value that the file brings is never changed.
import { columnIndex, columnLetters, parseCellAddress } from './cell-address'
import { formatCellValue } from './cell-text'
import { type CellRecord, maxTextLength, type SheetRow } from './sheet'

const maxFormulaLength = 8192
const maxTokens = 4096
/**
 * Counted twice: by the parser for nested expressions, and by the evaluator for tree levels
 * together with the references it follows from cell to cell.
 */
const maxDepth = 128
const maxSteps = 2_000_000

/**
 * Undefined is an empty cell. It counts as 0, "" or false, depending on what it meets.
 */
type Value = number | string | boolean | undefined
/**
 * A list comes from a range. SUM adds it up and IF may pass it on; operators and whole cells
 * refuse it.
 */
type Result = Value | Value[]

/**
 * Both count from 0, so ROW adds 1.
 */
interface Address {
  row: number
  col: number
}

/**
 * A `ref` without a sheet means the sheet of the cell that holds the formula. `end` may lie above
 * or left of `address`.
 */
type FormulaNode =
  | { kind: 'value'; value: Value }
  | { kind: 'ref'; sheet?: string; address: Address; end?: Address }
  | { kind: 'unary'; op: string; value: FormulaNode }
  | { kind: 'binary'; op: string; left: FormulaNode; right: FormulaNode }
  | { kind: 'call'; name: string; args: FormulaNode[] }

/**
 * For operators the kind is the operator itself, so the parser can compare kinds alone.
 */
interface FormulaToken {
  kind: string
  text: string
}

/** The only failure in here; it never leaves this module. */
const refuse = (): never => {
  throw new Error('Formula value unavailable')
}

/**
 * The sticky flag makes each match start right where the last one ended, so an unknown character
 * such as "{" fails instead of being skipped. Two-character operators stand before their first
 * characters, else "<=" would split.
 */
const tokenPattern =
  /\s*(?:("(?:[^"]|"")*")|('(?:[^']|'')*')|((?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?)|([\p{L}_$\\][\p{L}\p{N}_.$\\]*)|(<>|<=|>=|[-+*/^&=<>%(),!:]))/uy

const tokenizeFormula = (formula: string): FormulaToken[] => {
  if (formula.length > maxFormulaLength) refuse()
  // Blanks at the end would keep the loop going with no token left to match, and the formula would
  // be refused.
  const text = formula.replace(/^=/, '').trimEnd()
  const tokens: FormulaToken[] = []
  // The pattern is shared by all calls and keeps its position, also when an earlier formula was
  // refused halfway.
  tokenPattern.lastIndex = 0
  while (tokenPattern.lastIndex < text.length) {
    const match = tokenPattern.exec(text)
    if (!match || tokens.length === maxTokens) return refuse()
    const [, string, quoted, number, name, operator] = match
    if (string !== undefined) tokens.push({ kind: 'string', text: string.slice(1, -1).replace(/""/g, '"') })
    else if (quoted !== undefined) tokens.push({ kind: 'quoted', text: quoted.slice(1, -1).replace(/''/g, "'") })
    else if (number !== undefined) tokens.push({ kind: 'number', text: number })
    else if (name !== undefined) tokens.push({ kind: 'name', text: name })
    else tokens.push({ kind: operator!, text: operator! })
  }
  return [...tokens, { kind: 'eof', text: '' }]
}

/**
 * Higher ranks bind tighter. Kinds that are not listed, such as ")" or "eof", have no rank and so
 * end an expression.
 */
const precedence: Record<string, number> = {
  '=': 1,
  '<>': 1,
  '<': 1,
  '>': 1,
  '<=': 1,
  '>=': 1,
  '&': 2,
  '+': 3,
  '-': 3,
  '*': 4,
  '/': 4,
  '^': 5,
}

/**
 * Climbs by precedence through one token list; the inner functions share the position `at` and the
 * nesting `depth`.
 */
const parseFormula = (tokens: FormulaToken[]): FormulaNode => {
  let at = 0
  let depth = 0
  const current = () => tokens[at]
  const take = (kind?: string) => (kind && current().kind !== kind ? refuse() : tokens[at++])
  const takeAddress = () => parseCellAddress(take('name').text) ?? refuse()

  const reference = (sheet?: string): FormulaNode => {
    const address = takeAddress()
    if (current().kind !== ':') return { kind: 'ref', sheet, address }
    take()
    return { kind: 'ref', sheet, address, end: takeAddress() }
  }
  const call = (name: string): FormulaNode => {
    const args: FormulaNode[] = []
    take('(')
    // An empty argument, as in "SUM(1,)", is refused, because after a comma an expression must
    // follow.
    while (current().kind !== ')') {
      if (args.length) take(',')
      args.push(expression(0))
    }
    take(')')
    return { kind: 'call', name: name.toUpperCase(), args }
  }
  const primary = (): FormulaNode => {
    const { kind, text } = take()
    // Rank 6 is above every operator, so a sign takes only the next operand and its percent signs:
    // -2^2 is (-2)^2 = 4.
    if (kind === '+' || kind === '-') return { kind: 'unary', op: kind, value: expression(6) }
    if (kind === 'number') return { kind: 'value', value: Number.isFinite(Number(text)) ? Number(text) : refuse() }
    if (kind === 'string') return { kind: 'value', value: text }
    if (kind === '(') {
      const inner = expression(0)
      take(')')
      return inner
    }
    if (kind !== 'name' && kind !== 'quoted') return refuse()
    if (kind === 'name' && current().kind === '(') return call(text)
    if (current().kind === '!') {
      take()
      return reference(text)
    }
    if (/^(?:true|false)$/i.test(text)) return { kind: 'value', value: text.toLowerCase() === 'true' }
    // Steps back so that `reference` reads the same token again as an address. A quoted name
    // without "!" is refused there.
    at--
    return reference()
  }
  // Takes an operand, its percent signs, and then operators of at least the given rank. The right
  // side asks for one rank more, which leaves equal operators to the loop: 2^3^2 becomes (2^3)^2 =
  // 64, and in 1+2*3 the right side of "+" takes all of 2*3.
  const expression = (least: number): FormulaNode => {
    if (++depth > maxDepth) refuse()
    let left = primary()
    while (current().kind === '%') {
      take()
      left = { kind: 'unary', op: '%', value: left }
    }
    for (let rank = precedence[current().kind]; rank && rank >= least; rank = precedence[current().kind]) {
      // A chain such as 1+1+1 grows deeper on its left with each operator without adding to
      // `depth`; the evaluator's own count of levels limits it.
      left = { kind: 'binary', op: take().kind, left, right: expression(rank + 1) }
    }
    depth--
    return left
  }
  const node = expression(0)
  // Refuses what is left over, such as the second number in "1 2".
  take('eof')
  return node
}

/**
 * Empty counts as 0 and TRUE as 1. Text must be a plain number: "3" gives 3, while "" is refused,
 * although `Number` would make it 0.
 */
const toNumber = (value: Result): number => {
  if (Array.isArray(value)) return refuse()
  if (typeof value !== 'string') return Number.isFinite(Number(value ?? 0)) ? Number(value ?? 0) : refuse()
  return /^\s*[+-]?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?\s*$/i.test(value) ? toNumber(Number(value)) : refuse()
}

const toText = (value: Value) => (typeof value === 'boolean' ? String(value).toUpperCase() : String(value ?? ''))

const typeRank = (value: Value) => ['number', 'string', 'boolean'].indexOf(typeof value)

/**
 * Different types never compare by content: numbers come before texts and texts before booleans,
 * so 9<"a" holds. An empty side takes the zero form of the other's type, and letter case doesn't
 * count.
 */
const compareValues = (left: Value, right: Value): number => {
  const emptyAs = (other: Value) => (typeof other === 'string' ? '' : typeof other === 'boolean' ? false : 0)
  const a = left ?? emptyAs(right)
  const b = right ?? emptyAs(left)
  if (typeof a !== typeof b) return typeRank(a) - typeRank(b)
  const [x, y] = typeof a === 'string' ? [a.toUpperCase(), toText(b).toUpperCase()] : [a, b]
  return x === y ? 0 : x! < y! ? -1 : 1
}

const comparisons: Record<string, (order: number) => boolean> = {
  '=': order => order === 0,
  '<>': order => order !== 0,
  '<': order => order < 0,
  '>': order => order > 0,
  '<=': order => order <= 0,
  '>=': order => order >= 0,
}

const calculate = (op: string, left: number, right: number) => {
  // JavaScript would give 1 for 0^0, so it has to be refused by hand.
  if ((op === '/' && !right) || (op === '^' && !left && !right)) return refuse()
  const result = { '+': left + right, '-': left - right, '*': left * right, '/': left / right, '^': left ** right }[op]
  // Catches overflow as well as NaN, for example from a root of a negative number.
  return Number.isFinite(result) ? result! : refuse()
}

/** Halves go away from zero, also those that binary fractions miss by a hair. */
const round = (value: number, digits: number) => {
  const places = Math.trunc(digits)
  if (Math.abs(places) > 100) return refuse()
  const power = 10 ** places
  const size = Math.abs(value) * power
  // 1.005 × 100 is stored as slightly less than 100.5. The epsilon share lifts it over the edge,
  // so the floor gives 101 and the result is 1.01. The sign is put back last: -2.5 becomes -3.
  const result = (Math.sign(value) * Math.floor(size + 0.5 + Number.EPSILON * size)) / power
  return Number.isFinite(result) ? result : refuse()
}

/** Finds a cell by sheet and place. "missing" is a sheet that the workbook doesn't have or that can't be looked into. */
export type FindCell = (sheet: string, row: number, column: number) => CellRecord | undefined | 'missing'

/** A formula without a value. */
const needsEvaluation = ({ f, t, v }: CellRecord) => Boolean(f) && (t === 'z' || v === undefined)

/** Gives formulas their values; all cells of a workbook share one budget of steps. */
export const createFormulaEvaluator = (findCell: FindCell, date1904: boolean) => {
  // All three go by the identity of the record, so `findCell` must return the same object for the
  // same cell, else results are lost and circles go unnoticed until the depth limit.
  const results = new Map<CellRecord, Value>()
  const failed = new Set<CellRecord>()
  const inProgress = new Set<CellRecord>()
  // Never set back: once the budget is spent, formulas that aren't computed yet show their text.
  let steps = 0
  const step = (depth: number, count = 1) => {
    steps += count
    if (steps > maxSteps || depth > maxDepth) refuse()
  }

  const valueAt = (sheet: string, row: number, column: number, depth: number): Value => {
    step(depth)
    const cell = findCell(sheet, row, column)
    return cell === 'missing' ? refuse() : cell && cellValue(cell, sheet, row, depth)
  }
  const cellValue = (cell: CellRecord, sheet: string, row: number, depth: number): Value => {
    // A cell in progress has been reached again through its own references, as when F1 asks for G1
    // and G1 for F1.
    if (failed.has(cell) || inProgress.has(cell) || cell.t === 'e') return refuse()
    // Asks with `has` because undefined is a proper result, from a reference to an empty cell.
    if (results.has(cell)) return results.get(cell)
    if (!needsEvaluation(cell)) {
      const { v } = cell
      return v instanceof Date || (typeof v === 'number' && !Number.isFinite(v)) ? refuse() : v
    }
    inProgress.add(cell)
    try {
      // Sheet and row are those of this cell, so a bare reference or ROW() inside it doesn't
      // depend on who asked.
      const value = evaluate(parseFormula(tokenizeFormula(cell.f!)), sheet, row, depth + 1)
      if (Array.isArray(value) || (typeof value === 'number' && !Number.isFinite(value))) return refuse()
      results.set(cell, value)
      return value
    } catch (error) {
      // Later requests for this cell fail at once instead of repeating the work.
      failed.add(cell)
      throw error
    } finally {
      inProgress.delete(cell)
    }
  }

  const evaluate = (node: FormulaNode, sheet: string, row: number, depth: number): Result => {
    step(depth)
    const inner = (next: FormulaNode) => evaluate(next, sheet, row, depth + 1)
    const single = (next: FormulaNode): Value => {
      const value = inner(next)
      return Array.isArray(value) ? refuse() : value
    }
    switch (node.kind) {
      case 'value':
        return node.value
      case 'ref': {
        const { address, end, sheet: named = sheet } = node
        if (!end) return valueAt(named, address.row, address.col, depth + 1)
        const [top, bottom] = [Math.min(address.row, end.row), Math.max(address.row, end.row)]
        const [left, right] = [Math.min(address.col, end.col), Math.max(address.col, end.col)]
        // Checked before the first cell is read, so that a huge range fails at once and doesn't
        // use up the budget of the others.
        if ((bottom - top + 1) * (right - left + 1) > maxSteps - steps) refuse()
        const values: Value[] = []
        for (let r = top; r <= bottom; r++) {
          for (let c = left; c <= right; c++) values.push(valueAt(named, r, c, depth + 1))
        }
        return values
      }
      case 'unary': {
        const value = toNumber(inner(node.value))
        return node.op === '-' ? -value : node.op === '%' ? value / 100 : value
      }
      case 'binary': {
        const [left, right] = [single(node.left), single(node.right)]
        if (node.op === '&') {
          const text = toText(left) + toText(right)
          return text.length <= maxTextLength ? text : refuse()
        }
        const holds = comparisons[node.op]
        return holds ? holds(compareValues(left, right)) : calculate(node.op, toNumber(left), toNumber(right))
      }
    }
    const { name, args } = node
    const [first, second, third] = args
    // Only the chosen branch is evaluated, so IF(A1=1,"yes",1/0) gives "yes" when A1 is 1. As
    // text, the condition may be TRUE or FALSE and nothing else.
    if (name === 'IF' && first && second && args.length <= 3) {
      const condition = single(first)
      const text = typeof condition === 'string' ? condition.toUpperCase() : undefined
      if (text !== undefined && text !== 'TRUE' && text !== 'FALSE') refuse()
      if (text === undefined ? condition : text === 'TRUE') return inner(second)
      return third ? inner(third) : false
    }
    if (name === 'ROW' && !first) return row + 1
    if (name === 'ROW' && first?.kind === 'ref' && args.length === 1) {
      // The lookup only tells whether the sheet exists. The cell's value isn't needed, and a range
      // answers with its first corner as written: ROW(B9:B5) is 9.
      return findCell(first.sheet ?? sheet, 0, 0) === 'missing' ? refuse() : first.address.row + 1
    }
    if (name === 'ROUND' && first && second && args.length === 2)
      return round(toNumber(inner(first)), toNumber(inner(second)))
    if (name === 'SUM' && first) {
      const total = args.reduce((sum, argument) => {
        const value = inner(argument)
        if (Array.isArray(value))
          return value.reduce<number>((all, each) => all + (typeof each === 'number' ? each : 0), sum)
        // Referenced cells add only if they hold numbers, while direct arguments are converted:
        // SUM(E1) is 0 for the text "3", but SUM("3",TRUE) is 4.
        if (argument.kind === 'ref') return sum + (typeof value === 'number' ? value : 0)
        return sum + toNumber(value)
      }, 0)
      return Number.isFinite(total) ? total : refuse()
    }
    // Unknown functions end here, and so do known ones with a wrong number of arguments.
    return refuse()
  }

  return {
    /** Writes value and text into a cell, or its formula as text. */
    fill(cell: CellRecord, sheet: string, row: number) {
      try {
        // A formula that points to an empty cell shows 0.
        const value = cellValue(cell, sheet, row, 0) ?? 0
        cell.t = typeof value === 'boolean' ? 'b' : typeof value === 'string' ? 's' : 'n'
        cell.v = value
        cell.w = formatCellValue(value, cell.z ?? 0, date1904)
      } catch {
        // Type and value stay as they were, so the cell still counts as open; `failed` makes
        // another attempt cheap.
        cell.w = `=${cell.f}`
      }
    },
  }
}

export type FormulaEvaluator = ReturnType<typeof createFormulaEvaluator>

/** A shared formula as it stands in another cell: references without "$" move along. */
export const moveFormula = (formula: string, rows: number, columns: number) =>
  formula.replace(
    /"(?:[^"]|"")*"|'(?:[^']|'')*'|(?<![\w.$])(\$?)([A-Za-z]{1,3})(\$?)(\d{1,7})(?![\w.(])/g,
    (whole, fixedColumn: string, letters: string | undefined, fixedRow: string, number: string) => {
      // Quoted texts and sheet names match as a whole and return unchanged, so that an "A1" inside
      // them doesn't move.
      if (!letters) return whole
      const row = Number(number) + (fixedRow ? 0 : rows)
      const column = columnIndex(letters) + (fixedColumn ? 0 : columns)
      // Columns count from 0 here and rows from 1. The tokenizer knows no "#", so a formula with a
      // lost reference shows as text.
      return column < 0 || row < 1 ? '#REF!' : `${fixedColumn}${columnLetters(column)}${fixedRow}${row}`
    },
  )

export const hasOpenFormulas = (rows: ReadonlyMap<number, SheetRow>) =>
  [...rows.values()].some(({ cells }) => cells.some(cell => cell && needsEvaluation(cell)))

/** Gives every formula without a value in these rows its value or its text. */
export const fillFormulas = (rows: ReadonlyMap<number, SheetRow>, sheet: string, evaluator: FormulaEvaluator) => {
  // The keys are row indexes from 0, as ROW expects them.
  for (const [row, { cells }] of rows) {
    for (const cell of cells) if (cell && needsEvaluation(cell)) evaluator.fill(cell, sheet, row)
  }
}
