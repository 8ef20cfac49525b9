/*
 * Once the picture has loaded, it is wrapped in a sheet, a stage and a scrolling view, and
 * adapters for export, thumbnail and zoom are registered. The view's size drives the fit: a resize
 * observer has the zoom measure again, and the zoom writes the new size onto the picture.
 * Unmounting takes the registrations back and releases the picture.
 */
import { createTranslator } from '../../locales'
import type { FileRenderHandler } from '../contract'
import { escapeMarkup } from '../output/markup'
import { registerZoomProvider, unregisterZoomProvider } from '../zoom/zoom'
import { bindImageHandTool } from './hand-tool'
import { createImageLightbox } from './lightbox'
import { imageMimeType, showPicture } from './picture'
import { imageViewerCss } from './style'
import { createImageZoom } from './zoom'

/** Shows one picture: fitted, zoomable, and larger over the page when it is clicked. */
export const renderImage: FileRenderHandler = async (bytes, target, type, context) => {
  const { options, signal, surface, registerExportAdapter, registerThumbnailAdapter } = context
  const t = createTranslator(options)
  const page = target.ownerDocument
  const picture = page.createElement('img')
  // Comes before the target is touched, so a picture that can't be shown leaves its content as it
  // was.
  const releasePicture = await showPicture(picture, bytes, type, t)

  registerThumbnailAdapter({ capture: async () => new Blob([bytes], { type: imageMimeType(type) }) })
  picture.alt = t('image.alt')
  picture.tabIndex = 0
  picture.setAttribute('role', 'button')
  picture.setAttribute('aria-haspopup', 'dialog')
  const viewer = page.createElement('div')
  viewer.className = 'image-viewer'
  viewer.dataset.viewerZoomProvider = 'image'
  viewer.dataset.viewerScrollContainer = 'true'
  const stage = viewer.appendChild(page.createElement('div'))
  stage.className = 'image-stage'
  // As large as the picture, so that covers keep their places on it at every zoom and on paper.
  const sheet = stage.appendChild(page.createElement('div'))
  sheet.className = 'image-sheet'
  sheet.append(picture)
  registerExportAdapter({
    includeDocumentStyles: false,
    getPrintMaskPages: () => [sheet],
    toHtml({ mode }) {
      // Paper gets the whole picture at no more than the page's height, whatever the zoom; other
      // exports keep the present width.
      const size = mode === 'print' ? 'max-height:100vh' : `width:${picture.style.width}`
      return (
        '<div data-viewer-print-page-index="0" style="width:fit-content;margin:0 auto">' +
        `<img src="${escapeMarkup(picture.src)}" alt="${escapeMarkup(picture.alt)}" style="display:block;${size}"></div>`
      )
    },
  })
  const style = page.createElement('style')
  style.textContent = imageViewerCss

  const stopHandTool = options.image?.handTool === true ? bindImageHandTool(viewer, signal) : undefined
  const lightbox = createImageLightbox(page, picture.src, t)
  picture.addEventListener('click', () => lightbox.open(picture))
  picture.addEventListener('keydown', event => {
    if (event.key !== 'Enter' && event.key !== ' ') return
    // Space would scroll the view otherwise, and Enter could go on to press the close button,
    // which has the focus by then.
    event.preventDefault()
    lightbox.open(picture)
  })

  const zoom = createImageZoom(viewer, picture)
  let frame: number | undefined
  const observer = new ResizeObserver(() => {
    // A frame that is still waiting serves later resizes too.
    frame ??= requestAnimationFrame(() => {
      frame = undefined
      zoom.measure()
    })
  })
  observer.observe(viewer)
  registerZoomProvider(viewer, zoom.provider)
  target.replaceChildren(style, viewer)
  const cover = surface?.shadowRoot ?? target
  ;(surface?.host ?? target).style.position = 'relative'
  // Follows the filling of the target, which would drop a lightbox that already stood there.
  cover.append(lightbox.element)
  // Needs the view in the page: before that its width is 0 and no fit is worked out.
  zoom.measure()

  return {
    $el: target,
    unmount() {
      observer.disconnect()
      if (frame !== undefined) cancelAnimationFrame(frame)
      registerExportAdapter(null)
      registerThumbnailAdapter(null)
      unregisterZoomProvider(viewer)
      stopHandTool?.()
      // The lightbox may stand in the shadow root, where emptying the target doesn't reach it.
      lightbox.destroy()
      target.replaceChildren()
      releasePicture()
    },
  }
}
