// Finds entries of long lists by the numbers that files call them by.

interface Numbered {
  id: number
}

/** What was found in a list so far. Lists only grow, so an index is continued and never made anew. */
const indexes = new WeakMap<readonly Numbered[], { size: number; places: Map<number, number> }>()

/** The place of the first entry with a number. */
export const placeOf = (list: readonly Numbered[], id: number) => {
  const index = indexes.get(list) ?? { size: 0, places: new Map<number, number>() }
  indexes.set(list, index)
  for (; index.size < list.length; index.size++) {
    const entry = list[index.size]
    if (!index.places.has(entry.id)) index.places.set(entry.id, index.size)
  }
  return index.places.get(id)
}

export const entryOf = <Entry extends Numbered>(list: readonly Entry[], id: number): Entry | undefined => {
  const place = placeOf(list, id)
  return place === undefined ? undefined : list[place]
}
