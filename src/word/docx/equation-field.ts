// EQ fields: small formulas, and signs within signs, that a text spells out and no result stands for.

import type { PageElement, PageNode } from '../model'

/** A command up to its arguments, such as `\o\ac(`. */
const command = /\\([abdfilorsx])((?:\s*\\[a-z]+\d*)*)\s*\(/iy

/** What stands in the brackets that begin before `start`, in pieces, and the place behind them. */
const readArguments = (text: string, start: number) => {
  const pieces = ['']
  let depth = 1
  let at = start
  for (; at < text.length; at++) {
    const sign = text[at]
    const isEscaped = sign === '\\' && /[(),;\\]/.test(text[at + 1] ?? '')
    if (sign === '(') depth++
    else if (sign === ')' && --depth === 0) break
    if (depth === 1 && /[,;]/.test(sign)) pieces.push('')
    else pieces[pieces.length - 1] += isEscaped ? sign + text[++at] : sign
  }
  return { pieces, end: at + 1 }
}

const element = (tag: string, children: PageNode[], style?: string): PageElement => ({
  tag,
  children,
  ...(style && { attributes: { style } }),
})

const formula = (tag: string, ...parts: PageNode[][]) =>
  element('math', [
    element(
      tag,
      parts.map(part => element('mrow', [element('mtext', part)])),
    ),
  ])

/** Signs one upon the other, as a number in a circle. */
const overlay = (parts: PageNode[][]) =>
  element(
    'span',
    parts.map((part, index) => element('span', part, `grid-area:1/1;${index ? 'font-size:0.65em;' : ''}`)),
    'display:inline-grid;place-items:center;text-indent:0;',
  )

const write = (name: string, options: string, parts: PageNode[][]): PageNode[] => {
  const [first = [], ...others] = parts
  switch (name.toLowerCase()) {
    case 'f':
      return [formula('mfrac', first, others[0] ?? [])]
    case 'r':
      return [others[0]?.length ? formula('mroot', others[0], first) : formula('msqrt', others[0] ?? first)]
    case 's':
      return [element(/\\do/i.test(options) ? 'sub' : 'sup', first)]
    case 'o':
      return [overlay(parts)]
    case 'x':
      return [element('span', first, 'border:1px solid;')]
    case 'b':
      return ['(', ...first, ')']
    default:
      return parts.flatMap((part, index) => (index ? [' ', ...part] : part))
  }
}

const deepest = 20

/** What the instruction of an EQ field shows, without its first word. */
export const convertEquation = (text: string, depth = 0): PageNode[] => {
  const nodes: PageNode[] = []
  let plain = ''
  for (let at = 0; at < text.length; ) {
    command.lastIndex = at
    const found = depth < deepest ? command.exec(text) : null
    if (!found) {
      if (text[at] === '\\') at++
      plain += text[at++] ?? ''
      continue
    }
    const { pieces, end } = readArguments(text, command.lastIndex)
    if (plain) nodes.push(plain)
    plain = ''
    nodes.push(
      ...write(
        found[1],
        found[2],
        pieces.map(piece => convertEquation(piece, depth + 1)),
      ),
    )
    at = end
  }
  return plain ? [...nodes, plain] : nodes
}
