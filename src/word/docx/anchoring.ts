// Where objects stand that are anchored to a paragraph instead of lying in its text.

import { px } from './measures'
import type { Paper } from './section'
import type { Story } from './story'

export interface Anchor {
  width: number
  height?: number | undefined
  /** What distance or alignment are measured from, such as "page", "margin" or "paragraph". */
  horizontal: { from: string; align?: string | undefined; offset: number }
  vertical: { from: string; align?: string | undefined; offset: number }
  /** How text goes around: "none" lets it run across, "topAndBottom" keeps it off both sides. */
  wrap: 'none' | 'topAndBottom' | 'square'
  isBehind: boolean
  distance: { top: number; right: number; bottom: number; left: number }
}

/** Text beside an object needs at least this room. */
const leastRoom = 90

/** Distance from the left edge of the text. */
const leftOf = ({ width, horizontal }: Anchor, paper: Paper) => {
  const { from, align, offset } = horizontal
  const textWidth = paper.width - paper.left - paper.right
  const [start, room] =
    from === 'page'
      ? [-paper.left, paper.width]
      : from === 'leftMargin' || from === 'insideMargin'
        ? [-paper.left, paper.left]
        : from === 'rightMargin' || from === 'outsideMargin'
          ? [textWidth, paper.right]
          : [0, textWidth]
  if (align === 'center') return start + (room - width) / 2
  if (align === 'right' || align === 'outside') return start + room - width
  return start + (align ? 0 : offset)
}

/** Distance from the top of the text, for what is placed on the page and not at its paragraph. */
const topOf = ({ height = 0, vertical }: Anchor, paper: Paper) => {
  const { from, align, offset } = vertical
  const textHeight = paper.height - paper.top - paper.bottom
  const [start, room] =
    from === 'page'
      ? [-paper.top, paper.height]
      : from === 'topMargin'
        ? [-paper.top, paper.top]
        : from === 'bottomMargin'
          ? [textHeight, paper.bottom]
          : [0, textHeight]
  if (align === 'center') return start + (room - height) / 2
  if (align === 'bottom' || align === 'outside') return start + room - height
  return start + (align ? 0 : offset)
}

/** Whether an object placed on the page ends above its text, as letterheads do. */
const isAboveText = (anchor: Anchor, paper: Paper) =>
  anchor.height !== undefined && topOf(anchor, paper) + anchor.height <= 0

const isPlacedOnPage = ({ vertical }: Anchor) => !/^(?:paragraph|line|text|character)$/.test(vertical.from)

/**
 * CSS that puts an object where its anchor says. It is written before its paragraph, in the text of a page; places on
 * the paper count only while that page is its first sheet, since a page grows with its content.
 */
export const anchorCss = (anchor: Anchor, { paper, isFirstSheet, isRunning }: Story) => {
  const { width, wrap, distance, horizontal, vertical } = anchor
  const left = leftOf(anchor, paper)
  const textWidth = paper.width - paper.left - paper.right
  const onPage = isPlacedOnPage(anchor)
  const below = onPage ? 0 : vertical.offset
  const right = textWidth - left - width

  // What stands in a margin leaves no text to go around it, but for the running head in the upper one.
  const isOnFirstSheet = onPage && isFirstSheet
  const isInMargin =
    left + width <= 0 || right + width <= 0 || (isOnFirstSheet && !isRunning && isAboveText(anchor, paper))
  if (wrap === 'none' || isInMargin) {
    // What counts from its column stays where it is written, which may be in the cell of a table.
    const isInColumn = /^(?:column|character|text|char)$/.test(horizontal.from) && !horizontal.align
    const across = isInColumn ? `margin-left:${px(left)};` : `left:${px(left + paper.left)};`
    const down = isOnFirstSheet
      ? `top:${px(topOf(anchor, paper) + (isRunning ? paper.top : 0))};`
      : `margin-top:${px(below)};`
    return `position:absolute;z-index:${anchor.isBehind ? -1 : 1};${across}${down}`
  }
  const space = `${px(Math.max(0, below) + distance.top)}`
  if (wrap === 'topAndBottom' || Math.max(left, right) < leastRoom) {
    return `position:relative;z-index:1;clear:both;margin:${space} 0 ${px(distance.bottom)} ${px(left)};`
  }
  return left <= right
    ? `float:left;position:relative;z-index:1;margin:${space} ${px(distance.right)} ${px(distance.bottom)} ${px(left)};`
    : `float:right;position:relative;z-index:1;margin:${space} ${px(right)} ${px(distance.bottom)} ${px(distance.left)};`
}
