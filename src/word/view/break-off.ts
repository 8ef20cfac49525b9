import { translate } from '../../locales'
import type { RenderContext } from '../../viewer'

/** What stands after the part of a document that can be read, when the rest is damaged or more than a page can hold. */
export const createBreakOffNotice = (target: HTMLElement, { options }: Pick<RenderContext, 'options'>) => {
  const notice = target.ownerDocument.createElement('p')
  notice.setAttribute('role', 'alert')
  notice.textContent = translate(options, 'word.error.restMissing')
  return notice
}
