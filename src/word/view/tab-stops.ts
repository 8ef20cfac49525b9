// Tab stops: CSS has none but equal steps, so the page measures where each tab begins and how wide it has to be.

import { lookup } from '../lookup'
import type { BuiltTabs } from './element-builder'

const leaders = lookup<string>({ dot: 'dotted', middleDot: 'dotted', hyphen: 'dashed', underscore: 'solid' })

/** Puts every tab of a paragraph into an element that can be given a width. */
const wrapTabs = (paragraph: HTMLElement) => {
  const page = paragraph.ownerDocument
  const walker = page.createTreeWalker(paragraph, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  return texts.flatMap(text => {
    const tabs: HTMLElement[] = []
    // The label of a list has its own width already.
    if (text.parentElement!.closest('.docx-label')) return tabs
    for (let at = text.data.indexOf('\t'); at >= 0; at = text.data.indexOf('\t')) {
      const rest = text.splitText(at).splitText(1)
      const tab = page.createElement('span')
      tab.className = 'docx-tab'
      rest.previousSibling!.replaceWith(tab)
      tab.append('\t')
      tabs.push(tab)
      text = rest
    }
    return tabs
  })
}

interface MeasuredTab {
  tab: HTMLElement
  /** Where it begins while all tabs are without width. */
  start: number
  /** The text up to the next tab or the end of the line. */
  following: number
}

const measure = ({ paragraph }: BuiltTabs, tabs: HTMLElement[], scale: number): MeasuredTab[] => {
  const range = paragraph.ownerDocument.createRange()
  const { left } = paragraph.getBoundingClientRect()
  return tabs.map((tab, index) => {
    range.setStartAfter(tab)
    if (tabs[index + 1]) range.setEndBefore(tabs[index + 1]!)
    else range.setEndAfter(paragraph.lastChild!)
    const [first] = range.getClientRects()
    const start = tab.getBoundingClientRect()
    const isOnLine = first && Math.abs(first.bottom - start.bottom) < start.height
    return {
      tab,
      start: (start.left - left) / scale,
      following: isOnLine ? range.getBoundingClientRect().width / scale : 0,
    }
  })
}

/** Gives each tab the width that brings the text after it to the next stop. */
const place = ({ tabs: { stops, interval, origin } }: BuiltTabs, measured: MeasuredTab[]) => {
  let shift = 0
  for (const { tab, start, following } of measured) {
    const position = start + shift
    const stop = stops.find(candidate => candidate.position > position + 1)
    const next = origin + (Math.floor((position + 1 - origin) / interval) + 1) * interval
    const target = stop?.position ?? next
    // Numbers meet at their point; without looking for it, their ends do.
    const isAtEnd = /^(?:right|end|decimal)$/.test(stop?.align ?? '')
    const before = isAtEnd ? following : stop?.align === 'center' ? following / 2 : 0
    const width = Math.max(0, target - before - position)
    tab.style.width = `${width}px`
    const leader = leaders[stop?.leader ?? '']
    if (leader) tab.style.borderBottom = `1px ${leader}`
    shift += width
  }
}

/** Sets the tabs of paragraphs that stand on a page. All are measured before any changes the layout. */
const setTabStops = (paragraphs: BuiltTabs[]) => {
  const sheet = paragraphs[0]?.paragraph.closest<HTMLElement>('section.docx')
  const scale = (sheet && sheet.getBoundingClientRect().width / sheet.offsetWidth) || 1
  const wrapped = paragraphs.map(built => ({ built, tabs: wrapTabs(built.paragraph) }))
  const measured = wrapped.map(({ built, tabs }) => ({ built, tabs: measure(built, tabs, scale) }))
  for (const { built, tabs } of measured) place(built, tabs)
}

/** Sets tabs at once, or when their paragraphs come near: to measure what nobody sees yet would lay it out. */
export const createTabSetter = (scroller: Element) => {
  const waiting = new Map<Element, BuiltTabs>()
  const setWaiting = (paragraphs: Element[]) => {
    const due = paragraphs
      .map(paragraph => waiting.get(paragraph))
      .filter((built): built is BuiltTabs => Boolean(built))
    for (const { paragraph } of due) {
      waiting.delete(paragraph)
      observer.unobserve(paragraph)
    }
    setTabStops(due)
  }
  const observer = new IntersectionObserver(
    entries => setWaiting(entries.filter(({ isIntersecting }) => isIntersecting).map(({ target }) => target)),
    { root: scroller, rootMargin: '100%' },
  )
  return {
    set: setTabStops,
    setWhenNear(paragraphs: BuiltTabs[]) {
      for (const built of paragraphs) {
        waiting.set(built.paragraph, built)
        observer.observe(built.paragraph)
      }
    },
    /** Sets all that still wait, such as for a copy of the whole document. */
    setAll: () => setWaiting([...waiting.keys()]),
    stop: () => observer.disconnect(),
  }
}
