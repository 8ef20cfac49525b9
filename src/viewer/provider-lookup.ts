import type { ProviderRegistry } from './providers'

type Root = Element | null | undefined

interface LookupSettings<Provider> {
  registry: Pick<ProviderRegistry<Provider>, 'selector' | 'version'>
  find(root: Root): Provider | undefined
  root(): Root
}

/**
 * Answers the provider below a root as often as it is asked, also in every frame of a long document: it searches the
 * document again only after a provider was registered, a marked element came or went, or the root changed.
 */
export const createProviderLookup = <Provider>({ registry, find, root }: LookupSettings<Provider>) => {
  let known: { root: Root; version: number; provider?: Provider } | undefined
  let watched: Root
  let onChange: (() => void) | undefined

  const isMarked = (node: Node) =>
    node.nodeType === 1 &&
    ((node as Element).matches(registry.selector) || (node as Element).querySelector(registry.selector) !== null)
  const forgetIfMoved = (records: MutationRecord[]) => {
    if (records.some(({ addedNodes, removedNodes }) => [...addedNodes, ...removedNodes].some(isMarked))) {
      known = undefined
    }
  }
  const observer = new MutationObserver(records => {
    forgetIfMoved(records)
    if (known?.version !== registry.version) onChange?.()
  })

  return {
    find() {
      const at = root()
      forgetIfMoved(observer.takeRecords())
      // What happens outside the watched element stays unseen, so nothing known of there can be trusted.
      const isSeen = at && watched?.contains(at)
      if (!isSeen || known?.root !== at || known?.version !== registry.version) {
        known = { root: at, version: registry.version, provider: find(at) }
      }
      return known!.provider
    },
    /** Watches the present root from now on; tells when another provider may be found. */
    observe(listener?: () => void) {
      observer.disconnect()
      watched = root()
      onChange = listener
      if (watched) observer.observe(watched, { childList: true, subtree: true })
    },
    /** Holds on to no provider until it is asked again. */
    forget() {
      known = undefined
    },
    stop() {
      observer.disconnect()
      known = watched = undefined
    },
  }
}
