/*
 * Looks at the shared state every 16 ms for as long as it says loading, and gives up early when
 * the signal aborts.
 */
import type { Translator } from '../../locales'
import { abortReason } from '../../viewer'
import type { PdfState } from './place/state'

const pollInterval = 16

export const throwIfAborted = (signal: AbortSignal | undefined) => {
  if (signal?.aborted) throw abortReason(signal)
}

/** Waits until a document is there, or rejects with what readers are told instead. */
export const createLoadWait =
  (state: Readonly<PdfState>, isUnmounted: () => boolean, translate: Translator) => async (signal?: AbortSignal) => {
    while (state.status === 'loading' && !isUnmounted()) {
      throwIfAborted(signal)
      await new Promise(resolve => setTimeout(resolve, pollInterval))
    }
    // When the view is unmounted during loading this resolves, so callers can't take it for a
    // document.
    if (state.status === 'error') throw new Error(state.errorText || translate('pdf.error.loadFailed'))
  }

export type LoadWait = ReturnType<typeof createLoadWait>
