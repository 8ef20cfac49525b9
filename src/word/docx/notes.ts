// Footnotes and endnotes: their numbers where the text refers to them, and their texts in the order of reference.

import type { PageNode } from '../model'
import { formatNumber } from './number-formats'
import type { Parts } from './parts'
import { childOf, childValue, elementsOf, type XmlElement } from './xml'

type NoteKind = 'footnote' | 'endnote'

export interface Note {
  kind: NoteKind
  /** What stands at the reference and before the text. */
  mark: string
  id: string
  part: string
  content: XmlElement
}

export interface Notes {
  /** The mark of a reference, linked to its note. */
  refer(kind: NoteKind, attributes: Record<string, string>): PageNode | undefined
  /** Notes of a kind that were referred to since the last call. */
  takeReferred(kind: NoteKind): Note[]
}

export const readNotes = (parts: Parts, settings: XmlElement | undefined, prefix: string): Notes => {
  const read = (kind: NoteKind) => {
    const part = parts.related(parts.main, `${kind}s`)
    const rows = elementsOf(part?.xml, `w:${kind}`).map(row => [row.attributes['w:id'] ?? '', row] as const)
    const isEndnote = kind === 'endnote'
    return {
      part: part?.name ?? '',
      rows: new Map(rows),
      format: childValue(childOf(settings, `w:${kind}Pr`), 'w:numFmt') ?? (isEndnote ? 'lowerRoman' : 'decimal'),
      count: 0,
      referred: [] as Note[],
    }
  }
  const known = { footnote: read('footnote'), endnote: read('endnote') }

  return {
    refer(kind, attributes) {
      const notes = known[kind]
      const content = notes.rows.get(attributes['w:id'] ?? '')
      if (!content) return undefined
      // A mark of the author's own follows as text.
      const mark = attributes['w:customMarkFollows'] ? '' : formatNumber(++notes.count, notes.format)
      const id = `${prefix}${kind}-${attributes['w:id']}`
      notes.referred.push({ kind, mark, id, part: notes.part, content })
      return { tag: 'a', attributes: { href: `#${id}`, id: `${id}-reference` }, children: [mark] }
    },
    takeReferred: kind => known[kind].referred.splice(0),
  }
}
