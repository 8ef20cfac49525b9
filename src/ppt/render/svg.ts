// One slide as one SVG that needs nothing else: its background, what its master lends it, and its own shapes, back to
// front. What can't be drawn faithfully is drawn nearly right or left out, and told as a warning.

import { PptError } from '../../codecs/binary/errors'
import type { Diagnostic, PptPresentation, PptSlide, PptTransition } from '../model/types'
import { createRenderContext, type SlideRenderContext, type SlideRenderOptions, warn } from './context'
import { composedShapes, masterChain } from './master-shapes'
import { paint } from './paint'
import { escapeXml, finite, n } from './safe'
import { renderShape } from './shape'

export type { SlideRenderOptions }

export interface SlideRenderResult {
  /** The SVG as text, which is sound XML. */
  html: string
  css: string
  warnings: Diagnostic[]
}

/** For pages that hold slides in their own markup. */
export const defaultPptCss =
  '.slidor-slide{display:block;max-width:100%;max-height:100%;-webkit-user-select:text;user-select:text}.slidor-slide *{box-sizing:border-box}.slidor-slide a:focus{outline:2px solid #2563eb;outline-offset:2px}'

/** The transitions that a slideshow plays, by type: those without a direction, and those with four. */
const plainTransitions = new Set([0, 6, 23])
const directedTransitions = new Set([4, 7, 10, 20])

const checkTransition = ({ type, direction = 0, soundEnabled }: PptTransition, context: SlideRenderContext) => {
  const isPlayed =
    type === 255 ||
    (plainTransitions.has(type) && direction === 0) ||
    (directedTransitions.has(type) && [0, 1, 2, 3].includes(direction))
  if (!isPlayed) {
    const message =
      'This transition variant has no playback implementation and changes slides without the source effect'
    warn(context, 'TRANSITION_EFFECT_UNSUPPORTED', message, { details: { type, direction } })
  }
  if (soundEnabled) {
    const message = 'Transition sound commands are retained but are not played automatically'
    warn(context, 'TRANSITION_SOUND_MANUAL', message)
  }
}

/** What the reader noted of the slide, of its masters, and of nothing in particular. */
const relatedDiagnostics = (presentation: PptPresentation, slide: PptSlide) => {
  const masters = masterChain(presentation, slide)
  const related = new Set([slide, ...masters].flatMap(({ id, masterId }) => [id, masterId]))
  return presentation.diagnostics.filter(({ slideId }) => slideId === undefined || related.has(slideId))
}

/**
 * Draws the slide at `index`. Throws a `PptError` when there is none (SLIDE_INDEX) or it has no size (SLIDE_SIZE); all
 * else that is wrong with it becomes a warning.
 */
export const renderSlide = (
  presentation: PptPresentation,
  index: number,
  options: SlideRenderOptions = {},
): SlideRenderResult => {
  const slide: PptSlide | undefined = Number.isInteger(index) ? presentation.slides[index] : undefined
  if (!slide) throw new PptError('SLIDE_INDEX', `Slide index ${index} is outside the presentation`)
  const { width, height } = slide.size
  if (!(finite(width) > 0 && finite(height) > 0)) {
    throw new PptError('SLIDE_SIZE', 'Slide size must be finite and positive')
  }
  const context = createRenderContext(presentation, index, options)
  if (slide.transition) checkTransition(slide.transition, context)
  const background = `<rect x="0" y="0" width="${n(width)}" height="${n(height)}" ${paint(slide.background, context)}/>`
  const all = options.includeMaster === false ? slide.shapes : composedShapes(presentation, slide)
  const shapes = all.map(shape => renderShape(shape, context)).join('')
  const size = `width="${n(width)}" height="${n(height)}" viewBox="0 0 ${n(width)} ${n(height)}"`
  const className = options.className ? ` ${escapeXml(options.className)}` : ''
  const label = escapeXml(slide.name ?? `Slide ${index + 1}`)
  const html = `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" class="slidor-slide${className}" role="img" aria-label="${label}" ${size} preserveAspectRatio="xMidYMid meet"><defs>${context.defs.join('')}</defs>${background}${shapes}</svg>`
  return { html, css: defaultPptCss, warnings: [...relatedDiagnostics(presentation, slide), ...context.warnings] }
}

/** The markup of `renderSlide` alone. */
export const renderSlideSvg = (presentation: PptPresentation, index: number, options?: SlideRenderOptions) =>
  renderSlide(presentation, index, options).html
