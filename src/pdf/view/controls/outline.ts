import type { Translator } from '../../../locales'

/** An entry of a document's own table of contents. */
export interface OutlineItem {
  id: string
  title: string
  /** Where it leads, as the kit knows it. */
  dest: string | unknown[] | null
  items: OutlineItem[]
  expanded: boolean
}

interface KitOutlineItem {
  title?: string
  dest?: OutlineItem['dest']
  items?: KitOutlineItem[]
}

/** The first items of every level are open to begin with. */
const openAtFirst = 4

export const buildOutline = (source: unknown, translate: Translator, parentId = 'outline'): OutlineItem[] =>
  Array.isArray(source)
    ? source.map(({ title, dest, items }: KitOutlineItem, index) => {
        const id = `${parentId}-${index}`
        return {
          id,
          title: title || translate('pdf.nav.outlineFallbackTitle', { index: index + 1 }),
          dest: dest ?? null,
          items: buildOutline(items, translate, id),
          expanded: index < openAtFirst,
        }
      })
    : []

export const countOutlineItems = (items: readonly OutlineItem[]): number =>
  items.reduce((count, item) => count + 1 + countOutlineItems(item.items), 0)

/** The items that can be seen, from top to bottom, each with its depth. */
export const visibleOutlineRows = (items: readonly OutlineItem[], depth = 0): { item: OutlineItem; depth: number }[] =>
  items.flatMap(item => [{ item, depth }, ...(item.expanded ? visibleOutlineRows(item.items, depth + 1) : [])])
