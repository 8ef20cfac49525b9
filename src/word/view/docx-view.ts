import { renderAsync } from 'docx-preview'
import { translate } from '../../locales'
import type { RenderContext, RenderedView } from '../../viewer'

/** Shows a DOCX package as pages. */
export const renderDocxDocument = async (
  buffer: ArrayBuffer,
  target: HTMLElement,
  { options }: RenderContext,
): Promise<RenderedView> => {
  const [first, second] = new Uint8Array(buffer)
  if (first !== 0x50 || second !== 0x4b) throw new Error(translate(options, 'word.error.invalidDocx'))
  target.replaceChildren()
  await renderAsync(buffer, target, undefined, { renderAltChunks: false })
  return { $el: target, unmount: () => target.replaceChildren() }
}
