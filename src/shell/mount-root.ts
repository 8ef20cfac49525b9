import { normalizeStyleIsolation, type ViewerOptions } from '../viewer'

/** Shadow roots that mounts attached. An element carries one for ever, so a later mount uses it again. */
const ownRoots = new WeakMap<Element, ShadowRoot>()

const tryAttach = (element: HTMLElement) => {
  try {
    return element.attachShadow({ mode: 'open' })
  } catch {
    return undefined // Some elements can't carry a shadow root.
  }
}

interface MountRoot {
  root: HTMLElement | ShadowRoot
  /** An element of ours inside a shadow root that somebody else made. */
  boundary?: HTMLElement
}

/** Chooses where a shell is built: in a shadow root of its own where the options allow, else in the element itself. */
export const createMountRoot = (container: HTMLElement, options: ViewerOptions | undefined): MountRoot => {
  const isolation = normalizeStyleIsolation(options?.styleIsolation)
  const wantsShadow = isolation === 'shadow' || isolation === 'auto'
  const own = ownRoots.get(container)
  const foreign = own ? undefined : container.shadowRoot
  const page = container.ownerDocument

  if (foreign) {
    const boundary = page.createElement('div')
    boundary.dataset.paxelMountBoundary = 'true'
    foreign.appendChild(boundary)
    return { root: (wantsShadow && tryAttach(boundary)) || boundary, boundary }
  }
  if (wantsShadow) {
    const root = own ?? tryAttach(container)
    if (root) ownRoots.set(container, root)
    return { root: root ?? container }
  }
  if (own) {
    const slot = page.createElement('slot')
    slot.dataset.paxelLightDomSlot = 'true'
    own.replaceChildren(slot)
  }
  return { root: container }
}
