const busy = '[aria-busy="true"]'

/** Resolves once no part of a document says that it is still being filled. */
export const waitUntilWhole = (root: Element) =>
  new Promise<void>(resolve => {
    const look = () => {
      if (root.querySelector(busy)) return
      observer.disconnect()
      resolve()
    }
    const observer = new MutationObserver(look)
    observer.observe(root, { attributes: true, attributeFilter: ['aria-busy'], childList: true, subtree: true })
    look()
  })
