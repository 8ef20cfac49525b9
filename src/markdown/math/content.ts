/** The element that each call fills anew. */
export const content = document.getElementById('content') as HTMLElement

/** Gives an element these styles and no others, so that nothing of an earlier call stays in force. */
export const restyle = (element: HTMLElement, styles: Partial<CSSStyleDeclaration>) => {
  element.removeAttribute('style')
  Object.assign(element.style, styles)
}
