// Formulas of office documents (OMML) as MathML.

import { lookup } from '../lookup'
import type { PageElement, PageNode } from '../model'
import { childOf, elementsOf, isOn, textOf, type XmlElement } from './xml'

/**
 * The `attributes` key is left out altogether when none are given, since spreading undefined adds
 * nothing.
 */
const element = (tag: string, children: PageNode[], attributes?: Record<string, string>): PageElement => ({
  tag,
  children,
  ...(attributes && { attributes }),
})

/** The content of an argument as one element. */
const argument = (holder: XmlElement | undefined, ...path: string[]) =>
  element('mrow', convertAll(childOf(holder, ...path)))

/**
 * Undefined when the property or its `m:val` is missing, so callers add their own default with
 * `??`. An empty string counts as a value and is kept.
 */
const childValue = (holder: XmlElement, properties: string, name: string) =>
  childOf(holder, properties, name)?.attributes['m:val']

/**
 * Recurses through `convert`, which may give no node, one or several for an element; `flatMap`
 * joins them in document order.
 */
const convertAll = (holder: XmlElement | undefined): PageNode[] => elementsOf(holder).flatMap(convert)

/** Letters are names, digits numbers, and the rest operators. */
const convertText = (text: string): PageNode[] =>
  [...text.matchAll(/\d+(?:[.,]\d+)*|\p{L}|\s+|[^\s\d\p{L}]/gu)].map(([token]) => {
    // MathML trims and collapses ordinary white space inside its elements, so each character
    // becomes a no-break space to keep its width.
    if (/^\s/.test(token)) return element('mtext', [token.replace(/\s/g, '\u00a0')])
    // "2x+10.5" gives mn 2, mi x, mo + and mn 10.5. A point or comma belongs to a number only with
    // digits after it, so "3." ends in an operator.
    return element(/^\d/.test(token) ? 'mn' : /^\p{L}/u.test(token) ? 'mi' : 'mo', [token])
  })

const convertRun = (run: XmlElement): PageNode[] => {
  // Texts are joined before they are split into tokens, so a number spread over several text
  // elements stays one `mn`.
  const text = elementsOf(run)
    .filter(({ name }) => name === 'm:t' || name === 'w:t')
    .map(textOf)
    .join('')
  const isPlain = childOf(run, 'm:rPr', 'm:nor') || childValue(run, 'm:rPr', 'm:sty') === 'p'
  // Two letters in a row make a word: a plain "max" stays whole in one `mtext`, while a plain "x"
  // or "2+3" still becomes names, numbers and operators.
  return isPlain && /\p{L}{2}/u.test(text) ? [element('mtext', [text])] : convertText(text)
}

const convertFraction = (fraction: XmlElement) => {
  const parts = [argument(fraction, 'm:num'), argument(fraction, 'm:den')]
  const type = childValue(fraction, 'm:fPr', 'm:type')
  // Linear and skewed fractions both become a row with a slash. Other types are stacked, and
  // `noBar` hides the line by giving it no thickness.
  if (type === 'lin' || type === 'skw') return element('mrow', [parts[0], element('mo', ['/']), parts[1]])
  return element('mfrac', parts, type === 'noBar' ? { linethickness: '0' } : undefined)
}

const convertNary = (nary: XmlElement) => {
  const sign = element('mo', [childValue(nary, 'm:naryPr', 'm:chr') ?? '∫'], { largeop: 'true' })
  // A missing limit still yields an empty `mrow`, because `msubsup` and `munderover` need exactly
  // three children in this order.
  const limits = [argument(nary, 'm:sub'), argument(nary, 'm:sup')]
  const isBeside = childValue(nary, 'm:naryPr', 'm:limLoc') === 'subSup'
  return element('mrow', [element(isBeside ? 'msubsup' : 'munderover', [sign, ...limits]), argument(nary, 'm:e')])
}

const convertDelimiters = (delimited: XmlElement) => {
  const sign = (name: string, fallback: string) => {
    // Only a missing character takes the fallback. One given as empty draws nothing, so "{" with
    // an empty end stands open on the right.
    const value = childValue(delimited, 'm:dPr', name) ?? fallback
    return value ? [element('mo', [value], { stretchy: 'true' })] : []
  }
  // The separator goes before each part but the first: parts a and b give (a|b) by default.
  const parts = elementsOf(delimited, 'm:e').flatMap((part, index) => [
    ...(index ? sign('m:sepChr', '|') : []),
    element('mrow', convertAll(part)),
  ])
  return element('mrow', [...sign('m:begChr', '('), ...parts, ...sign('m:endChr', ')')])
}

const convertRadical = (radical: XmlElement) => {
  const hidden = childOf(radical, 'm:radPr', 'm:degHide')
  // An empty degree counts as none even when it is not hidden; otherwise the root would be an
  // `mroot` with a blank index.
  const hasDegree = !(hidden && isOn(hidden.attributes['m:val'])) && elementsOf(childOf(radical, 'm:deg')).length > 0
  // `mroot` takes the base first and the degree second.
  return hasDegree
    ? element('mroot', [argument(radical, 'm:e'), argument(radical, 'm:deg')])
    : element('msqrt', [argument(radical, 'm:e')])
}

const cell = (child: XmlElement) => element('mtd', convertAll(child))

/**
 * Each entry turns one element into exactly one. Arguments go through `argument` because `msup`,
 * `munder` and their like tell their children apart by position, so even an empty one must keep
 * its place. In `m:sPre` the scripts after `mprescripts` are those that stand before the base.
 */
const converters = lookup<(holder: XmlElement) => PageElement>({
  'm:f': convertFraction,
  'm:nary': convertNary,
  'm:d': convertDelimiters,
  'm:rad': convertRadical,
  'm:sSup': holder => element('msup', [argument(holder, 'm:e'), argument(holder, 'm:sup')]),
  'm:sSub': holder => element('msub', [argument(holder, 'm:e'), argument(holder, 'm:sub')]),
  'm:sSubSup': holder =>
    element('msubsup', [argument(holder, 'm:e'), argument(holder, 'm:sub'), argument(holder, 'm:sup')]),
  'm:sPre': holder =>
    element('mmultiscripts', [
      argument(holder, 'm:e'),
      element('mprescripts', []),
      argument(holder, 'm:sub'),
      argument(holder, 'm:sup'),
    ]),
  'm:limLow': holder => element('munder', [argument(holder, 'm:e'), argument(holder, 'm:lim')]),
  'm:limUpp': holder => element('mover', [argument(holder, 'm:e'), argument(holder, 'm:lim')]),
  'm:func': holder =>
    element('mrow', [argument(holder, 'm:fName'), element('mo', ['\u2061']), argument(holder, 'm:e')]),
  'm:acc': holder =>
    element('mover', [argument(holder, 'm:e'), element('mo', [childValue(holder, 'm:accPr', 'm:chr') ?? '^'])], {
      accent: 'true',
    }),
  'm:bar': holder =>
    element(childValue(holder, 'm:barPr', 'm:pos') === 'top' ? 'mover' : 'munder', [
      argument(holder, 'm:e'),
      element('mo', ['‾'], { stretchy: 'true' }),
    ]),
  'm:groupChr': holder =>
    element(childValue(holder, 'm:groupChrPr', 'm:pos') === 'top' ? 'mover' : 'munder', [
      argument(holder, 'm:e'),
      element('mo', [childValue(holder, 'm:groupChrPr', 'm:chr') ?? '⏟'], { stretchy: 'true' }),
    ]),
  'm:m': holder =>
    element(
      'mtable',
      elementsOf(holder, 'm:mr').map(row => element('mtr', elementsOf(row, 'm:e').map(cell))),
    ),
  'm:eqArr': holder =>
    element(
      'mtable',
      elementsOf(holder, 'm:e').map(row => element('mtr', [cell(row)])),
    ),
})

const convert = (node: XmlElement): PageNode[] => {
  // Runs are handled apart from the table because one run can give several nodes, whereas a
  // converter gives one.
  if (node.name === 'm:r') return convertRun(node)
  const known = converters[node.name]
  if (known) return [known(node)]
  // Properties hold no text; anything else is passed through to what it holds.
  return node.name.endsWith('Pr') ? [] : convertAll(node)
}

/** Converts `m:oMath`, or `m:oMathPara`, which stands on a line of its own. */
export const convertMath = (math: XmlElement): PageElement =>
  element('math', convertAll(math), math.name === 'm:oMathPara' ? { display: 'block' } : undefined)
