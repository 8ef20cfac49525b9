// Text as SVG text elements, each word at its measured place.

import type { PptTextFrame } from '../model/types'
import { fontSizeOf } from './measure'
import { isRightToLeft, orderLine } from './reading-order'
import { color, cssFont, escapeXml, linkUrl, n } from './safe'
import type { LayoutFragment, TextLayout } from './text-layout'
import { type Colors, decorationOf, drawnBaseline, linkAttributes, textColor, textEffects } from './text-look'

/**
 * What the fragments of one line share when they are drawn. The layout is needed for its height,
 * from which vertical text counts its columns.
 */
interface Placing {
  isVertical: boolean
  /** The paragraph begins at the right. */
  isFromRight: boolean
  layout: TextLayout
}

/** The area that a piece of text covers, which is wider than its advance where letters lean or throw shadows. */
const coveredArea = (fragment: LayoutFragment, { isVertical, layout }: Placing) => {
  const { width, ascent, descent, style } = fragment
  // A quarter of the font size on each side: 5 pixels at size 20, where a shadow is moved by only
  // 1.25.
  const reach = fontSizeOf(style) / 4
  const baseline = drawnBaseline(fragment)
  const [left, right] = [fragment.x - reach, fragment.x + width + reach]
  const [top, bottom] = [baseline - ascent - reach, baseline + descent + reach]
  // In vertical text the distance along the line runs downwards, and the distance from the
  // layout's top is counted from the right edge. Subtracting swaps the sides: with a height of
  // 100, a top of 10 and a bottom of 35 become right 90 and left 65.
  return isVertical
    ? { left: layout.height - bottom, right: layout.height - top, top: left, bottom: right }
    : { left, right, top, bottom }
}

const svgFragment = (fragment: LayoutFragment, placing: Placing, colors: Colors) => {
  const { style, bullet, ascent, descent } = fragment
  const { isVertical, isFromRight, layout } = placing
  const baseline = drawnBaseline(fragment)
  // Upright lines run through the middle of their letters; words that are read from the right begin there.
  const column = layout.height - baseline + (ascent - descent) / 2
  // With height 100, baseline 16, ascent 16 and descent 4, the column is at 100 - 16 + 6 = 90, the
  // middle between 80 and 100.
  const x = isVertical ? column : isFromRight ? fragment.x + fragment.width : fragment.x
  const y = isVertical ? fragment.x : baseline
  const decoration = decorationOf(style)
  // Shared by the letters and their effect copies, which differ only in place and fill. Preserved
  // white space keeps fragments that are nothing but spaces from collapsing, and textLength holds
  // stretched text to its measured width.
  const attributes = [
    `font-family="${escapeXml(cssFont(style.fontFamily))}"`,
    `font-size="${n(fontSizeOf(style))}"`,
    `font-weight="${style.bold ? 700 : 400}"`,
    `font-style="${style.italic ? 'italic' : 'normal'}"`,
    ...(isVertical ? ['writing-mode="vertical-rl" text-orientation="mixed"'] : []),
    // Brackets alone turn with their line; a word knows its own direction.
    ...(isFromRight
      ? [`direction="rtl" unicode-bidi="${/\p{L}/u.test(fragment.text) ? 'plaintext' : 'embed'}" text-anchor="start"`]
      : []),
    ...(decoration ? [`text-decoration="${decoration}"`] : []),
    ...(style.letterSpacing === undefined ? [] : [`letter-spacing="${n(style.letterSpacing)}"`]),
    ...(fragment.stretch === undefined ? [] : [`textLength="${n(fragment.width)}" lengthAdjust="spacingAndGlyphs"`]),
    'xml:space="preserve"',
  ].join(' ')
  const label = escapeXml(fragment.text)
  // Hidden copies stay out of the accessibility tree; otherwise a screen reader would meet the
  // same word several times. Bullets are hidden in the same way.
  const text = (dx: number, dy: number, fill: string, isHidden: boolean | undefined) =>
    `<text x="${n(x + dx)}" y="${n(y + dy)}" ${fill} ${attributes}${isHidden ? ' aria-hidden="true"' : ''}>${label}</text>`
  // SVG paints in document order, so the effects must come before the letters that cover them.
  const markup = [
    ...textEffects(style).map(({ dx, dy, color: fill, opacity }) =>
      text(dx, dy, `fill="${fill}" fill-opacity="${n(opacity)}"`, true),
    ),
    text(0, 0, `fill="${color(textColor(style, colors))}"`, bullet),
  ].join('')
  const link = linkUrl(style.hyperlink)
  if (!link) return markup
  const href = escapeXml(link)
  // Both attributes carry the target because older SVG readers know only xlink:href. Whether the
  // link stays inside the presentation is tested on its unescaped form.
  return `<a href="${href}" xlink:href="${href}"${linkAttributes(link)}>${markup}</a>`
}

/** Counts the clip paths of the page's life, so that no two slides share one. */
let clipCount = 0

const svgNamespaces = 'xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"'

/** Draws laid-out text. Everything that was laid out shows, also what reaches out of the frame. */
export const svgText = (layout: TextLayout, colors: Colors, frame: PptTextFrame) => {
  const isVertical = frame.direction !== undefined
  // Vertical text was laid out with its line length as width, so the two sides change places on
  // the page.
  const [width, height] = isVertical ? [layout.height, layout.width] : [layout.width, layout.height]
  // Starts as the frame and can only grow while the lines are drawn.
  const area = { left: 0, top: 0, right: width, bottom: isVertical ? height : Math.max(height, layout.requiredHeight) }
  const fromRight = frame.paragraphs.map(paragraph => !isVertical && isRightToLeft(paragraph))
  // The sum of the text area's left and right edges: width 200 with margins 10 and 30 gives 10 +
  // 170 = 180.
  const edges = layout.width + frame.margins.left - frame.margins.right
  // Besides making markup this widens the area, so it must run before the box is computed.
  // Fragments are measured after they were put in reading order, at the places where they are
  // drawn.
  const lines = layout.lines.map(line => {
    const { paragraphIndex } = line
    const placing = { isVertical, isFromRight: fromRight[paragraphIndex], layout }
    const fragments = isVertical ? line.fragments : orderLine(line.fragments, placing.isFromRight, edges)
    for (const fragment of fragments) {
      const covered = coveredArea(fragment, placing)
      area.left = Math.min(area.left, covered.left)
      area.top = Math.min(area.top, covered.top)
      area.right = Math.max(area.right, covered.right)
      area.bottom = Math.max(area.bottom, covered.bottom)
    }
    // The attribute holds the paragraph's index, so wrapped lines of one paragraph carry the same
    // value.
    return `<g data-ppt-line="${paragraphIndex}">${fragments.map(fragment => svgFragment(fragment, placing, colors)).join('')}</g>`
  })
  const isTurned = frame.direction === 'vertical270'
  // Half a turn about the frame's centre takes each point to width - x and height - y, so the
  // right and bottom edges become the new origin. With width 100 and a right edge of 105, the box
  // begins at -5.
  const [x, y] = isTurned ? [width - area.right, height - area.bottom] : [area.left, area.top]
  const box = [x, y, area.right - area.left, area.bottom - area.top].map(n)
  const place = `x="${box[0]}" y="${box[1]}" width="${box[2]}" height="${box[3]}"`
  // The counter moves on with each call, so drawing the same layout twice gives different markup.
  const clip = `ppt-text-clip-${++clipCount}`
  const turn = isTurned ? ` transform="translate(${n(width)} ${n(height)}) rotate(180)"` : ''
  // The clip sits on the outer group and the turn on the inner one: the box is already in turned
  // coordinates, and a clip on the turned group would be rotated with it. As the view box equals
  // the placed size, one unit stays one pixel.
  return `<svg ${svgNamespaces} ${place} viewBox="${box.join(' ')}" overflow="hidden" data-ppt-layout="measured" data-ppt-text-output="svg" data-ppt-font-scale="${n(layout.scale)}"><defs><clipPath id="${clip}" clipPathUnits="userSpaceOnUse"><rect ${place}/></clipPath></defs><g clip-path="url(#${clip})"><g${turn}>${lines.join('')}</g></g></svg>`
}
