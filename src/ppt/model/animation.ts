// How shapes enter a slide, as PowerPoint 97 stored it: one effect for each shape. Only builds of whole shapes, with an
// effect that the player knows, become part of the slide's timeline; each of the others is named in a diagnostic.

import type { Diagnostic } from '../../codecs/binary/errors'
import { findRecord, type PptRecord } from '../../codecs/office-art/records'
import { clientDataOf } from './client-data'
import type { PptAnimationEffect, PptShape } from './types'

const AnimationInfoAtom = 0x0ff1
const atomSize = 28
const duration = 500

const noBuild = 0
const buildWhole = 1

/** The flags, each of two bits. Some only matter for whether the record is sound. */
const flagCount = 8
const flag = { reverse: 0, automatic: 1, sound: 2, stopSound: 3, animateBackground: 7 }

type Effect = Pick<PptAnimationEffect, 'kind' | 'direction' | 'fromScale' | 'toScale'>

/** What is known of the stored effects, by effect and direction. */
const effects: Record<string, Effect> = {
  '0/0': { kind: 'appear' },
  '0/2': { kind: 'appear' },
  '6/0': { kind: 'fade' },
  '12/0': { kind: 'fly', direction: 'left' },
  '12/1': { kind: 'fly', direction: 'up' },
  '12/2': { kind: 'fly', direction: 'right' },
  '12/3': { kind: 'fly', direction: 'down' },
  '12/16': { kind: 'zoom', fromScale: 0, toScale: 1 },
  '12/17': { kind: 'zoom', fromScale: 0.5, toScale: 1 },
  '12/18': { kind: 'zoom', fromScale: 4, toScale: 1 },
  '12/19': { kind: 'zoom', fromScale: 1.5, toScale: 1 },
}

type Report = (
  code: string,
  message: string,
  details?: Record<string, unknown>,
  severity?: Diagnostic['severity'],
) => void

/** Whether a text box shows anything behind its text. */
const hasBackground = ({ fill, line }: PptShape) => fill.kind !== 'none' || (line !== undefined && line.width > 0)

/** The effect that a record describes, with its place in the order; undefined when there is none that can be played. */
const readEffect = (shape: PptShape, atom: PptRecord, bytes: Uint8Array, report: Report) => {
  if (atom.length !== atomSize || atom.version !== 1) {
    report('ANIMATION_ATOM_INVALID', 'Legacy animation atom has an invalid version or payload size')
    return undefined
  }
  const view = new DataView(bytes.buffer, bytes.byteOffset + atom.dataOffset, atomSize)
  const order = view.getInt16(16, true)
  const [build, effect, direction, afterEffect, subEffect] = [20, 21, 22, 23, 24].map(at => view.getUint8(at))
  if (build === noBuild) return undefined
  const flags = Array.from({ length: flagCount }, (_, index) => (view.getUint32(4, true) >>> (index * 2)) & 3)
  if (flags.some(value => value > 1)) {
    report('ANIMATION_FLAG_INVALID', 'A legacy animation two-bit Boolean contains an invalid value')
    return undefined
  }
  const reverse = flags[flag.reverse]
  if (build !== buildWhole || order < 0 || subEffect || reverse) {
    const message = 'Only forward, whole-object legacy builds with explicit ordering are mapped'
    report('ANIMATION_BUILD_UNSUPPORTED', message, { build, order, subEffect, reverse })
    return undefined
  }
  if (shape.text && !shape.wordArt && !flags[flag.animateBackground] && hasBackground(shape)) {
    const message = 'This legacy build animates text independently of its visible shape background'
    report('ANIMATION_TEXT_ONLY_UNSUPPORTED', message)
    return undefined
  }
  const known = effects[`${effect}/${direction}`]
  if (!known) {
    const message = 'The legacy animation effect or direction is retained but has no playback mapping'
    report('ANIMATION_EFFECT_UNSUPPORTED', message, { effect, direction })
    return undefined
  }
  const durationMs = known.kind === 'appear' ? 0 : duration
  if (durationMs) {
    const message = `The legacy record has no duration; this viewer uses a ${duration} ms application default`
    report('ANIMATION_DURATION_DEFAULT', message, { durationMs }, 'info')
  }
  if (afterEffect) {
    const message = 'The legacy after-effect is not applied by the supported playback subset'
    report('ANIMATION_AFTER_EFFECT_UNSUPPORTED', message, { afterEffect })
  }
  if (flags[flag.sound] || flags[flag.stopSound]) {
    const message = 'Animation sound commands are retained; embedded media playback requires a user gesture'
    report('ANIMATION_SOUND_MANUAL', message, { soundId: view.getUint32(8, true) })
  }
  const isAutomatic = flags[flag.automatic] === 1
  const played: PptAnimationEffect = {
    targetShapeId: shape.id,
    phase: 'entrance',
    trigger: isAutomatic ? 'afterPrevious' : 'click',
    delayMs: isAutomatic ? Math.max(0, view.getInt32(12, true)) : 0,
    durationMs,
    ...known,
  }
  return { order, effect: played }
}

/**
 * The effects of a page in their order. `records` are the children of its container, `shapes` all that its drawing has;
 * with `hasModernTiming` there are none, because the page's real animation is stored otherwise.
 */
export const parseLegacyAnimations = (
  records: readonly PptRecord[],
  bytes: Uint8Array,
  shapes: readonly PptShape[],
  diagnostics: Diagnostic[],
  slideId: number,
  hasModernTiming = false,
) => {
  if (hasModernTiming) {
    diagnostics.push({
      code: 'ANIMATION_MODERN_TIMING_UNSUPPORTED',
      severity: 'warning',
      message:
        'The modern binary TimeNode tree is retained but is not executed; a legacy fallback is not substituted for its effects',
      slideId,
    })
    return []
  }
  return clientDataOf(records, shapes)
    .flatMap(({ shape, data }) => {
      const atom = findRecord(data[0].children, AnimationInfoAtom)
      if (!atom) return []
      const { offset } = atom
      const report: Report = (code, message, details, severity = 'warning') => {
        diagnostics.push({ code, severity, message, offset, slideId, shapeId: shape.id, ...(details && { details }) })
      }
      return readEffect(shape, atom, bytes, report) ?? []
    })
    .sort((a, b) => a.order - b.order)
    .map(({ effect }) => effect)
}
