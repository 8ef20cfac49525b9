// The numbers before the paragraphs of slides.

import { formatAutonumber } from '../../codecs/text/list-numbers'

/** Writes the numbers of all lists below an element; each text box and each table cell counts for itself. */
export const renumberBullets = (root: Element) => {
  for (const box of root.querySelectorAll('.content, .pptx-table-cell-content')) {
    const counters = new Map<string, { number: number; start?: string }>()
    for (const bullet of box.querySelectorAll<HTMLElement>('.numeric-bullet-style')) {
      const { bulltname: scheme = 'arabicPeriod', bulltlvl: level = '0', bulltstartat: start } = bullet.dataset
      const key = `${level}:${scheme}`
      const counter = counters.get(key)
      // Every paragraph of a list repeats its start.
      const begins = start !== undefined && counter?.start !== start
      const number = begins ? Number(start) : (counter?.number ?? 0) + 1
      counters.set(key, { number, start })
      bullet.textContent = formatAutonumber(scheme, number)
    }
  }
}
