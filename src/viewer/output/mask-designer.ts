// Lets readers cover parts of the shown pages and put stamps on them before they print.

import { createTranslator, type LocaleOptions, type MessageKey } from '../../locales'
import { findShadowRoot } from '../surface/surface'
import { normalizeList, normalizePrintMaskRegion, normalizePrintMaskStamp, type PrintMask } from './mask'
import { maskDesignerStyle } from './mask-designer-style'
import { createMaskBlock, createMaskButton, createMaskStamp } from './mask-items'
import { createMaskSurfaces } from './mask-surfaces'
import { readStampImage, stampTypes } from './stamp-image'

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

const styleId = 'qv-print-mask-designer-style'

const installStyle = (root: HTMLElement) => {
  const page = root.ownerDocument
  const place = findShadowRoot(root) ?? page
  if (place.getElementById(styleId)) return
  const style = page.createElement('style')
  style.id = styleId
  style.textContent = maskDesignerStyle
  ;(place === page ? page.head : place).appendChild(style)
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

    installStyle(root)
    const surfaces = createMaskSurfaces({
      root,
      pages: [...new Set(params.pages)].filter((element): element is HTMLElement => root.contains(element)),
      hasLoose: [...regions, ...stamps].some(({ pageIndex }) => pageIndex === undefined),
      color,
      onDrawn(region) {
        if (region) regions.push(region)
        disarm()
        draw()
      },
    })

    const draw = () => {
      surfaces.clear()
      for (const region of regions) {
        const remove = () => {
          regions = regions.filter(other => other !== region)
          draw()
        }
        surfaces.place(createMaskBlock(page, t, region, color, remove), region)
      }
      for (const [index, stamp] of stamps.entries()) {
        const remove = () => {
          stamps = stamps.filter(other => other !== stamp)
          draw()
        }
        const element = createMaskStamp(page, t, stamp, remove)
        element.dataset.viewerPrintStamp = String(index)
        surfaces.place(element, stamp)
      }
    }

    // --- Toolbar ---

    const disarm = () => {
      surfaces.disarm()
      add.classList.remove('is-active')
    }
    const addStamp = async (file: File) => {
      const pageIndex = surfaces.targetIndex()
      const place = { left: 38, top: 38, width: 24, height: 18, ...(pageIndex !== undefined && { pageIndex }) }
      const stamp = normalizePrintMaskStamp({ ...place, src: await readStampImage(file, page), alt: file.name })
      if (stamp) stamps.push(stamp)
      draw()
    }
    const upload = page.createElement('input')
    Object.assign(upload, { type: 'file', accept: stampTypes.join(), className: 'qv-print-stamp-input' })
    upload.dataset.viewerPrintStampInput = 'true'
    upload.addEventListener('change', () => {
      const [file] = upload.files ?? []
      // The same file may be chosen again.
      upload.value = ''
      // What is no picture adds nothing; the reader sees that and chooses another one.
      if (file) addStamp(file).catch(() => {})
    })

    const toolbar = page.createElement('div')
    toolbar.className = 'qv-print-mask-toolbar'
    toolbar.setAttribute('role', 'toolbar')
    toolbar.setAttribute('aria-label', t('toolbar.printMaskTitle'))
    const addButton = (key: MessageKey, action: () => void) =>
      toolbar.appendChild(createMaskButton(page, t(key), t(key), action))
    const hint = toolbar.appendChild(page.createElement('span'))
    hint.textContent = t('toolbar.printMaskHint')
    const add = addButton('toolbar.printMaskAdd', () => {
      surfaces.arm()
      add.classList.add('is-active')
    })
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
    const confirm = addButton('toolbar.printMaskConfirm', () => {
      const items = { ...(regions.length && { regions }), ...(stamps.length && { stamps }) }
      finish(Object.keys(items).length ? { mask: { ...items, color } } : undefined)
    })
    confirm.className = 'primary'

    /** It sticks to the lower edge of the view, whichever element scrolls. */
    const layer = page.createElement('div')
    layer.className = 'qv-print-mask-layer'
    layer.dataset.viewerPrintMaskDesigner = 'true'
    layer.append(upload, toolbar)
    root.append(layer)
    draw()

    const finish = (result?: { mask: PrintMask }) => {
      signal?.removeEventListener('abort', cancel)
      surfaces.release()
      layer.remove()
      resolve(result)
    }
    const cancel = () => finish()
    signal?.addEventListener('abort', cancel)
  })
