// How the viewer finds what a renderer offers: providers are registered on elements and looked up below a root.

import { shadowTreesBelow } from './surface/composed-tree'

/** All elements below a root that match, shadow trees included: first the light ones, then each shadow tree. */
export const queryAllDeep = (root: ParentNode & Node, selector: string): Element[] => [
  ...root.querySelectorAll(selector),
  ...shadowTreesBelow(root).flatMap(shadow => queryAllDeep(shadow, selector)),
]

/** The first element that `queryAllDeep` would answer, without walking shadow trees where a light one matches. */
export const queryDeep = (root: ParentNode & Node, selector: string): Element | undefined => {
  const light = root.querySelector(selector)
  if (light) return light
  for (const shadow of shadowTreesBelow(root)) {
    const found = queryDeep(shadow, selector)
    if (found) return found
  }
  return undefined
}

/**
 * One kind of provider. It hangs on its element in a weak table and in a property, which other copies of the viewer on
 * the page can read; the attribute makes the element findable.
 */
export const createProviderRegistry = <Provider>(attribute: string, property: string, marksElement = true) => {
  const providers = new WeakMap<Element, Provider>()
  let version = 0
  const of = (element: Element) =>
    providers.get(element) ?? (element as unknown as Record<string, Provider | undefined>)[property]
  return {
    selector: `[${attribute}]`,
    /** Rises with every change. */
    get version() {
      return version
    },
    of,
    register(element: Element, provider: Provider) {
      version++
      providers.set(element, provider)
      Object.assign(element, { [property]: provider })
      if (marksElement && !element.getAttribute(attribute)) element.setAttribute(attribute, 'custom')
    },
    unregister(element: Element | null | undefined) {
      if (!element) return
      version++
      providers.delete(element)
      delete (element as unknown as Record<string, unknown>)[property]
      if (marksElement) element.removeAttribute(attribute)
    },
    /** The provider of the root itself, else that of the first marked element below it. */
    find(root: Element | null | undefined): Provider | undefined {
      if (!root) return undefined
      const own = of(root)
      if (own) return own
      const marked = queryDeep(root, `[${attribute}]`)
      return marked && of(marked)
    },
  }
}

export type ProviderRegistry<Provider> = ReturnType<typeof createProviderRegistry<Provider>>
