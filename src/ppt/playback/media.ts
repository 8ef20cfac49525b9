import { PptError } from '../../codecs/binary/errors'

const gestures = ['click', 'keydown', 'pointerup']

/** The films and sounds of a drawn slide. They play when a reader asks for it, never by themselves. */
export class LocalMediaController {
  private readonly media: HTMLMediaElement[]
  private readonly onError: ((error: Error) => void) | undefined
  private disposed = false

  constructor(root: ParentNode, onError?: (error: Error) => void) {
    this.onError = onError
    this.media = [...root.querySelectorAll<HTMLMediaElement>('audio[data-ppt-media], video[data-ppt-media]')]
    for (const element of this.media) element.addEventListener('error', this.report)
  }

  /** Plays a film or sound from what a reader did; false when it doesn't. */
  async playFromGesture(id: number, event: Event) {
    if (this.disposed || !event.isTrusted || !gestures.includes(event.type)) return false
    const element = this.media.find(({ dataset }) => dataset.pptMedia === String(id))
    if (!element) return false
    try {
      await element.play()
      return !this.disposed
    } catch (error) {
      if (!this.disposed) this.onError?.(error instanceof Error ? error : new Error(String(error)))
      return false
    }
  }

  pause() {
    for (const element of this.media) element.pause()
  }

  /** Frees what was loaded, too. */
  destroy() {
    if (this.disposed) return
    this.disposed = true
    for (const element of this.media) {
      element.removeEventListener('error', this.report)
      element.pause()
      element.removeAttribute('src')
      element.load()
    }
  }

  private readonly report = ({ currentTarget }: Event) => {
    const code = (currentTarget as HTMLMediaElement).error?.code ?? 'unknown'
    this.onError?.(new PptError('MEDIA_DECODE', `The browser could not decode embedded media (${code})`))
  }
}
