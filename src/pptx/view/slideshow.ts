// Shows the slides one at a time over the whole window. It borrows the viewer's own slides and gives them back.

import { createElement } from './elements'
import type { PptxViewer } from './pptx-viewer'

export interface SlideshowState {
  active: boolean
  slideNumber: number
  total: number
}

interface SlideshowSettings {
  viewer: PptxViewer
  labels: { exit: string; hint: string }
  /**
   * Called on each turn while the show runs, the opening slide included, even when clamping leaves
   * the number as it was, and once more on leaving, then with `active` false.
   */
  onChange(state: SlideshowState): void
}

/** A press in this share of the window, from its left edge, goes back. */
const backShare = 0.2

const controls = 'button, a, input, textarea, select, [contenteditable=""], [contenteditable="true"]'

/**
 * May answer a number outside 1 to total, since goTo clamps it: on slide 10 of 10 ArrowRight gives
 * 11, which becomes 10 again.
 */
type Step = (slideNumber: number, total: number) => number

const keys: Readonly<Record<string, Step>> = {
  ArrowRight: number => number + 1,
  ArrowDown: number => number + 1,
  PageDown: number => number + 1,
  ' ': number => number + 1,
  Enter: number => number + 1,
  ArrowLeft: number => number - 1,
  ArrowUp: number => number - 1,
  PageUp: number => number - 1,
  Backspace: number => number - 1,
  Home: () => 1,
  End: (_, total) => total,
}

/** What stands in the page only while the slideshow runs. */
interface Stage {
  overlay: HTMLElement
  counter: HTMLElement
  release(): void
}

/**
 * `stage` tells whether a show runs: enter sets it, exit clears it. Turns by key or press all go
 * through goTo. `slideNumber` outlives a run, so entering again without a number resumes at the
 * slide shown last.
 */
export const createSlideshow = ({ viewer, labels, onChange }: SlideshowSettings) => {
  const { target, content, scaleBox, slides } = viewer
  const page = target.ownerDocument
  let stage: Stage | undefined
  let slideNumber = 1

  const state = (): SlideshowState => ({ active: stage !== undefined, slideNumber, total: slides.length })

  const layOut = () => {
    if (!stage) return
    const { clientWidth, clientHeight } = stage.overlay
    const { width, height } = viewer.size
    // The smaller ratio keeps the whole slide visible: 960 by 720 in an overlay of 1920 by 1080
    // gives min(2, 1.5) = 1.5, so x is (1920 - 1440) / 2 = 240 and y is 0.
    const scale = Math.min(clientWidth / width, clientHeight / height)
    const [x, y] = [(clientWidth - width * scale) / 2, (clientHeight - height * scale) / 2]
    content.style.width = `${width}px`
    content.style.transform = `translate(${Math.max(0, x)}px, ${Math.max(0, y)}px) scale(${scale})`
    scaleBox.style.width = scaleBox.style.height = '100%'
    // More slides may still arrive.
    stage.counter.textContent = `${slideNumber} / ${slides.length}`
  }

  const markActive = (number: number) => {
    for (const slot of content.querySelectorAll<HTMLElement>(':scope > .korvel-pptx-slide-slot')) {
      const isActive = slot.dataset.slideNumber === String(number)
      slot.classList.toggle('is-active-slide', isActive)
      if (isActive) continue
      // A slide next to this one stays in the page, and what plays on it would be heard.
      for (const player of slot.querySelectorAll<HTMLMediaElement>('video, audio')) player.pause()
    }
  }

  const goTo = (number: number) => {
    if (!slides.length) return
    // NaN and 0 both become 1 through `|| 1`; anything else is rounded and kept within 1 to
    // slides.length.
    slideNumber = Math.min(slides.length, Math.max(1, Math.round(number) || 1))
    // Asks for the next slide too; on the last one that number lies one past the end. This comes
    // before markActive, which can mark only slots that are in the page already.
    slides.present([slideNumber, slideNumber + 1])
    markActive(slideNumber)
    if (!stage) return
    layOut()
    onChange(state())
  }

  const buildOverlay = () => {
    const create = <Tag extends 'div' | 'button'>(tag: Tag, name: string, ...children: (Node | string)[]) =>
      createElement(page, tag, `korvel-pptx-presentation${name}`, ...children)
    const place = create('div', '-stage')
    const counter = create('div', '-counter')
    const exitButton = create('button', '-exit', '✕')
    exitButton.type = 'button'
    exitButton.setAttribute('aria-label', labels.exit)
    const overlay = create('div', '', place, counter, create('div', '-hint', labels.hint), exitButton)
    overlay.tabIndex = -1
    overlay.setAttribute('role', 'region')
    overlay.setAttribute('aria-label', labels.hint)
    return { overlay, counter, exitButton, place }
  }

  /** Connects the overlay with keys, presses and full screen; answers how to disconnect it. */
  const listen = (overlay: HTMLElement, exitButton: HTMLElement) => {
    const removers: (() => void)[] = []
    const on = (source: EventTarget, type: string, listener: (event: never) => void) => {
      source.addEventListener(type, listener as EventListener)
      removers.push(() => source.removeEventListener(type, listener as EventListener))
    }
    on(page, 'keydown', (event: KeyboardEvent) => {
      const [origin] = event.composedPath() as Element[]
      // Enter and the space bar must still work the exit button while it has the focus, so presses
      // that start in a control turn no slide.
      if (event.altKey || event.metaKey || event.ctrlKey || origin?.closest?.(controls)) return
      const step = keys[event.key]
      if (!step && event.key !== 'Escape') return
      event.preventDefault()
      if (step) goTo(step(slideNumber, slides.length))
      else exit()
    })
    on(exitButton, 'click', (event: MouseEvent) => {
      // The button lies inside the overlay, where a click turns the slide.
      event.stopPropagation()
      exit()
    })
    on(overlay, 'click', (event: MouseEvent) => {
      if ((event.target as Element).closest('a, video, audio')) return
      const { left, width } = overlay.getBoundingClientRect()
      // In an overlay 1000 pixels wide that starts at 0, a press at 150 gives 0.15 and goes back;
      // one at 200 gives 0.2 and goes on.
      goTo(slideNumber + ((event.clientX - left) / width < backShare ? -1 : 1))
    })
    on(overlay, 'contextmenu', (event: MouseEvent) => {
      event.preventDefault()
      goTo(slideNumber - 1)
    })
    // Full screen may give it another size while the window keeps its own.
    const sizes = new (page.defaultView as Window & typeof globalThis).ResizeObserver(layOut)
    sizes.observe(overlay)
    return () => {
      sizes.disconnect()
      for (const remove of removers) remove()
    }
  }

  /** Full screen where the web view grants it; leaving it by the system's own gesture ends the slideshow. */
  const fillScreen = (overlay: HTMLElement) => {
    // Inside a shadow root the document names only the host as its full screen element, so the
    // overlay's own root is asked first.
    const isFull = () => ((overlay.getRootNode() as ShadowRoot).fullscreenElement ?? page.fullscreenElement) === overlay
    // The event also fires for other elements of the page. Only once this overlay has been full
    // may a change end the show.
    let owned = false
    const onChange = () => {
      if (isFull()) owned = true
      else if (owned) exit()
    }
    page.addEventListener('fullscreenchange', onChange)
    /** The viewer may be smaller than the window and confines what it holds, but for popovers. */
    const fillWindow = () => {
      // A refusal arrives later, when the show may be over, and showPopover throws on an element
      // outside the page. A manual popover isn't closed by Escape or a press elsewhere.
      if (!overlay.isConnected || !overlay.showPopover) return
      overlay.popover = 'manual'
      overlay.showPopover()
    }
    if (overlay.requestFullscreen) overlay.requestFullscreen().catch(fillWindow)
    else fillWindow()
    return () => {
      page.removeEventListener('fullscreenchange', onChange)
      if (isFull()) page.exitFullscreen().catch(() => {})
    }
  }

  const enter = (number = slideNumber) => {
    if (stage || !slides.length) return
    const { overlay, counter, exitButton, place } = buildOverlay()
    const root = target.getRootNode()
    // Moving the slides out can shorten what scrolls and so shift its position. It is read before
    // the move and set again after the slides are back.
    const scrolled = slides.scroller ?? page.scrollingElement ?? page.documentElement
    const { scrollTop, scrollLeft } = scrolled
    const mark = page.createComment('korvel-pptx-presentation')
    ;(root instanceof ShadowRoot ? root : page.body).append(overlay)
    scaleBox.replaceWith(mark)
    place.append(scaleBox)
    content.classList.add('is-presenting')
    const stopListening = listen(overlay, exitButton)
    const leaveScreen = fillScreen(overlay)
    // Must be set before goTo, which without a stage neither lays out nor reports.
    stage = {
      overlay,
      counter,
      release() {
        stopListening()
        leaveScreen()
        content.classList.remove('is-presenting')
        // Numbers start at 1, so 0 matches no slot: each loses the class and its players pause.
        markActive(0)
        if (mark.isConnected) mark.replaceWith(scaleBox)
        else target.append(scaleBox)
        overlay.remove()
        slides.present(undefined)
        viewer.setPresenter(undefined)
        scrolled.scrollTop = scrollTop
        scrolled.scrollLeft = scrollLeft
      },
    }
    viewer.setPresenter(layOut)
    goTo(number)
    // Takes the focus from a button that may have started the show; otherwise the key listener
    // would leave the presses to that button.
    overlay.focus({ preventScroll: true })
  }

  const exit = () => {
    const running = stage
    // Cleared before the release, so that a second call meanwhile finds nothing to end and state()
    // reports the show as over.
    stage = undefined
    if (!running) return
    running.release()
    onChange(state())
  }

  return {
    get active() {
      return stage !== undefined
    },
    enter,
    exit,
    toggle: () => (stage ? exit() : enter()),
  }
}
