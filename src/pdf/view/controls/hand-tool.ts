import { dragToScroll, overrideStyle } from '../../../viewer'

/** Lets a mouse drag the pages like paper. Answers the release. */
export const bindPdfHandTool = (element: HTMLElement) => {
  const restoreCursor = overrideStyle(element, 'cursor', 'grab')
  const stop = dragToScroll(element, {
    startsAtPress: true,
    clickTime: 0,
    onPan: isPanning => element.style.setProperty('cursor', isPanning ? 'grabbing' : 'grab'),
  })
  return () => {
    stop()
    restoreCursor()
  }
}
