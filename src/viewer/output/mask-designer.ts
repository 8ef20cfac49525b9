// Lets readers cover parts of the shown pages and put stamps on them before they print.

import { createTranslator, type LocaleOptions, type MessageKey } from '../../locales'
import { findShadowRoot } from '../surface/surface'
import {
  normalizeList,
  normalizePrintMaskRegion,
  normalizePrintMaskStamp,
  type PrintMask,
  type PrintMaskRegion,
  type PrintMaskStamp,
} from './mask'
import { maskDesignerStyle } from './mask-designer-style'
import { listenToCoverDrawing, listenToStampDragging, placeElement } from './mask-drawing'
import { readStampImage, stampTypes } from './stamp-image'
import { visibleArea } from './visible-area'

export interface PrintMaskDesignerParams {
  /** Holds the pages and gets the toolbar; it is the only page when there are no others. */
  root: HTMLElement
  /** In the order in which they are printed. */
  pages?: readonly Element[]
  i18n?: LocaleOptions
  /** Of the covers. */
  color?: unknown
  initialRegions?: unknown
  initialStamps?: unknown
  /** Closes the designer as if the reader had cancelled. */
  signal?: AbortSignal
}

/** A page while the designer is open. */
interface PrintMaskSurface {
  element: HTMLElement
  pageIndex?: number
  /** Lies over the page and holds what covers it. */
  canvas: HTMLElement
}

const styleId = 'qv-print-mask-designer-style'

const installStyle = (root: HTMLElement) => {
  const page = root.ownerDocument
  const place = findShadowRoot(root) ?? page
  if (place.getElementById(styleId)) return
  const style = page.createElement('style')
  style.id = styleId
  style.textContent = maskDesignerStyle
  if (place === page) page.head.append(style)
  else place.appendChild(style)
}

/** Lets elements hold others at places of their own; the answer gives them back as they were. */
const createPositions = () => {
  const before = new Map<HTMLElement, string>()
  return {
    hold(element: HTMLElement) {
      if (before.has(element)) return
      before.set(element, element.style.position)
      if (getComputedStyle(element).position === 'static') element.style.position = 'relative'
    },
    restore() {
      for (const [element, position] of before) element.style.position = position
    },
  }
}

/** Opens the designer over the pages. Answers the reader's mask; nothing when there is none or the reader cancels. */
export const openPaxelPrintMaskDesigner = (params: PrintMaskDesignerParams) =>
  new Promise<{ mask: PrintMask } | undefined>(resolve => {
    const { root, signal } = params
    if (signal?.aborted) return resolve(undefined)
    const page = root.ownerDocument
    const t = createTranslator(params.i18n)
    const color = typeof params.color === 'string' && params.color ? params.color : '#000000'
    let regions = normalizeList(params.initialRegions, normalizePrintMaskRegion)
    let stamps = normalizeList(params.initialStamps, normalizePrintMaskStamp)

    const createPart = <Tag extends keyof HTMLElementTagNameMap>(tag: Tag, className: string) => {
      const element = page.createElement(tag)
      element.className = className
      return element
    }
    const createButton = (className: string, text: string, label: string, action: () => void) => {
      const button = createPart('button', className)
      button.type = 'button'
      button.textContent = text
      button.title = label
      button.setAttribute('aria-label', label)
      button.addEventListener('click', event => {
        event.stopPropagation()
        action()
      })
      return button
    }

    // --- Pages ---

    const positions = createPositions()
    const cover = (element: HTMLElement, pageIndex?: number): PrintMaskSurface => {
      positions.hold(element)
      const canvas = createPart('div', 'qv-print-mask-canvas')
      element.append(canvas)
      const onEnd = (region: PrintMaskRegion | undefined) => {
        disarm()
        if (region) regions.push(region)
        draw()
      }
      listenToCoverDrawing({ canvas, pageIndex, color, onEnd })
      return { element, canvas, pageIndex }
    }

    installStyle(root)
    positions.hold(root)
    const pages = [...new Set(params.pages)].filter(element => root.contains(element)) as HTMLElement[]
    const surfaces = pages.length ? pages.map(cover) : [cover(root)]
    /** Shows what lies over the whole document and on no page of it; nobody draws here. */
    const whole =
      pages.length && !pages.includes(root) && [...regions, ...stamps].some(({ pageIndex }) => pageIndex === undefined)
        ? cover(root)
        : undefined
    const covered = whole ? [...surfaces, whole] : surfaces

    const canvasOf = ({ pageIndex }: PrintMaskRegion) =>
      (pageIndex === undefined ? (whole ?? surfaces[0]) : surfaces.find(surface => surface.pageIndex === pageIndex))
        ?.canvas
    const largestVisibleSurface = () => {
      const areas = surfaces.map(({ element }) => visibleArea(element))
      return surfaces[areas.indexOf(Math.max(...areas))]!
    }

    // Views that draw a page anew throw away what they don't know.
    const observer = new MutationObserver(() => {
      for (const { element, canvas } of covered) if (canvas.parentNode !== element) element.append(canvas)
    })
    for (const { element } of covered) observer.observe(element, { childList: true })

    // --- Covers and stamps ---

    const removeClass = 'qv-print-mask-block-remove'
    const createBlock = (region: PrintMaskRegion) => {
      const block = createPart('div', 'qv-print-mask-block')
      block.style.background = color
      const remove = () => {
        regions = regions.filter(other => other !== region)
        draw()
      }
      block.append(createButton(removeClass, '−', t('toolbar.printMaskClear'), remove))
      return block
    }
    const createStamp = (stamp: PrintMaskStamp, index: number) => {
      const element = createPart('div', 'qv-print-stamp')
      element.dataset.viewerPrintStamp = String(index)
      Object.assign(element.style, { opacity: String(stamp.opacity), transform: `rotate(${stamp.rotate}deg)` })
      const picture = page.createElement('img')
      Object.assign(picture, { src: stamp.src, alt: stamp.alt ?? '', draggable: false })
      const remove = () => {
        stamps = stamps.filter(other => other !== stamp)
        draw()
      }
      const handle = createPart('span', 'qv-print-stamp-resize')
      handle.title = t('toolbar.printStampResize')
      handle.setAttribute('role', 'button')
      handle.setAttribute('aria-label', handle.title)
      element.append(picture, createButton(removeClass, '−', t('toolbar.printStampRemove'), remove), handle)
      listenToStampDragging(element, handle, stamp)
      return element
    }
    const draw = () => {
      for (const { canvas } of covered) canvas.replaceChildren()
      for (const region of regions) canvasOf(region)?.append(placeElement(createBlock(region), region))
      for (const [index, stamp] of stamps.entries()) {
        canvasOf(stamp)?.append(placeElement(createStamp(stamp, index), stamp))
      }
    }

    const currentMask = (): PrintMask | undefined =>
      regions.length || stamps.length
        ? { ...(regions.length && { regions }), ...(stamps.length && { stamps }), color }
        : undefined

    // --- Toolbar ---

    const arm = () => {
      disarm()
      largestVisibleSurface().canvas.classList.add('is-armed')
      add.classList.add('is-active')
    }
    const disarm = () => {
      for (const { canvas } of surfaces) canvas.classList.remove('is-armed')
      add.classList.remove('is-active')
    }
    const addStamp = async (file: File) => {
      const { pageIndex } = largestVisibleSurface()
      const place = { left: 38, top: 38, width: 24, height: 18, ...(pageIndex !== undefined && { pageIndex }) }
      const stamp = normalizePrintMaskStamp({ ...place, src: await readStampImage(file, page), alt: file.name })
      if (stamp) stamps.push(stamp)
      draw()
    }

    const upload = createPart('input', 'qv-print-stamp-input')
    upload.type = 'file'
    upload.accept = stampTypes.join()
    upload.dataset.viewerPrintStampInput = 'true'
    upload.addEventListener('change', () => {
      const [file] = upload.files ?? []
      // The same file may be chosen again.
      upload.value = ''
      // What is no picture adds nothing; the reader sees that, and chooses another one.
      if (file) addStamp(file).catch(() => {})
    })

    const toolbar = createPart('div', 'qv-print-mask-toolbar')
    toolbar.setAttribute('role', 'toolbar')
    toolbar.setAttribute('aria-label', t('toolbar.printMaskTitle'))
    const addButton = (key: MessageKey, action: () => void, className = '') => {
      const button = createButton(className, t(key), t(key), action)
      toolbar.append(button)
      return button
    }
    const hint = page.createElement('span')
    hint.textContent = t('toolbar.printMaskHint')
    toolbar.append(hint)
    const add = addButton('toolbar.printMaskAdd', arm)
    addButton('toolbar.printStampUpload', () => {
      disarm()
      upload.click()
    })
    addButton('toolbar.printMaskClear', () => {
      regions = []
      stamps = []
      disarm()
      draw()
    })
    addButton('toolbar.printMaskCancel', () => finish())
    addButton('toolbar.printMaskConfirm', () => finish(currentMask()), 'primary')

    /** It sticks to the lower edge of the view, whichever element scrolls. */
    const layer = createPart('div', 'qv-print-mask-layer')
    layer.dataset.viewerPrintMaskDesigner = 'true'
    layer.append(upload, toolbar)
    root.append(layer)
    draw()

    const finish = (mask?: PrintMask) => {
      signal?.removeEventListener('abort', cancel)
      observer.disconnect()
      layer.remove()
      for (const { canvas } of covered) canvas.remove()
      positions.restore()
      resolve(mask && { mask })
    }
    const cancel = () => finish()
    signal?.addEventListener('abort', cancel)
  })
