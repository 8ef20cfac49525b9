// The library for embedding pages that want more than the viewer: the model of a file, its slides as markup or pictures,
// and a slideshow.

import type { SlideViewer, SlideViewerOptions } from './playback/slide-viewer'
import { createSlideViewer } from './playback/slide-viewer'
import { loadPptViewer, type PptRuntime, type PptRuntimeOptions } from './view/runtime'

export { PptError } from '../codecs/binary/errors'
export { parsePpt, VERSION } from './model/parser'
export { createCanvasTextMeasurer } from './render/measure'
export { defaultPptCss, renderSlide, renderSlideSvg } from './render/svg'
export { layoutText } from './render/text-layout'
export { getPptPackageManifest } from './view/manifest'
export { PptWorkerClient } from './view/worker-client'
export { createSlideViewer, loadPptViewer }

const isElement = (value: unknown): value is Element =>
  typeof value === 'object' && value !== null && 'ownerDocument' in value && 'replaceChildren' in value

/** A slideshow in an element, or a runtime that shows files as columns of pages. */
export function createPptViewer(element: Element, options?: SlideViewerOptions): SlideViewer
export function createPptViewer(options?: PptRuntimeOptions): Promise<PptRuntime>
export function createPptViewer(first?: Element | PptRuntimeOptions, second?: SlideViewerOptions) {
  return isElement(first) ? createSlideViewer(first, second) : loadPptViewer(first)
}
