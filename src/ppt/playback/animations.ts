// The web view's own animations, as far as the oldest of them has them.

export type RunningAnimation = Pick<Animation, 'pause' | 'play' | 'finish' | 'cancel'> & {
  /** Whether it ran to its end; false when it was cancelled. */
  ended: Promise<boolean>
}

/** Animates an element evenly; undefined where it can't be animated. */
export const animate = (
  element: Element,
  frames: Keyframe[],
  timing: KeyframeAnimationOptions,
): RunningAnimation | undefined => {
  if (typeof element.animate !== 'function') return undefined
  const animation = element.animate(frames, { easing: 'linear', ...timing })
  const ended = new Promise<boolean>(resolve => {
    animation.onfinish = () => resolve(true)
    animation.oncancel = () => resolve(false)
  })
  return Object.assign(animation, { ended })
}
