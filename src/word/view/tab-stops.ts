// Tab stops: CSS has none but equal steps, so the page measures where each tab begins and how wide it has to be.

import { lookup } from '../lookup'
import type { BuiltTabs } from './element-builder'

const leaders = lookup<string>({ middleDot: 'dotted', hyphen: 'dashed', underscore: 'solid' })

/** Tabs of a paragraph that are set. Those after them keep the web view's own steps. */
const mostTabs = 100

/** Puts the tabs of a paragraph into elements that can be given a width. */
const wrapTabs = (paragraph: HTMLElement) => {
  const page = paragraph.ownerDocument
  const walker = page.createTreeWalker(paragraph, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  const tabs: HTMLElement[] = []
  for (let text of texts) {
    // The label of a list has its own width already.
    if (!text.data.includes('\t') || text.parentElement!.closest('.docx-label')) continue
    for (let at = text.data.indexOf('\t'); at >= 0 && tabs.length < mostTabs; at = text.data.indexOf('\t')) {
      const rest = text.splitText(at).splitText(1)
      const tab = page.createElement('span')
      tab.className = 'docx-tab'
      rest.previousSibling!.replaceWith(tab)
      tab.append('\t')
      tabs.push(tab)
      text = rest
    }
  }
  return tabs
}

interface MeasuredTab {
  tab: HTMLElement
  /** Where it begins while it and all tabs after it are without width. */
  start: number
  /** Distance of its line from the top. */
  line: number
  /** Width of the text up to the next tab or the end of the line. */
  following: number
  /** Whether that text has no room on the tab's line. */
  isCut: boolean
  /** An element with a width of its own takes no part in the underline of its text. */
  isUnderlined: boolean
}

const widthOf = (boxes: DOMRect[]) =>
  boxes.length ? Math.max(...boxes.map(({ right }) => right)) - Math.min(...boxes.map(({ left }) => left)) : 0

const measure = (paragraph: HTMLElement, tabs: HTMLElement[], scale: number): MeasuredTab[] => {
  const range = paragraph.ownerDocument.createRange()
  const { left } = paragraph.getBoundingClientRect()
  return tabs.map((tab, index) => {
    range.setStartAfter(tab)
    if (tabs[index + 1]) range.setEndBefore(tabs[index + 1])
    else range.setEndAfter(paragraph.lastChild!)
    const own = tab.getBoundingClientRect()
    const boxes = [...range.getClientRects()]
    const onLine = (line: DOMRect) => boxes.filter(({ bottom }) => Math.abs(bottom - line.bottom) < own.height)
    const isCut = boxes.length > 0 && !onLine(own).length
    return {
      tab,
      start: (own.left - left) / scale,
      line: own.top,
      following: widthOf(onLine(isCut ? boxes[0] : own)) / scale,
      isCut,
      isUnderlined: getComputedStyle(tab.parentElement!).textDecorationLine.includes('underline'),
    }
  })
}

interface PlacedTab {
  tab: HTMLElement
  /** Where it begins if the widths of the tabs before it have moved nothing to another line. */
  position: number
}

/** A tab that begins at a stop goes on to the next one; measured lengths are a little off. */
const noRoom = 0.1

/** Gives each tab the width that brings the text after it to the next stop. */
const place = ({ stops, interval, origin }: BuiltTabs['tabs'], measured: MeasuredTab[]) => {
  let shift = 0
  return measured.map(({ tab, start, line, following, isCut, isUnderlined }, index): PlacedTab => {
    if (line !== measured[index - 1]?.line) shift = 0
    const position = start + shift
    const stop = stops.find(candidate => candidate.position > position + noRoom)
    const next = origin + (Math.floor((position + noRoom - origin) / interval) + 1) * interval
    const target = stop?.position ?? next
    // Numbers meet at their point; without looking for it, their ends do.
    const isAtEnd = /^(?:right|end|decimal)$/.test(stop?.align ?? '')
    const before = isAtEnd ? following : stop?.align === 'center' && !isCut ? following / 2 : 0
    // What has to end at the stop takes its tab along to the next line, where this width brings it.
    const width = Math.max(0, target - before - (isAtEnd && isCut ? 0 : position))
    tab.style.width = `${width}px`
    const leader = leaders[stop?.leader ?? '']
    tab.classList.toggle('docx-dots', stop?.leader === 'dot')
    if (leader) tab.style.borderBottom = `1px ${leader}`
    else if (isUnderlined) Object.assign(tab.style, { borderBottom: '1px solid', verticalAlign: '-0.15em' })
    shift += width
    return { tab, position }
  })
}

/** The tabs of a paragraph from the first one that others have moved elsewhere. */
const findMoved = (paragraph: HTMLElement, placed: PlacedTab[], scale: number) => {
  if (placed.length < 2) return []
  const { left } = paragraph.getBoundingClientRect()
  const isMoved = ({ tab, position }: PlacedTab) =>
    Math.abs((tab.getBoundingClientRect().left - left) / scale - position) > 1
  const first = placed.slice(1).findIndex(isMoved)
  return first < 0 ? [] : placed.slice(first + 1).map(({ tab }) => tab)
}

interface WrappedTabs extends BuiltTabs {
  own: HTMLElement[]
}

/** Every time text moves to another line, the tabs after it are set again; nobody misses those of still longer texts. */
const mostRounds = 6

/** Sets the tabs of paragraphs that stand on a page. All are measured before any changes the layout. */
const setTabStops = (paragraphs: WrappedTabs[]) => {
  const sheet = paragraphs[0]?.paragraph.closest<HTMLElement>('section.docx')
  const scale = (sheet && sheet.getBoundingClientRect().width / sheet.offsetWidth) || 1
  let open = paragraphs
  // Lines are filled from their start before they are aligned.
  for (const { paragraph } of paragraphs) paragraph.style.textAlign = 'start'
  for (let round = 0; open.length && round < mostRounds; round++) {
    for (const tab of open.flatMap(({ own }) => own)) tab.style.width = ''
    const measured = open.map(built => ({ ...built, own: measure(built.paragraph, built.own, scale) }))
    const placed = measured.map(built => ({ ...built, own: place(built.tabs, built.own) }))
    open = placed
      .map(built => ({ ...built, own: findMoved(built.paragraph, built.own, scale) }))
      .filter(({ own }) => own.length)
  }
  for (const { paragraph } of paragraphs) paragraph.style.textAlign = ''
}

/** Tabs that are set in one go, so that the page answers in between. */
const together = 500

/** How many paragraphs have their turn together; one at least. */
const countTurn = (paragraphs: Element[]) => {
  let tabs = 0
  const end = paragraphs.findIndex(({ textContent }) => {
    tabs += Math.min(textContent!.split('\t').length, mostTabs)
    return tabs > together
  })
  return end < 0 ? paragraphs.length : Math.max(1, end)
}

/** Sets tabs at once, or when their paragraphs come near: to measure what nobody sees yet would lay it out. */
export const createTabSetter = (scroller: Element) => {
  const waiting = new Map<Element, BuiltTabs>()
  /** Near paragraphs that have their turn. */
  let due: Element[] = []
  let timer: ReturnType<typeof setTimeout> | undefined
  let isStopped = false

  const setWrapped = (paragraphs: WrappedTabs[]) => {
    if (isStopped || !paragraphs.length) return
    setTabStops(paragraphs)
    const { fonts } = scroller.ownerDocument
    // A font that comes late changes the width of its text.
    if (fonts.status === 'loading') void fonts.ready.then(() => setWrapped(paragraphs))
  }
  const setNow = (paragraphs: BuiltTabs[]) =>
    setWrapped(paragraphs.map(built => ({ ...built, own: wrapTabs(built.paragraph) })))
  const setWaiting = (paragraphs: Element[]) => {
    const found = paragraphs
      .map(paragraph => waiting.get(paragraph))
      .filter((built): built is BuiltTabs => Boolean(built))
    for (const { paragraph } of found) {
      waiting.delete(paragraph)
      observer.unobserve(paragraph)
    }
    setNow(found)
  }
  const setDue = () => {
    const turn = countTurn(due)
    setWaiting(due.slice(0, turn))
    due = due.slice(turn)
    timer = due.length ? setTimeout(setDue) : undefined
  }
  const observer = new IntersectionObserver(
    entries => {
      for (const { isIntersecting, target } of entries) if (isIntersecting) due.push(target)
      if (due.length && !timer) setDue()
    },
    { root: scroller, rootMargin: '100%' },
  )
  const setWhenNear = (paragraphs: BuiltTabs[]) => {
    for (const built of paragraphs) {
      waiting.set(built.paragraph, built)
      observer.observe(built.paragraph)
    }
  }
  return {
    /** Sets what a reader sees first at once. */
    set(paragraphs: BuiltTabs[]) {
      const turn = countTurn(paragraphs.map(({ paragraph }) => paragraph))
      setNow(paragraphs.slice(0, turn))
      setWhenNear(paragraphs.slice(turn))
    },
    setWhenNear,
    /** Sets all that still wait, such as for a copy of the whole document. */
    setAll: () => setWaiting([...waiting.keys()]),
    stop() {
      isStopped = true
      clearTimeout(timer)
      observer.disconnect()
    },
  }
}
