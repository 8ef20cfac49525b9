// The order in which the words of a line stand where some of them are read from right to left. This is the core of the
// Unicode bidirectional algorithm (UAX #9), by words and without its explicit controls.

import type { PptParagraph } from '../model/types'
import type { LayoutFragment } from './text-layout'

const rightToLeftLetter = /[\p{Script=Arabic}\p{Script=Hebrew}]/u
const startsRightToLeft = /^[\s\d\p{P}]*[\p{Script=Arabic}\p{Script=Hebrew}]/u
const directionControl = /[\u202a-\u202e\u2066-\u2069]/

/** Whether text has words, or marks, that aren't read from left to right. */
export const isBidirectional = (text: string) => rightToLeftLetter.test(text) || directionControl.test(text)

/** Whether a paragraph begins at the right: when it says so, or says nothing and its first word does. */
export const isRightToLeft = ({ style, runs }: PptParagraph) =>
  style.direction ? style.direction === 'rtl' : startsRightToLeft.test(runs.map(({ text }) => text).join(''))

type Side = 'left' | 'right'

/** From which side each word is read, or "number" for a number among words that are read from the right. */
const wordSides = (fragments: readonly LayoutFragment[], base: Side) => {
  let context = base
  return fragments.map(({ text, bullet }) => {
    if (bullet) return base
    const letter = /\p{L}/u.exec(text)?.[0]
    if (letter) return (context = rightToLeftLetter.test(letter) ? 'right' : 'left')
    if (!/\p{Nd}/u.test(text)) return undefined
    return context === 'right' ? 'number' : 'left'
  })
}

/** Even levels are read from the left, odd ones from the right. */
const wordLevels = (fragments: readonly LayoutFragment[], base: Side) => {
  const sides = wordSides(fragments, base)
  const following: Side[] = []
  let side = base
  const sideOf = (word: Side | 'number') => (word === 'number' ? 'right' : word)
  for (let at = sides.length - 1; at >= 0; at--) {
    const word = sides[at]
    if (word) side = sideOf(word)
    following[at] = side
  }
  side = base
  return sides.map((word, at) => {
    if (word) side = sideOf(word)
    // A space or mark goes with the words around it where these agree, and otherwise with the paragraph.
    const own = word ?? (side === following[at] ? side : base)
    if (own === 'number') return 2
    return own === 'right' ? 1 : base === 'right' ? 2 : 0
  })
}

/** Mirrors each stretch of words from this level on in its own place. */
const mirrorStretches = (fragments: LayoutFragment[], levels: readonly number[], least: number) => {
  for (let from = 0; from < fragments.length; from++) {
    if (levels[from] < least) continue
    let to = from
    while (to + 1 < fragments.length && levels[to + 1] >= least) to++
    const edges = fragments[from].x + fragments[to].x + fragments[to].width
    for (let at = from; at <= to; at++) fragments[at] = mirror(fragments[at], edges)
    from = to
  }
}

const mirror = (fragment: LayoutFragment, edges: number): LayoutFragment => ({
  ...fragment,
  x: edges - fragment.x - fragment.width,
})

/**
 * The fragments of a line, which its layout set one after the other from the left, where a reader expects them. `edges` is
 * the sum of the left and the right edge of the text's box.
 */
export const orderLine = (fragments: readonly LayoutFragment[], isFromRight: boolean, edges: number) => {
  const ordered = [...fragments]
  if (!isFromRight && !fragments.some(({ text }) => rightToLeftLetter.test(text))) return ordered
  const levels = wordLevels(fragments, isFromRight ? 'right' : 'left')
  mirrorStretches(ordered, levels, 2)
  if (isFromRight) return ordered.map(fragment => mirror(fragment, edges))
  mirrorStretches(ordered, levels, 1)
  return ordered
}
