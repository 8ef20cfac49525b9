// The numbers before the paragraphs of slides.

import { formatAutonumber } from '../../codecs/text/list-numbers'

interface Counter {
  scheme: string
  start: string
  number: number
}

/**
 * Writes the numbers of all lists below an element; each text box and each table cell counts for itself. A list ends with
 * the next paragraph of its level, or of one above, that doesn't belong to it.
 */
export const renumberBullets = (root: Element) => {
  for (const box of root.querySelectorAll('.content, .pptx-table-cell-content')) {
    const counters: Counter[] = []
    for (const paragraph of box.querySelectorAll<HTMLElement>('.slide-prgrph')) {
      // An empty line stands between the paragraphs of one list.
      if (!paragraph.textContent!.trim() && !paragraph.querySelector('.pptx-bullet')) continue
      const bullet = paragraph.querySelector<HTMLElement>('.numeric-bullet-style')
      const level = Number(paragraph.dataset.bulltlvl ?? 0)
      const counter: Counter | undefined = counters[level]
      counters.length = Math.min(counters.length, level + (bullet ? 1 : 0))
      if (!bullet) continue
      const { bulltname: scheme = 'arabicPeriod', bulltstartat: start = '1' } = bullet.dataset
      const continues = counter?.scheme === scheme && counter.start === start
      const number = continues ? counter.number + 1 : Number(start)
      counters[level] = { scheme, start, number }
      bullet.textContent = formatAutonumber(scheme, number)
    }
  }
}
