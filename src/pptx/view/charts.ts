// Charts are read but not drawn: their places are marked for whoever can draw them.

const notice =
  'PPTX chart rendering requires @paxel/capability-pptx-charts. ' +
  'Run paxel-cli add pptx-charts --write, then paxel-cli install --yes.'

interface ChartEntry {
  data?: { chartID?: string; chartType?: string; chartData?: unknown }
}

/** Marks the places of charts that stand in an element. */
export const markChartPlaceholders = (queue: readonly unknown[], root: HTMLElement) => {
  for (const { data } of queue as ChartEntry[]) {
    if (!data?.chartID || !data.chartType || !data.chartData) continue
    const place = root.querySelector<HTMLElement>(`[id='${CSS.escape(data.chartID)}']`)
    if (!place || place.dataset.paxelMissingCapability) continue
    place.dataset.paxelMissingCapability = 'pptx-charts'
    place.title = notice
    console.warn(`[paxel] ${notice}`)
  }
}
