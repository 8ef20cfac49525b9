import type { RenderSurface, StyleIsolation, ViewerOptions } from '../contract'

const surfaceBackground = '--paxel-render-surface-background'

export const normalizeStyleIsolation = (value: unknown): StyleIsolation | 'auto' =>
  value === 'shadow' || value === 'scoped' || value === 'none' ? value : 'auto'

export const isShadowRoot = (value: unknown): value is ShadowRoot => {
  const node = value as ShadowRoot | null | undefined
  return node?.nodeType === 11 && Boolean(node.host)
}

/** The shadow root that holds a node, or the node itself when it is one. */
export const findShadowRoot = (node: Node | null | undefined): ShadowRoot | undefined => {
  if (isShadowRoot(node)) return node
  const root = node?.getRootNode()
  return isShadowRoot(root) ? root : undefined
}

/** How a surface in this element keeps its styles apart. No shadow root is put into another. */
export const resolveStyleIsolation = (
  { styleIsolation }: Pick<ViewerOptions, 'styleIsolation'>,
  element: Element,
): StyleIsolation => {
  const wanted = normalizeStyleIsolation(styleIsolation)
  const enclosed = findShadowRoot(element) !== undefined
  if (wanted === 'auto') return enclosed ? 'scoped' : 'none'
  return wanted === 'shadow' && enclosed ? 'scoped' : wanted
}

/** Appends the element in which one load draws. */
export const createRenderSurface = (
  content: HTMLElement,
  { styleIsolation: wanted, className = 'file-render' }: Pick<ViewerOptions, 'styleIsolation'> & { className?: string },
): RenderSurface => {
  const styleIsolation = resolveStyleIsolation({ styleIsolation: wanted }, content)
  const createBlock = (...classes: string[]) => {
    const block = content.ownerDocument.createElement('div')
    block.classList.add(...classes, className)
    block.style.cssText = 'width:100%;min-width:0;min-height:0'
    block.dataset.paxelStyleIsolation = styleIsolation
    return block
  }
  if (styleIsolation === 'shadow' && typeof content.attachShadow === 'function') {
    const host = createBlock('file-render-host')
    const container = createBlock('file-render-shadow-target')
    const shadowRoot = host.attachShadow({ mode: 'open' })
    shadowRoot.appendChild(container)
    content.appendChild(host)
    return { host, container, shadowRoot, styleIsolation }
  }
  const container = content.appendChild(createBlock())
  return { host: container, container, styleIsolation }
}

/** Sets the colour behind documents from the options, or leaves it to the styles; answers what was set. */
export const applySurfaceBackground = (element: HTMLElement, { ui }: Pick<ViewerOptions, 'ui'> = {}) => {
  const background = typeof ui?.surfaceBackground === 'string' ? ui.surfaceBackground.trim() : ''
  if (background && background.toLowerCase() !== 'auto') {
    element.style.setProperty(surfaceBackground, background)
    return background
  }
  element.style.removeProperty(surfaceBackground)
  return undefined
}

/** Sets the background and the theme of a surface. Styles inside its shadow tree can't see the theme outside of it. */
export const applySurfaceLook = ({ host, container }: RenderSurface, options: Pick<ViewerOptions, 'theme' | 'ui'>) => {
  applySurfaceBackground(host, options)
  for (const element of [host, container]) element.dataset.viewerTheme = options.theme ?? 'system'
}

interface InjectedStyle {
  sheet?: CSSStyleSheet
  node?: HTMLStyleElement
  remove(): void
}

const adoptStyleSheet = (root: ShadowRoot, text: string): InjectedStyle | undefined => {
  const { CSSStyleSheet: Sheet } = root.ownerDocument.defaultView ?? globalThis
  if (!root.adoptedStyleSheets || typeof Sheet?.prototype.replaceSync !== 'function') return undefined
  const sheet = new Sheet()
  sheet.replaceSync(text)
  // Older web views take only whole lists.
  root.adoptedStyleSheets = [...root.adoptedStyleSheets, sheet]
  return {
    sheet,
    remove() {
      root.adoptedStyleSheets = root.adoptedStyleSheets.filter(adopted => adopted !== sheet)
    },
  }
}

/** Adds style rules where they reach the node: as a shared sheet of its shadow root if asked for, else into the node. */
export const injectStyleText = (
  target: Element | ShadowRoot,
  text: string,
  { adoptedStyleSheet = false }: { adoptedStyleSheet?: boolean } = {},
): InjectedStyle => {
  const root = findShadowRoot(target)
  const adopted = adoptedStyleSheet && root ? adoptStyleSheet(root, text) : undefined
  if (adopted) return adopted
  const node = (target.ownerDocument as Document).createElement('style')
  node.textContent = text
  target.appendChild(node)
  return { node, remove: () => node.remove() }
}
