import { content } from './content'
import { report } from './host'

/** How many of a block's formulas were typeset, and how many show as their source. */
export interface FormulaCounts {
  rendered: number
  fallback: number
}

let stop = () => {}

/** Ends the reports about the last block, the one on its way included. */
export const stopReports = () => stop()

/** Reports the content's height to the host, now and whenever its size changes, at most once in a frame. */
export const startReports = (counts: FormulaCounts) => {
  let frame = 0
  let reported: DOMRect | undefined
  const send = () => {
    reported = content.getBoundingClientRect()
    report({ height: Math.ceil(reported.height), ...counts })
  }
  const schedule = () => {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(send)
  }
  // It is also called at first, with the size that has just been reported.
  const observer = new ResizeObserver(() => {
    const { width, height } = content.getBoundingClientRect()
    if (width !== reported?.width || height !== reported.height) schedule()
  })
  stop()
  stop = () => {
    observer.disconnect()
    cancelAnimationFrame(frame)
  }
  observer.observe(content)
  schedule()
}
