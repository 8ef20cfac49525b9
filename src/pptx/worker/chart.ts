// Charts are read, not drawn: an empty frame keeps the place, and the chart's model waits for whoever can draw it.

import { resolveColor } from '../../codecs/drawing/color'
import { buildChartModel, type ChartModel } from './chart-model'
import { resolveThemeFontToken } from './fonts'
import { frameCss, readFrame } from './placement'
import type { Scene, SlideContext } from './scene'
import { childOf, type XmlElement } from './xml'

/** The series as a drawer of single charts takes them; a scatter chart as its points' x and y values. */
const chartData = ({ groups }: ChartModel): unknown[] => {
  const [first] = groups
  if (groups.length > 1 || first.chartType !== 'scatterChart') return groups.flatMap(({ series }) => series)
  const points = first.series[0]?.values ?? []
  return [points.map(({ x }) => x), points.map(({ y }) => y)]
}

/** A chart part, read once for all frames that show it in the same fonts and colours. */
const readChart = (path: string, context: SlideContext) => {
  const { deck, theme, colorMap } = context
  const key = JSON.stringify([path, theme?.path, colorMap])
  let model = deck.chartModels.get(key)
  if (!model) {
    model = buildChartModel(deck.archive.xml(path), {
      color: holder => resolveColor(holder, context.palette),
      font: (typeface, language) => resolveThemeFontToken(typeface, context, language, ''),
    })
    deck.chartModels.set(key, model)
  }
  return model
}

/** The place of a chart. */
export const renderChartFrame = (frame: XmlElement, graphic: XmlElement, scene: Scene): string => {
  const { context, part } = scene
  const { deck } = context
  const reference = childOf(graphic, 'c:chart')?.attributes['r:id']
  const entry = part.relationships.get(reference ?? '')
  if (!entry) throw new Error('A chart frame names no chart')
  const chartID = `chart${deck.nextId()}`
  const model = readChart(entry.target, context)
  const [first] = model.groups
  if (first) {
    deck.charts.MsgQueue.push({
      type: 'createChart',
      data: {
        chartID,
        chartType: model.groups.length > 1 ? 'comboChart' : first.chartType,
        barDirection: first.barDirection,
        chartData: chartData(model),
        chartOptions: first.options,
        chartModel: model,
      },
    })
  }
  const place = readFrame(childOf(frame, 'p:xfrm'), scene.group)
  return `<div id='${chartID}' class='block pptx-chart' style='${place ? frameCss(place) : ''}'></div>`
}
