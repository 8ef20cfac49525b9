// Prints in a window of its own. Browsers let a page open one only at once, so this much is there from the start and
// loads the rest afterwards.

import { type LocaleOptions, translate } from '../../locales'
import type { CopyRequest } from './document'

export interface PrintWindowRequest {
  /** False: the window is filled, but nobody is asked to print it. */
  autoPrint?: boolean
  /** Opens the window where the page itself may not. */
  openWindow?(): Window | null | undefined
  /** Such as an iframe's. It stays open, whatever happens. */
  printWindow?: Window | null
}

interface PrintViewRequest extends PrintWindowRequest {
  copy: Omit<CopyRequest, 'mode'>
  printAvailable: boolean
  guard(): boolean | Promise<boolean>
  options: LocaleOptions
}

/** Prints what the viewer shows; false when nobody wants it after all. Rejects without leaving a window behind. */
export const printRenderedView = async (request: PrintViewRequest) => {
  const { autoPrint = true, openWindow, printWindow, copy, printAvailable, guard, options } = request
  if (!printAvailable) throw new Error(translate(options, 'error.printUnavailable'))
  const permission = guard()
  if (permission === false) return false
  const view = printWindow ?? openWindow?.() ?? window.open('', '_blank')
  if (!view) {
    // The guard may still be asking, but nobody waits for its answer any more.
    Promise.resolve(permission).catch(() => {})
    throw new Error(translate(options, 'error.printWindowBlocked'))
  }
  let isFilled = false
  try {
    if (!(await permission)) return false
    const { fillPrintWindow } = await import('./print-window')
    await fillPrintWindow(view, copy)
    if (autoPrint) view.print()
    return (isFilled = true)
  } catch (error) {
    // A reader who has closed the window wants no paper, and no message either.
    if (view.closed) return false
    throw error
  } finally {
    if (!isFilled && !printWindow) view.close()
  }
}
