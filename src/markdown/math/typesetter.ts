import type { KatexOptions } from 'katex'
import { limitExpansions } from './expansion-limit'

/** Set by the typesetter's own script, which the page loads first. */
declare const katex: typeof import('katex').default

const longestSource = 10_000

/** Elements within one another. Laying out twice as many can end the web view's process, and the app with it. */
const deepestNesting = 500

const options: KatexOptions = {
  throwOnError: true,
  trust: false,
  strict: 'ignore',
  maxExpand: 1000,
  maxSize: 20,
  output: 'html',
  globalGroup: false,
}

/** Whether the page could load the typesetter. */
export const isTypesetterLoaded = typeof katex !== 'undefined'

if (isTypesetterLoaded) limitExpansions(katex)

/** Whether the host's value can be a formula: text of bounded length. */
export const isSource = (value: unknown): value is string => typeof value === 'string' && value.length <= longestSource

const isTooDeep = (element: Element) => {
  let level = [element]
  for (let depth = 0; depth < deepestNesting && level.length; depth++) {
    level = level.flatMap(({ children }) => [...children])
  }
  return level.length > 0
}

/** Typesets a formula into an element. Throws for a formula with a fault, or one that can't be laid out. */
export const typeset = (source: string, display: boolean, target: HTMLElement) => {
  katex.render(source, target, { ...options, displayMode: display })
  if (!isTooDeep(target)) return
  target.textContent = ''
  throw new RangeError('The formula is nested too deeply')
}
