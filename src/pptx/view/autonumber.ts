// The numbers before the paragraphs of slides.

import { createListCounter, formatAutonumber } from '../../codecs/text/list-numbers'

/** Writes the numbers of all lists below an element; each text box and each table cell counts for itself. */
export const renumberBullets = (root: Element) => {
  for (const box of root.querySelectorAll('.content, .pptx-table-cell-content')) {
    const count = createListCounter()
    for (const paragraph of box.querySelectorAll<HTMLElement>('.slide-prgrph')) {
      // An empty line stands between the paragraphs of one list.
      if (!paragraph.textContent!.trim() && !paragraph.querySelector('.pptx-bullet')) continue
      const bullet = paragraph.querySelector<HTMLElement>('.numeric-bullet-style')
      const { bulltname: scheme = 'arabicPeriod', bulltstartat: start = 1 } = bullet?.dataset ?? {}
      const number = count(
        Number(paragraph.dataset.bulltlvl ?? 0),
        bullet ? { scheme, start: Number(start) } : undefined,
      )
      if (bullet) bullet.textContent = formatAutonumber(scheme, number!)
    }
  }
}
