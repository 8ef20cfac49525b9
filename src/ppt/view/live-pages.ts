// The mounted pages as readers use them: zoomed, sharp, and saying so where a slide can't be drawn.

import type { PptMount } from './page-list'
import { createSharpening } from './sharpening'
import { createPageZoom } from './zoom'

/**
 * Milliseconds without a state change before the figures are read again. Each batch of changes
 * restarts the wait, so slides drawn in quick succession cost one reading.
 */
const statsPatience = 200

interface LivePagesSettings {
  mount: PptMount
  /** Carries what the pages cost as data attributes. */
  shell: HTMLElement
  measureRoom(): { width: number; height: number }
  /** Stands in place of a slide that can't be drawn; counted from 1. */
  describeFault(number: number): string
}

const attributeNames = {
  enabled: 'pptCacheEnabled',
  available: 'pptCacheAvailable',
  entries: 'pptCacheEntries',
  bytes: 'pptCacheBytes',
  attachedCanvases: 'pptAttachedCanvases',
  activeCanvases: 'pptActiveCanvases',
  wasmMemoryBytes: 'pptWasmMemoryBytes',
} as const

export const bringPagesToLife = ({ mount, shell, measureRoom, describeFault }: LivePagesSettings) => {
  const { root, canvases, document: slides } = mount
  const owner = root.ownerDocument
  const view = owner.defaultView as Window & typeof globalThis
  const pages = [...root.children] as HTMLElement[]
  root.style.cssText = ''
  for (const [index, page] of pages.entries()) {
    page.classList.add('ppt-binary-page')
    page.dataset.slideIndex = page.dataset.viewerPrintPageIndex = String(index)
  }

  // The constant zoom isn't initialised until the next statement has run, so getZoom may only be
  // called after that; the two need each other.
  const sharpening = createSharpening({ mount, getZoom: () => zoom.scale })
  const zoom = createPageZoom({ size: slides, pages, room: measureRoom, onChange: sharpening.schedule })

  let timer: ReturnType<typeof setTimeout> | undefined
  let latest = 0
  const publishStats = async () => {
    // Readings can overtake one another. Each takes a number, and one that comes back after a
    // newer was asked for writes nothing.
    const request = ++latest
    const stats = await mount.cacheStats()
    if (request !== latest) return
    for (const [name, attribute] of Object.entries(attributeNames)) {
      shell.dataset[attribute] = String(stats[name as keyof typeof attributeNames])
    }
  }

  const showState = (canvas: HTMLCanvasElement) => {
    const page = canvas.parentElement!
    // An old message goes before the state is looked at, so a slide that is drawn again loses it
    // and a second failure doesn't add another.
    page.querySelector(':scope > .ppt-binary-page-error')?.remove()
    if (canvas.dataset.renderState !== 'error') return
    const fault = owner.createElement('div')
    fault.className = 'ppt-binary-page-error'
    fault.textContent = describeFault(canvases.indexOf(canvas) + 1)
    page.append(fault)
  }
  const states = new view.MutationObserver(records => {
    for (const { target, oldValue } of records) {
      const canvas = target as HTMLCanvasElement
      showState(canvas)
      // Sharpening draws over what is drawn already.
      if (canvas.dataset.renderState === 'rendered' && oldValue !== 'rendered') sharpening.schedule()
    }
    clearTimeout(timer)
    timer = setTimeout(publishStats, statsPatience)
  })
  // The old value tells a fresh drawing from a state that was "rendered" before. Child nodes
  // aren't watched, so the messages that showState adds don't call this back.
  states.observe(root, { subtree: true, attributeFilter: ['data-render-state'], attributeOldValue: true })
  void publishStats()

  return {
    pages,
    zoom,
    stop() {
      states.disconnect()
      clearTimeout(timer)
      // A reading under way can't be cancelled; raising the number makes its answer outdated, so
      // the shell isn't written to after the end.
      latest++
      sharpening.stop()
    },
  }
}
