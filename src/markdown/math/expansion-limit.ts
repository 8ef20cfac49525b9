import type Katex from 'katex'

/** The part of the typesetter that replaces macros by what they stand for. */
interface MacroExpander {
  /** Answers how many tokens took the place of the next one; false if it is no macro. */
  expandOnce(expandableOnly?: boolean): number | false
}

/** Three times what the longest source can hold by itself. */
const mostTokens = 30_000

/**
 * Makes the typesetter refuse a formula whose macros bring more than 30,000 tokens. Its own cap counts expansions,
 * however much each one brings: 200 uses of one long macro, a source of 2,400 characters, would keep it busy for a
 * minute.
 */
export const limitExpansions = (katex: typeof Katex) => {
  const limit = (expander: object) => {
    const prototype = Object.getPrototypeOf(expander) as MacroExpander
    const { expandOnce } = prototype
    const brought = new WeakMap<MacroExpander, number>()
    prototype.expandOnce = function (expandableOnly) {
      const count = expandOnce.call(this, expandableOnly)
      if (count === false) return false
      const total = (brought.get(this) ?? 0) + count
      if (total > mostTokens) throw new katex.ParseError('The macros of this formula bring too much')
      brought.set(this, total)
      return count
    }
    return ''
  }
  // Only a macro that is a function gets to see the expander.
  katex.renderToString('\\expander', { macros: { '\\expander': limit } })
}
