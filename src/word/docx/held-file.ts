// Whole files that stand in the text of a document: programs that put documents together write them.

import { decodeText } from '../../viewer'
import { detectWordInput } from '../input-kind'
import type { PageNode } from '../model'
import { convertContent } from './blocks'
import { noSurroundings } from './paragraph'
import { largestPart } from './parts'
import { createStory, type Story } from './story'
import { elementsOf, type XmlElement } from './xml'

/** The text of a package, with its notes at its end. */
const convertPackage = (bytes: Uint8Array, { context, paper }: Story) => {
  const inner = context.open(bytes)
  const { main } = inner.parts
  const convert = (holder: XmlElement, part: string, noteMark: PageNode = '') =>
    convertContent(holder, noSurroundings, { ...createStory(inner, part, paper), noteMark })
  const text = elementsOf(inner.parts.xml(main), 'w:body').flatMap(body => convert(body, main))
  const notes = (['footnote', 'endnote'] as const).flatMap(inner.notes.takeReferred)
  return [...text, ...notes.flatMap(({ content, part, mark }) => convert(content, part, mark))]
}

const convertBytes = (bytes: Uint8Array, story: Story): PageNode[] => {
  switch (detectWordInput(bytes.slice().buffer as ArrayBuffer)) {
    case 'html':
      return [{ tag: 'div', attributes: { class: 'docx-web-page' }, webPage: bytes }]
    case 'text': {
      const lines = decodeText(bytes).text.split(/\r?\n/)
      return lines.map(line => ({ tag: 'p', children: [line] }))
    }
    case 'openxml':
    case 'wordml':
      return convertPackage(bytes, story)
    default:
      return []
  }
}

/** Converts a `w:altChunk`. A file that can't be read costs only itself. */
export const convertFile = ({ attributes }: XmlElement, story: Story) => {
  const { parts } = story.context
  try {
    const target = parts.relationships(story.part).get(attributes['r:id'] ?? '')?.target
    const bytes = target === undefined ? undefined : parts.bytes(target, largestPart)
    return bytes ? convertBytes(bytes, story) : []
  } catch {
    return []
  }
}
