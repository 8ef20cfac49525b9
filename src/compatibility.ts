// What the oldest supported web views (Chromium 83) lack and our code or its libraries call. Loaded before all else.

type Target = Record<PropertyKey, unknown>

const supply = (target: object, members: Target) => {
  for (const [name, value] of Object.entries(members)) {
    if (!(name in target)) Object.defineProperty(target, name, { value, writable: true, configurable: true })
  }
}

function at(this: ArrayLike<unknown> | string, index: number) {
  const whole = Math.trunc(index) || 0
  return this[whole < 0 ? this.length + whole : whole]
}

function findLast(this: unknown[], test: (value: unknown, index: number, list: unknown[]) => unknown) {
  for (let index = this.length - 1; index >= 0; index--) if (test(this[index], index, this)) return this[index]
}

function findLastIndex(this: unknown[], test: (value: unknown, index: number, list: unknown[]) => unknown) {
  for (let index = this.length - 1; index >= 0; index--) if (test(this[index], index, this)) return index
  return -1
}

function replaceAll(this: string, search: string | RegExp, replacement: string) {
  if (search instanceof RegExp) return this.replace(search, replacement)
  return this.replace(new RegExp(search.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'), 'g'), replacement)
}

function replaceChildren(this: ParentNode & Node, ...nodes: (Node | string)[]) {
  while (this.lastChild) this.removeChild(this.lastChild)
  this.append(...nodes)
}

supply(Array.prototype, { at, findLast, findLastIndex })
supply(Object.getPrototypeOf(Uint8Array.prototype), { at, findLast, findLastIndex })
supply(String.prototype, { at, replaceAll })
// biome-ignore lint/suspicious/noPrototypeBuiltins: this is the function that the rule wants called.
supply(Object, { hasOwn: (object: object, key: PropertyKey) => Object.prototype.hasOwnProperty.call(object, key) })

// Workers load this file too, and have no elements.
if (typeof Element !== 'undefined') {
  for (const holder of [Element, Document, DocumentFragment]) supply(holder.prototype, { replaceChildren })
}
