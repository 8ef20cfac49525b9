// Preset shapes whose outlines were published for the newer file format, by their number in the old one (MSOSPT of
// MS-ODRAW): callouts, braces, block arrows, flowchart signs, buttons. They also tell where in a shape its text goes.

import { presetShapes } from '../../codecs/drawing/preset-shapes'
import { adjustedPreset, fillVeils, type Geometry } from '../../codecs/drawing/shape-geometry'
import { escapeXml, finite } from './safe'

/** Names by number, from the first on; gaps are shapes that only the old format knows, or text effects. */
const namesFrom = (first: number, names: string) =>
  names.split(' ').flatMap((name, index): [number, string][] => (name === '-' ? [] : [[first + index, name]]))

const names = new Map([
  ...namesFrom(
    1,
    'rect roundRect ellipse diamond triangle rtTriangle parallelogram - hexagon octagon plus star5 rightArrow - homePlate cube - star16 - - plaque can donut',
  ),
  ...namesFrom(
    41,
    'callout1 callout2 callout3 accentCallout1 accentCallout2 accentCallout3 borderCallout1 borderCallout2 borderCallout3 accentBorderCallout1 accentBorderCallout2 accentBorderCallout3 ribbon ribbon2 chevron pentagon noSmoking star8 star16 star32 wedgeRectCallout wedgeRoundRectCallout wedgeEllipseCallout wave foldedCorner leftArrow downArrow upArrow leftRightArrow upDownArrow irregularSeal1 irregularSeal2 lightningBolt heart - quadArrow leftArrowCallout rightArrowCallout upArrowCallout downArrowCallout leftRightArrowCallout upDownArrowCallout quadArrowCallout bevel leftBracket rightBracket leftBrace rightBrace leftUpArrow bentUpArrow bentArrow star24 stripedRightArrow notchedRightArrow blockArc smileyFace verticalScroll horizontalScroll circularArrow - uturnArrow curvedRightArrow curvedLeftArrow curvedUpArrow curvedDownArrow cloudCallout ellipseRibbon ellipseRibbon2 flowChartProcess flowChartDecision flowChartInputOutput flowChartPredefinedProcess flowChartInternalStorage flowChartDocument flowChartMultidocument flowChartTerminator flowChartPreparation flowChartManualInput flowChartManualOperation flowChartConnector flowChartPunchedCard flowChartPunchedTape flowChartSummingJunction flowChartOr flowChartCollate flowChartSort flowChartExtract flowChartMerge flowChartOfflineStorage flowChartOnlineStorage flowChartMagneticTape flowChartMagneticDisk flowChartMagneticDrum flowChartDisplay flowChartDelay',
  ),
  ...namesFrom(
    176,
    'flowChartAlternateProcess flowChartOffpageConnector borderCallout1 borderCallout1 borderCallout1 borderCallout1 leftRightUpArrow sun moon bracketPair bracePair star4 doubleWave actionButtonBlank actionButtonHome actionButtonHelp actionButtonInformation actionButtonForwardNext actionButtonBackPrevious actionButtonEnd actionButtonBeginning actionButtonReturn actionButtonDocument actionButtonSound actionButtonMovie',
  ),
])

/** Shapes that are drawn well enough as plain polygons and curves, and those of which the old format has its own idea. */
const plainShapes = new Set([
  1, 2, 3, 4, 5, 6, 7, 9, 10, 11, 13, 15, 23, 55, 66, 67, 68, 69, 70, 109, 110, 111, 116, 120,
])

/** Brackets and braces, which the old format never fills. */
const unfilled = new Set([85, 86, 87, 88, 185, 186])

type Properties = Readonly<Record<string, unknown>>
type Adjusts = Readonly<Record<string, number>>

const whole = 100_000

/** The old format counts in 1/21600 of a shape's box, the new one in 1/100000 of its width, height or shorter side. */
interface Scale {
  /** A share of the shorter side. */
  short: (value: number) => number
  /** A distance along the width or the height, as a share of the shorter side. */
  across: (value: number) => number
  down: (value: number) => number
  share: (value: number) => number
}

const scaleOf = (width: number, height: number): Scale => {
  const shorter = Math.min(width, height) || 1
  const share = (value: number) => (value / 21_600) * whole
  return {
    short: share,
    share,
    across: value => share(value) * (width / shorter),
    down: value => share(value) * (height / shorter),
  }
}

/** Makes the new values of the old ones, which a shape has from the first on. */
type Convert = (values: readonly number[], scale: Scale) => Adjusts

/** The tip of a callout, counted from the middle. */
const callout: Convert = ([x, y], { share }) => ({ adj1: share(x - 10_800), adj2: share(y - 10_800) })
const brace: Convert = ([curl, tip], { down, share }) => ({ adj1: down(curl), adj2: share(tip) })
const bracket: Convert = ([curl], { down }) => ({ adj: down(curl) })
const corner: Convert = ([size], { short }) => ({ adj: short(size) })
const barb: Convert = ([neck, side], { across, share }) => ({
  adj1: share(21_600 - 2 * side),
  adj2: across(21_600 - neck),
})

/** A box with an arrow on one side: the box's edge, the head's side and base, and the side of the shaft. */
const arrowCallout =
  (length: 'across' | 'down', width: 'across' | 'down', pointsOn = false): Convert =>
  ([edge, side, base, shaft], scale) => {
    const fromTip = (value: number) => (pointsOn ? 21_600 - value : value)
    return {
      adj1: scale[width](21_600 - 2 * shaft),
      adj2: scale[width](10_800 - side),
      adj3: scale[length](fromTip(base)),
      adj4: scale.share(21_600 - fromTip(edge)),
    }
  }

/** By shape: the values that it has unless it says otherwise, and what they become. */
const conversions: Readonly<Record<number, readonly [defaults: number[], convert: Convert]>> = {
  2: [[3600], corner],
  13: [[16_200, 5400], barb],
  16: [[5400], corner],
  21: [[3600], corner],
  22: [[5400], ([cap], { down }) => ({ adj: down(cap) })],
  61: [[1350, 25_920], callout],
  62: [[1350, 25_920], callout],
  63: [[1350, 25_920], callout],
  65: [[18_900], ([fold], { short }) => ({ adj: short(21_600 - fold) })],
  66: [[5400, 5400], ([neck, side], scale) => barb([21_600 - neck, side], scale)],
  67: [
    [16_200, 5400],
    ([neck, side], { down, share }) => ({ adj1: share(21_600 - 2 * side), adj2: down(21_600 - neck) }),
  ],
  68: [[5400, 5400], ([neck, side], { down, share }) => ({ adj1: share(21_600 - 2 * side), adj2: down(neck) })],
  77: [[7200, 5400, 3600, 8100], arrowCallout('across', 'down')],
  78: [[14_400, 5400, 18_000, 8100], arrowCallout('across', 'down', true)],
  79: [[7200, 5400, 3600, 8100], arrowCallout('down', 'across')],
  80: [[14_400, 5400, 18_000, 8100], arrowCallout('down', 'across', true)],
  84: [[2700], corner],
  85: [[1800], bracket],
  86: [[1800], bracket],
  87: [[1800, 10_800], brace],
  88: [[1800, 10_800], brace],
  93: [[16_200, 5400], barb],
  94: [[16_200, 5400], barb],
  96: [[17_520], ([mouth], { share }) => ({ adj: share(mouth - 16_515) })],
  97: [[2700], corner],
  98: [[2700], corner],
  106: [[1350, 25_920], callout],
  183: [[5400], corner],
  184: [[10_800], ([inside], { share }) => ({ adj: share(inside) })],
  185: [[3600], corner],
  186: [[1800], corner],
}

const firstAdjust = 327

const readAdjusts = (preset: number, width: number, height: number, properties: Properties): Adjusts => {
  const [defaults, convert] = conversions[preset] ?? []
  if (!defaults || !convert) return {}
  // Stored without a sign, though a tip may lie left of its callout.
  const values = defaults.map((value, index) => finite(properties[firstAdjust + index], value) | 0)
  return convert(values, scaleOf(width, height))
}

const find = (preset: number, width: number, height: number, properties: Properties): Geometry | undefined => {
  const name = names.get(preset)
  return name && width > 0 && height > 0
    ? adjustedPreset(presetShapes, name, width, height, readAdjusts(preset, width, height, properties))
    : undefined
}

/** What a shape is drawn by, if not as a plain polygon or curve. */
const findDrawn = (preset: number, width: number, height: number, properties: Properties) =>
  plainShapes.has(preset) ? undefined : find(preset, width, height, properties)

interface PublishedOutline {
  /** SVG elements with these paints. */
  markup: string
  /** Follows the shape's own adjust values. */
  isAdjusted: boolean
}

/** Draws a shape by its published outline; undefined for one that has none, or needs none. */
export const publishedOutline = (
  preset: number,
  width: number,
  height: number,
  properties: Properties,
  fill: string,
  stroke: string,
): PublishedOutline | undefined => {
  const geometry = findDrawn(preset, width, height, properties)
  if (!geometry) return undefined
  const markup = geometry.outlines.map(outline => {
    const d = `d="${escapeXml(outline.d)}"`
    const line = outline.stroked ? stroke : 'stroke="none"'
    if (outline.fill === 'none' || unfilled.has(preset)) return `<path ${d} fill="none" ${line}/>`
    const veil = fill.startsWith('fill="none"') ? undefined : fillVeils[outline.fill]
    const shade = veil ? `<path ${d} fill="${veil.fill}" fill-opacity="${veil['fill-opacity']}" stroke="none"/>` : ''
    return `<path ${d} ${fill} ${line}/>${shade}`
  })
  return { markup: markup.join(''), isAdjusted: preset in conversions }
}

/** The path around such a shape, without what is drawn on it. */
export const publishedPath = (preset: number, width: number, height: number, properties: Properties) =>
  unfilled.has(preset)
    ? undefined
    : findDrawn(preset, width, height, properties)?.outlines.find(({ fill }) => fill !== 'none')?.d

const noInsets = { left: 0, top: 0, right: 0, bottom: 0 }

/** How far a shape keeps its text from the sides of its box, as an ellipse does. */
export const textInsets = (preset: number, width: number, height: number, properties: Properties) => {
  const text = preset === 1 ? undefined : find(preset, width, height, properties)?.text
  return text ? { left: text.left, top: text.top, right: width - text.right, bottom: height - text.bottom } : noInsets
}
