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

/** Copies plain data, as messages between threads are. What can't be copied, a picture for instance, stays the same. */
function structuredClone(value: unknown, { transfer = [] }: { transfer?: unknown[] } = {}) {
  const copies = new Map<unknown, unknown>()
  const remember = <Copy>(original: unknown, copy: Copy) => {
    copies.set(original, copy)
    return copy
  }
  const clone = (original: unknown): unknown => {
    if (typeof original !== 'object' || original === null || transfer.includes(original)) return original
    if (copies.has(original)) return copies.get(original)
    if (original instanceof ArrayBuffer) return remember(original, original.slice(0))
    if (ArrayBuffer.isView(original)) {
      const { buffer, byteOffset, byteLength } = original
      const View = original.constructor as new (buffer: unknown, offset: number, length: number) => unknown
      return remember(original, new View(clone(buffer), byteOffset, (original as Uint8Array).length ?? byteLength))
    }
    if (original instanceof Map) {
      const copy = remember(original, new Map())
      for (const [key, item] of original) copy.set(clone(key), clone(item))
      return copy
    }
    if (original instanceof Set) {
      const copy = remember(original, new Set())
      for (const item of original) copy.add(clone(item))
      return copy
    }
    const prototype = Object.getPrototypeOf(original)
    if (!Array.isArray(original) && prototype !== Object.prototype && prototype !== null) return original
    const copy: Target = remember(original, Array.isArray(original) ? ([] as unknown as Target) : {})
    for (const [key, item] of Object.entries(original)) copy[key] = clone(item)
    return copy
  }
  return clone(value)
}

/** Reads a stream to its end: `for await` over streams is newer than streams are. */
async function* readStream(this: ReadableStream) {
  const reader = this.getReader()
  try {
    for (;;) {
      const { done, value } = await reader.read()
      if (done) return
      yield value
    }
  } finally {
    reader.releaseLock()
  }
}

/** Tells of nothing: what it would release is gone with the worker. */
class SilentRegistry {
  register() {}
  unregister() {}
}

supply(globalThis, { structuredClone, FinalizationRegistry: SilentRegistry })
if (!(Symbol.asyncIterator in ReadableStream.prototype)) {
  Object.defineProperty(ReadableStream.prototype, Symbol.asyncIterator, { value: readStream, configurable: true })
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

// Observers told of the content's size only; the PDF kit asks for the whole box.
if (typeof ResizeObserverEntry !== 'undefined' && !('borderBoxSize' in ResizeObserverEntry.prototype)) {
  Object.defineProperty(ResizeObserverEntry.prototype, 'borderBoxSize', {
    configurable: true,
    get(this: ResizeObserverEntry) {
      const { width, height } = this.target.getBoundingClientRect()
      return [{ inlineSize: width, blockSize: height }]
    },
  })
}
