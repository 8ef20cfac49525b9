import type { MarkupPortion } from '../model'

/** Addresses for the files of one document, which its elements name by their numbers. */
export const createFileLinks = () => {
  const urls = new Map<string, string>()
  return {
    /** Takes the files of a portion, and lets its elements show or load what they name. */
    place(content: ParentNode, files: MarkupPortion['files'] = []) {
      for (const [id, data] of files) urls.set(String(id), URL.createObjectURL(data))
      for (const element of content.querySelectorAll<HTMLElement>('[data-zelvo-file]')) {
        const url = urls.get(element.dataset.zelvoFile!)
        if (url) element.setAttribute(element.localName === 'img' ? 'src' : 'href', url)
      }
    },
    release() {
      for (const url of urls.values()) URL.revokeObjectURL(url)
    },
  }
}
