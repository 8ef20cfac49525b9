// F5 and P start and end a slideshow. A page may show several presentations: the keys belong to the one that its reader
// touched last.

const active = new WeakMap<Document, Element>()

const editable = 'input, textarea, select, [contenteditable=""], [contenteditable="true"]'
const focusable = 'button, a, input, textarea, select, [contenteditable], [tabindex]'

/** Listens for the keys until the answer is called. `activate` makes this shell the one that they belong to. */
export const listenToSlideshowKeys = (shell: HTMLElement, isPresenting: () => boolean, toggle: () => void) => {
  const page = shell.ownerDocument
  const activate = () => void active.set(page, shell)
  const leave = (event: Event) => {
    if (isPresenting() || active.get(page) !== shell || event.composedPath().includes(shell)) return
    if (event.type === 'focusin' && !(event.target as Element).matches?.(focusable)) return
    active.delete(page)
  }
  const press = (event: KeyboardEvent) => {
    const [origin] = event.composedPath() as Element[]
    if (!['F5', 'p', 'P'].includes(event.key) || event.altKey || event.ctrlKey || event.metaKey) return
    if (!shell.isConnected || active.get(page) !== shell || origin?.closest?.(editable)) return
    // F5 would load the page anew.
    event.preventDefault()
    toggle()
  }
  const touches = ['pointerdown', 'focusin']
  for (const type of touches) {
    shell.addEventListener(type, activate)
    page.addEventListener(type, leave)
  }
  page.addEventListener('keydown', press)
  return {
    activate,
    release() {
      for (const type of touches) {
        shell.removeEventListener(type, activate)
        page.removeEventListener(type, leave)
      }
      page.removeEventListener('keydown', press)
      if (active.get(page) === shell) active.delete(page)
    },
  }
}
