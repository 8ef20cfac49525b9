import type { ViewerOptions } from '../viewer'

/** Options that a document is drawn with: when one changes, it is drawn again. */
export const renderRelevantOptionKeys = Object.freeze(
  (
    'theme rendererMode builtinRenderers autoRenderers preset presets renderers text archive chm pdf epub docx ' +
    'presentation spreadsheet iwork wordPerfect hangul typst geo data binary design drawing cad model'
  ).split(' '),
)

const isObject = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null

const isPlainRecord = (value: object) => {
  const prototype = Object.getPrototypeOf(value)
  return prototype === Object.prototype || prototype === null
}

/** Whether two option values mean the same. Functions and class instances do only when they are the same one. */
export const deepEqualOptions = (left: unknown, right: unknown, visited = new Map<object, object>()): boolean => {
  if (Object.is(left, right)) return true
  if (!isObject(left) || !isObject(right)) return false
  if (visited.has(left)) return visited.get(left) === right
  visited.set(left, right)
  const equal = (key: string) => deepEqualOptions(left[key], right[key], visited)
  if (Array.isArray(left) || Array.isArray(right)) {
    return Array.isArray(left) && Array.isArray(right) && left.length === right.length && Object.keys(left).every(equal)
  }
  if (!isPlainRecord(left) || !isPlainRecord(right)) return false
  const keys = Object.keys(left).sort()
  return keys.join('\n') === Object.keys(right).sort().join('\n') && keys.every(equal)
}

export const renderRelevantOptionsChanged = (current: ViewerOptions = {}, next: ViewerOptions = {}) =>
  renderRelevantOptionKeys.some(
    key => !deepEqualOptions((current as Record<string, unknown>)[key], (next as Record<string, unknown>)[key]),
  )

/** The new options with every dropped one named as undefined: the core merges, and would keep it. */
export const replacingOptions = (current: ViewerOptions = {}, next: ViewerOptions = {}): ViewerOptions => ({
  ...Object.fromEntries(Object.keys(current).map(key => [key, undefined])),
  ...next,
})
