// The column of slides. Only those near the visible part are mounted; the others keep their place, and their text, so that
// searching and reading aloud find all of it.

import { findScrollerAround } from '../../viewer'
import { createElement } from './elements'
import { growColumns, shrinkTextToFit } from './text-fit'

interface SlideRecord {
  number: number
  markup: string
  slot: HTMLElement
  /** What the slide says, while it isn't mounted. */
  text: HTMLElement
  element?: HTMLElement
}

interface SlideListSettings {
  content: HTMLElement
  /** Makes a slide's element of its markup, for the first time or again. */
  createSlide(markup: string): HTMLElement
}

/** Slides that are mounted in any case, from the first on. */
const initialSlides = 3
/** Slides that may be mounted at once. */
const mostMounted = 19
/** How far beyond the visible part slides are mounted, in heights of that part. */
const overscan = 1.5
/** Milliseconds that mounting may take of one frame. */
const frameBudget = 12

const isCovered = ({ slot }: SlideRecord) => slot.querySelector(':scope > .qv-print-mask-canvas') !== null

export const createSlideList = ({ content, createSlide }: SlideListSettings) => {
  const view = content.ownerDocument.defaultView!
  const scroller = findScrollerAround(content)
  const records: SlideRecord[] = []
  /** The slides of a slideshow, by number, while it runs. */
  let presented: readonly number[] | undefined
  let frame = 0

  const fitTexts = (slide: HTMLElement) => {
    const { fonts } = slide.ownerDocument
    const shrinkable = slide.querySelectorAll<HTMLElement>("[data-pptx-autofit='normal']")
    const columns = slide.querySelectorAll<HTMLElement>('.pptx-columns')
    const fitAll = () => {
      shrinkTextToFit(shrinkable)
      growColumns(columns)
    }
    if (!shrinkable.length && !columns.length) return
    // Asking for a size makes the page look for the fonts of the slide; only in them does its text have its size.
    if (slide.offsetHeight && fonts.status === 'loading') void fonts.ready.then(fitAll)
    else fitAll()
  }

  const mount = (record: SlideRecord) => {
    if (record.element) return
    record.element = createSlide(record.markup)
    record.text.remove()
    // What a reader has drawn over the slide stays above it.
    record.slot.prepend(record.element)
    fitTexts(record.element)
  }
  const unmount = (record: SlideRecord) => {
    if (!record.element || isCovered(record)) return
    record.element.replaceWith(record.text)
    record.element = undefined
  }

  /** The slides to mount: the first ones, then those that are seen, then those around them. */
  const findWanted = () => {
    if (presented) return records.filter(({ number }) => presented!.includes(number))
    const seen = scroller?.getBoundingClientRect() ?? { top: 0, bottom: view.innerHeight }
    const margin = Math.max(1, seen.bottom - seen.top) * overscan
    // All slots have one size, so two of them tell where the others are.
    const first = records[0].slot.getBoundingClientRect()
    const last = records[records.length - 1].slot.getBoundingClientRect()
    const pitch = (last.top - first.top) / Math.max(1, records.length - 1)
    const near = records
      .map((record, index) => {
        const shift = index * pitch
        return { record, distance: Math.max(0, seen.top - first.bottom - shift, first.top + shift - seen.bottom) }
      })
      .filter(({ distance }) => distance <= margin)
      .sort((one, other) => one.distance - other.distance)
      .map(({ record }) => record)
    return [...new Set([...records.slice(0, initialSlides), ...near])].slice(0, mostMounted)
  }

  const update = () => {
    frame = 0
    if (!records.length) return
    const wanted = findWanted()
    const start = performance.now()
    for (const record of records) if (!wanted.includes(record)) unmount(record)
    for (const record of wanted) {
      if (record.element) continue
      if (performance.now() - start > frameBudget) return schedule()
      mount(record)
    }
  }
  const schedule = () => {
    frame ||= view.requestAnimationFrame(update)
  }

  const listeners = [view, ...(scroller ? [scroller] : [])]
  for (const target of listeners) target.addEventListener('scroll', schedule, { passive: true })

  return {
    scroller,
    get length() {
      return records.length
    },
    append(markup: string, number: number, text: string) {
      const says = createElement(content.ownerDocument, 'div', 'korvel-pptx-slide-text', text)
      const slot = createElement(content.ownerDocument, 'div', 'korvel-pptx-slide-slot', says)
      slot.dataset.slideNumber = String(number)
      const record: SlideRecord = { number, markup, slot, text: says }
      content.append(slot)
      records.push(record)
      if (records.length <= initialSlides) mount(record)
      else schedule()
    },
    /** Looks again which slides are near, in the next frame. */
    schedule,
    /** Mounts these slides now and no others until the slideshow is over, which `undefined` says. */
    present(numbers: readonly number[] | undefined) {
      presented = numbers
      for (const record of records) if (numbers?.includes(record.number)) mount(record)
      schedule()
    },
    /** Runs something while every slide is mounted. */
    async withAll<Result>(run: () => Promise<Result> | Result): Promise<Result> {
      const added = records.filter(({ element }) => !element)
      try {
        for (const record of added) mount(record)
        return await run()
      } finally {
        for (const record of added) unmount(record)
        schedule()
      }
    },
    destroy() {
      view.cancelAnimationFrame(frame)
      for (const target of listeners) target.removeEventListener('scroll', schedule)
      records.length = 0
    },
  }
}
