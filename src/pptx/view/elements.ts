/** An element of the view with what it holds. */
export const createElement = <Tag extends keyof HTMLElementTagNameMap>(
  page: Document,
  tag: Tag,
  className: string,
  ...children: (Node | string)[]
): HTMLElementTagNameMap[Tag] => {
  const element = page.createElement(tag)
  element.className = className
  element.append(...children)
  return element
}
