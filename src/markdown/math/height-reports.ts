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
  let reported = ''
  const size = () => {
    const { width, height } = content.getBoundingClientRect()
    return { height, text: `${width} ${height}` }
  }
  const send = () => {
    const { height, text } = size()
    reported = text
    report({ height: Math.ceil(height), ...counts })
  }
  const schedule = () => {
    cancelAnimationFrame(frame)
    frame = requestAnimationFrame(send)
  }
  // An observer always begins with the size as it is.
  const observer = new ResizeObserver(() => {
    if (size().text !== reported) schedule()
  })
  stop()
  stop = () => {
    observer.disconnect()
    cancelAnimationFrame(frame)
  }
  observer.observe(content)
  schedule()
}
