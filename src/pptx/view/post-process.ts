// What only the page can settle of a slide: the room that text takes with its fonts.

import { shrinkTextToFit } from './text-fit'

/** Shrinks the texts of a mounted slide that are meant to fit their boxes. */
export const shrinkSlideText = (slide: HTMLElement) => {
  for (const box of slide.querySelectorAll<HTMLElement>("div.content[data-pptx-autofit='normal']")) shrinkTextToFit(box)
  for (const box of slide.querySelectorAll<HTMLElement>('.pptx-table-cell-content')) shrinkTextToFit(box, false)
}
