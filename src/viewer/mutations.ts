/** Calls back after each batch of nodes that come or go below a root. Answers the stop function. */
export const observeChildren = (root: Element | null | undefined, onChange: () => void) => {
  if (!root || typeof MutationObserver === 'undefined') return () => {}
  const observer = new MutationObserver(onChange)
  observer.observe(root, { childList: true, subtree: true })
  return () => observer.disconnect()
}
