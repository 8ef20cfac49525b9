// Shows one presentation in an element: the slides as they arrive, their fit and their zoom. It owns all that has to be
// released again.

import type { PptxDiagnosticError } from '../diagnostic-error'
import type { PptxReply } from '../protocol'
import { renumberBullets } from './autonumber'
import { markChartPlaceholders } from './charts'
import { createElement } from './elements'
import { createMediaUrls } from './media-urls'
import { scopeGlobalCss } from './slide-css'
import { createSlideList } from './slide-list'
import { createSlideSanitizer } from './slide-sanitizer'
import { createSlideWorker } from './slide-worker'
import { slideGap, slideshowStyle, viewerStyle } from './style'

interface PptxViewerSettings {
  buffer: ArrayBuffer
  target: HTMLElement
  createWorker(): Worker
  /** Texts that stand in place of a slide. */
  describeSlideError(number: number, error: PptxDiagnosticError): { title: string; message: string }
  unsafeSlideNotice: string
  /** The first slide can be read; the others of that many follow. */
  onReadable(count: number): void
  /** Every slide is there. */
  onComplete(): void
  /** Nothing of the presentation can be shown. */
  onError(error: PptxDiagnosticError): void
  /** The slides show at another size. */
  onZoom(): void
}

const smallestZoom = 25
const largestZoom = 300

export const openPptxViewer = (settings: PptxViewerSettings) => {
  const { target } = settings
  const page = target.ownerDocument
  const view = page.defaultView as Window & typeof globalThis
  const style = page.createElement('style')
  style.textContent = viewerStyle + slideshowStyle
  const content = createElement(page, 'div', 'korvel-pptx-content')
  const scaleBox = createElement(page, 'div', 'korvel-pptx-scale-box', content)
  target.replaceChildren(style, scaleBox)
  content.dataset.renderState = 'loading'
  content.setAttribute('aria-busy', 'true')

  const media = createMediaUrls(view)
  const sanitizer = createSlideSanitizer(page, settings.unsafeSlideNotice)
  let charts: { MsgQueue: unknown[] } | undefined
  let size = { width: 960, height: 720 }
  let thumbnail: { url: string; image?: HTMLElement } | undefined
  /** The reader's zoom over the fit; 1 shows whole slides. */
  let zoom = 1
  let shownScale = 0
  let frame = 0
  let readable = false
  let announced = false
  /** While set, someone else lays the slides out. */
  let presenter: (() => void) | undefined

  const slides = createSlideList({
    content,
    createSlide(markup) {
      const slide = sanitizer.sanitizeSlide(media.resolvePictures(markup))
      media.attach(slide)
      renumberBullets(slide)
      if (charts) markChartPlaceholders(charts.MsgQueue, slide)
      return slide
    },
  })

  let shownWidth = 0
  const fitScale = () => {
    // While the view is hidden, as in a closed dialog, slides keep their scale.
    shownWidth = target.clientWidth || shownWidth
    return Math.min(1, (shownWidth || size.width) / size.width)
  }
  /** Percent. Slides that are wider than four screens may get smaller than usual, so that they fit. */
  const zoomLimits = () => [Math.min(smallestZoom, Math.floor(fitScale() * 100)), largestZoom] as const
  const withinLimits = (percent: number) => Math.min(zoomLimits()[1], Math.max(zoomLimits()[0], percent))
  const scale = () => withinLimits(fitScale() * zoom * 100) / 100

  const layOut = () => {
    view.cancelAnimationFrame(frame)
    frame = 0
    if (presenter) return presenter()
    const factor = scale()
    const height = slides.length * (size.height + slideGap) - slideGap
    content.style.width = `${size.width}px`
    content.style.transform = `scale(${factor})`
    const width = Math.floor(size.width * factor)
    scaleBox.style.width = `${width}px`
    // Zoomed slides reach beyond the target, and what is behind them with them.
    target.style.borderImageOutset = `0 ${Math.max(0, width - target.clientWidth)}px 0 0`
    scaleBox.style.height = `${Math.ceil(Math.max(0, height) * factor)}px`
    // What is behind the slides reaches down to the end of the view.
    target.style.minHeight = `${slides.scroller?.clientHeight ?? 0}px`
    slides.schedule()
    if (factor !== shownScale) settings.onZoom()
    shownScale = factor
  }
  const scheduleLayout = () => {
    frame ||= view.requestAnimationFrame(layOut)
  }
  const observer = new view.ResizeObserver(scheduleLayout)
  observer.observe(target)

  const addStyle = (css: string) => {
    const element = page.createElement('style')
    element.textContent = css
    content.before(element)
  }
  const addSlide = (markup: string, number: number, text = '') => {
    thumbnail?.image?.remove()
    slides.append(markup, number, text)
    // The first slides have to be seen at once, the others only need room.
    if (number <= 1) layOut()
    else scheduleLayout()
  }
  const errorCard = (number: number, error: PptxDiagnosticError) => {
    const { title, message } = settings.describeSlideError(number, error)
    const card = createElement(
      page,
      'div',
      'korvel-pptx-slide-error-card',
      createElement(page, 'strong', '', title),
      createElement(page, 'span', '', message),
    )
    card.setAttribute('role', 'status')
    const section = createElement(page, 'section', 'slide korvel-pptx-slide-error', card)
    section.style.cssText = `width:${size.width}px;height:${size.height}px`
    return section.outerHTML
  }

  const receive = (reply: PptxReply) => {
    switch (reply.type) {
      case 'pptx-thumb': {
        if (!reply.data) break
        const image = createElement(page, 'img', 'korvel-pptx-thumbnail')
        image.alt = ''
        image.src = `data:image/jpeg;base64,${reply.data}`
        thumbnail = { url: image.src, image }
        scaleBox.before(image)
        break
      }
      case 'slideSize':
        size = reply.data
        content.style.setProperty('--korvel-pptx-slide-height', `${size.height}px`)
        break
      case 'picture':
        media.addPicture(reply.data)
        break
      case 'media':
        media.addMedia(reply.data)
        break
      case 'globalCSS':
        addStyle(scopeGlobalCss(media.resolvePictures(reply.data), sanitizer.sanitizeStyle))
        break
      case 'slide':
        addSlide(reply.data, reply.slide_num, reply.text)
        readable = true
        break
      case 'progress-update':
        if (announced || !readable) break
        announced = true
        settings.onReadable(Math.round((slides.length * 100) / reply.data))
        break
      case 'slide-error':
        console.warn('PPTX slide render warning:', reply.data)
        addSlide(errorCard(reply.slide_num, reply.data), reply.slide_num)
        break
      case 'ExecutionTime':
        charts = reply.charts
        markChartPlaceholders(charts.MsgQueue, content)
        complete()
        break
      case 'ERROR':
        fail(reply.data)
    }
  }

  const finish = (state: 'ready' | 'error') => {
    worker.end()
    content.dataset.renderState = state
    content.removeAttribute('aria-busy')
  }
  const complete = () => {
    finish('ready')
    layOut()
    settings.onComplete()
  }
  const fail = (error: PptxDiagnosticError) => {
    if (readable) {
      // What can be read stays, and says where it breaks off.
      addSlide(errorCard(slides.length + 1, error), slides.length + 1)
      complete()
      return
    }
    finish('error')
    settings.onError(error)
  }
  const worker = createSlideWorker({ create: settings.createWorker, onReply: receive, onError: fail })
  worker.ask(settings.buffer)

  return {
    target,
    content,
    scaleBox,
    slides,
    get size() {
      return size
    },
    /** The stored picture of the first slide, as a data URL. */
    get thumbnailUrl() {
      return thumbnail?.url
    },
    /** Percent of the slides' own size. */
    get zoomPercent() {
      return Math.round(scale() * 100)
    },
    get followsWidth() {
      return zoom === 1
    },
    get zoomLimits() {
      return zoomLimits()
    },
    setZoom(percent: number) {
      zoom = withinLimits(percent) / 100 / fitScale()
      layOut()
    },
    /** Hands the layout over to someone else, or takes it back. */
    setPresenter(next: (() => void) | undefined) {
      presenter = next
      layOut()
    },
    /** A copy of the target's markup that holds every slide. */
    async copyMarkup(prepare: (copy: HTMLElement) => void) {
      const copy = await slides.withAll(() => target.cloneNode(true) as HTMLElement)
      // What fits the slides to the view has no meaning outside of it.
      copy.removeAttribute('style')
      prepare(copy)
      return copy.outerHTML
    },
    destroy() {
      worker.end()
      observer.disconnect()
      view.cancelAnimationFrame(frame)
      slides.destroy()
      media.release()
      target.replaceChildren()
    },
  }
}

export type PptxViewer = ReturnType<typeof openPptxViewer>
