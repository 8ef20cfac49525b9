import type { KatexOptions } from 'katex'
import { limitExpansions } from './expansion-limit'

/** Set by the typesetter's own script, which the page loads first. */
declare const katex: typeof import('katex').default

const longestSource = 10_000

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

/** Typesets a formula into an element. Throws for a formula with a fault. */
export const typeset = (source: string, display: boolean, target: HTMLElement) =>
  katex.render(source, target, { ...options, displayMode: display })
