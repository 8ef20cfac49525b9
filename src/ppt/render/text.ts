// A text frame as markup for its slide: text elements at measured places, or HTML inside the SVG where that is wanted or
// nothing can measure.

import type { Diagnostic, PptParagraph, PptTextFrame } from '../model/types'
import { createLineMeasurer, type TextMeasurer } from './measure'
import { isBidirectional } from './reading-order'
import { finite } from './safe'
import { measuredHtml, nativeHtml } from './text-html'
import { layoutText, type TextLayout, type TextLayoutOptions } from './text-layout'
import type { Colors } from './text-look'
import { svgText } from './text-svg'

export interface TextRenderOptions {
  /** "measured" places each word itself; otherwise the web view breaks the lines. */
  textLayout?: string | undefined
  /** "svg" writes no HTML, and measures therefore. */
  textOutput?: string | undefined
  textMeasurer?: TextMeasurer | undefined
  warnings?: Diagnostic[] | undefined
  slideId?: number | undefined
  shapeId?: number | undefined
  /** Hears of the layout of horizontal text before it is drawn. */
  onLayout?: ((layout: TextLayout) => void) | undefined
}

const messages = {
  TEXT_SHADOW_APPROXIMATED:
    'Character shadow uses a proportional offset and fixed opacity; exact Office shadow geometry is not reproduced',
  TEXT_EMBOSS_APPROXIMATED:
    'Character emboss uses opposing highlight/shadow offsets; exact Office lighting is not reproduced',
  TEXT_TAB_DEFAULT_APPROXIMATED:
    'A nonpositive saved default tab step uses a 48px compatibility grid; PowerPoint tab behavior for this value is not fully specified',
  TEXT_VERTICAL_SVG_APPROXIMATED:
    'Native SVG vertical glyphs use measured column advances; Office-specific vertical fitting remains approximate',
  TEXT_BIDI_SVG_APPROXIMATED:
    'Native SVG direction and shaping retain bidirectional text; mixed-script line layout remains approximate',
  TEXT_LINE_METRICS_APPROXIMATED:
    'Normal baseline advance is unavailable from the text measurer; relative line spacing uses nominal font size rather than font bounding-box height',
  TEXT_LAYOUT_OVERFLOW: 'Measured text exceeds its frame after the requested fit policy',
  TEXT_SVG_MEASUREMENT_UNAVAILABLE:
    'Canvas or a supplied text measurer is unavailable; browser foreign-object text layout is used',
  TEXT_MEASUREMENT_UNAVAILABLE:
    'Canvas or a supplied text measurer is unavailable; browser foreign-object text layout is used',
  TEXT_DIRECTION_NATIVE_LAYOUT: 'Vertical or bidirectional text uses the native browser foreign-object layout path',
  TEXT_TABS_NATIVE: 'Explicit tab alignment requires measured layout; native layout uses uniform default tab stops',
  TEXT_DISTRIBUTED_NATIVE:
    'Distributed alignment uses browser inter-character justification; measured layout supplies explicit character positions',
  TEXT_AUTOFIT_NATIVE:
    'Dynamic text autofit requires measured horizontal layout; the native path retains the source frame bounds',
}

/** Tells what is only nearly right; each code once. */
const report = (
  { warnings, slideId, shapeId }: TextRenderOptions,
  found: Partial<Record<keyof typeof messages, boolean>>,
) => {
  for (const [code, isFound] of Object.entries(found)) {
    if (!isFound) continue
    warnings?.push({
      code,
      severity: 'warning',
      message: messages[code as keyof typeof messages],
      ...(slideId !== undefined && { slideId }),
      ...(shapeId !== undefined && { shapeId }),
    })
  }
}

const isPlainText = ({ direction, paragraphs }: PptTextFrame) =>
  direction === undefined &&
  paragraphs.every(({ runs, style }) => style.direction !== 'rtl' && !runs.some(({ text }) => isBidirectional(text)))

const opposite = { left: 'right', right: 'left' } as const

/** Paragraphs that begin at the right are laid out from the left and mirrored later, their alignment included. */
const mirrorAlignment = (paragraph: PptParagraph): PptParagraph => {
  const { direction, alignment } = paragraph.style
  if (direction !== 'rtl' || (alignment !== 'left' && alignment !== 'right')) return paragraph
  return { ...paragraph, style: { ...paragraph.style, alignment: opposite[alignment] } }
}

/** Text whose lines the web view breaks. */
const flowingText = (
  frame: PptTextFrame,
  width: number,
  height: number,
  colors: Colors,
  options: TextRenderOptions,
) => {
  report(options, {
    TEXT_TABS_NATIVE: frame.paragraphs.some(({ style }) => style.tabStops?.length),
    TEXT_DISTRIBUTED_NATIVE: frame.paragraphs.some(({ style }) => style.alignment === 'distributed'),
    TEXT_AUTOFIT_NATIVE: (frame.autofit ?? 'none') !== 'none',
  })
  return nativeHtml(frame, width, height, colors)
}

/** Which share of what is too wide reaches out of the frame at its left. */
const leftOverhang = { left: 0, justify: 0, distributed: 0, center: 0.5, right: 1 }

/**
 * Lays out a frame whose text doesn't wrap. Lines that are too wide for it reach out where their alignment lets them, all
 * in one block.
 */
const layoutUnwrapped = (frame: PptTextFrame, options: TextLayoutOptions) => {
  const layout = layoutText(frame, options)
  const overhang = leftOverhang[frame.paragraphs[0]?.style.alignment ?? 'left']
  if (!layout.overflowX || !overhang) return layout
  const ends = layout.lines.flatMap(({ fragments }) => fragments.map(({ x, width }) => x + width))
  const width = ends.reduce((most, end) => Math.max(most, end), 0) + frame.margins.right
  const widened = layoutText(frame, { ...options, width })
  for (const { fragments } of widened.lines) {
    for (const fragment of fragments) fragment.x -= (width - options.width) * overhang
  }
  return { ...widened, width: options.width, overflowX: true }
}

/** Puts the block of all lines into the middle of its frame. */
const centerBlock = (layout: TextLayout, { isCentered, margins }: PptTextFrame) => {
  if (!isCentered) return layout
  const fragments = layout.lines.flatMap(line => line.fragments)
  const left = fragments.reduce((least, { x }) => Math.min(least, x), Infinity)
  const right = fragments.reduce((most, { x, width }) => Math.max(most, x + width), -Infinity)
  const shift = (layout.width + margins.left - margins.right - left - right) / 2
  if (Number.isFinite(shift)) for (const fragment of fragments) fragment.x += shift
  return layout
}

/** Text that is too high for its frame reaches out at the top as its anchor wants it, where the frame doesn't grow. */
const anchorOverflow = (layout: TextLayout, { verticalAlignment }: PptTextFrame) => {
  const excess = layout.requiredHeight - layout.height
  const share = { top: 0, middle: 0.5, bottom: 1 }[verticalAlignment]
  if (!(excess > 0 && share > 0)) return layout
  for (const line of layout.lines) {
    line.y -= excess * share
    line.baseline -= excess * share
    for (const fragment of line.fragments) fragment.baseline -= excess * share
  }
  return layout
}

/** The layout of the frame; a vertical one is laid out as if it were turned upright. */
const layoutFrame = (frame: PptTextFrame, width: number, height: number, measurer: TextMeasurer) => {
  const scales = { scale: frame.fontScale, lineSpacingScale: frame.lineSpacingScale, staysInside: true }
  if (!frame.direction) {
    const ordered = { ...frame, paragraphs: frame.paragraphs.map(mirrorAlignment) }
    const options = { width, height, measurer, autofit: frame.autofit, ...scales }
    const layout = frame.wrap ? layoutText(ordered, options) : layoutUnwrapped(ordered, options)
    return anchorOverflow(centerBlock(layout, frame), frame)
  }
  const { left, top, right, bottom } = frame.margins
  const upright = { ...frame, margins: { left: top, right: bottom, top: right, bottom: left } }
  return anchorOverflow(
    layoutText(upright, { width: height, height: width, measurer, autofit: 'none', ...scales }),
    frame,
  )
}

/**
 * Draws a frame of this size from its top left corner. The colours are those of the slide that is drawn, also for text
 * that comes from its master.
 */
export const renderText = (
  frame: PptTextFrame,
  width: number,
  height: number,
  colors: Colors = [],
  options: TextRenderOptions = {},
) => {
  const runs = frame.paragraphs.flatMap(paragraph => paragraph.runs)
  report(options, {
    TEXT_SHADOW_APPROXIMATED: runs.some(({ style }) => style.shadow),
    TEXT_EMBOSS_APPROXIMATED: runs.some(({ style }) => style.emboss),
    TEXT_TAB_DEFAULT_APPROXIMATED: frame.paragraphs.some(
      paragraph =>
        finite(paragraph.style.defaultTabSize, 1) <= 0 && paragraph.runs.some(({ text }) => text.includes('\t')),
    ),
  })
  const wantsSvg = options.textOutput === 'svg'
  if (!wantsSvg && options.textLayout !== 'measured') return flowingText(frame, width, height, colors, options)
  const isPlain = isPlainText(frame)
  const measurer = wantsSvg || isPlain ? (options.textMeasurer ?? createLineMeasurer()) : undefined
  if (!measurer) {
    report(options, {
      TEXT_SVG_MEASUREMENT_UNAVAILABLE: isPlain && wantsSvg,
      TEXT_MEASUREMENT_UNAVAILABLE: isPlain && !wantsSvg,
      TEXT_DIRECTION_NATIVE_LAYOUT: !isPlain,
    })
    return flowingText(frame, width, height, colors, options)
  }
  const layout = layoutFrame(frame, width, height, measurer)
  if (!frame.direction) options.onLayout?.(layout)
  report(options, {
    TEXT_VERTICAL_SVG_APPROXIMATED: frame.direction !== undefined,
    TEXT_BIDI_SVG_APPROXIMATED: !isPlain && !frame.direction,
    TEXT_LINE_METRICS_APPROXIMATED: layout.lineMetricsApproximate,
    TEXT_LAYOUT_OVERFLOW: layout.overflowX || layout.overflowY,
  })
  return wantsSvg ? svgText(layout, colors, frame) : measuredHtml(layout, colors)
}
