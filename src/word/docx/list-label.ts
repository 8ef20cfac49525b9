// What stands before a paragraph of a list: a number, a sign or a small picture.

import { symbolText } from '../../codecs/text/symbols'
import { lookup } from '../lookup'
import type { PageNode } from '../model'
import type { Inline } from './inlines'
import { px } from './measures'
import type { ParagraphFormat } from './paragraph-format'
import { imageElement } from './picture-element'
import { layer, type RunFormat, sizeOf } from './run-format'
import type { Story } from './story'

/** Labels that end or have their middle where the line begins. */
const shifts = lookup<string>({ right: '-100%', end: '-100%', center: '-50%' })

/** A bullet of a symbol font that the document doesn't name: the round one is Symbol's, most others are Wingdings'. */
const unnamedSymbol = (text: string) =>
  /^[\uf020-\uf0ff]$/.test(text) ? symbolText(text === '\uf0b7' ? 'Symbol' : 'Wingdings', text) : undefined

/** Room for a label up to where its text begins. */
const roomFor = ({ indent = {}, tabs = [] }: ParagraphFormat, interval: number) => {
  const first = indent.firstLine ?? 0
  if (first < 0) return -first
  const start = (indent.left ?? 0) + first
  const stop = tabs.find(({ position }) => position > start)?.position ?? (Math.floor(start / interval) + 1) * interval
  return stop - start
}

/** Counts a paragraph in its list and gives its label, if there is one. `mark` is how its end looks. */
export const takeLabel = (format: ParagraphFormat, mark: RunFormat, story: Story): Inline[] => {
  const { numbering, pictures, tabInterval, rules } = story.context
  const counted = format.numbering && numbering.count(format.numbering)
  if (!counted) return []
  const { level, text } = counted
  const own = layer(layer(mark, { underline: 'none', highlight: 'none' }), level.run)
  const size = sizeOf(own)
  const symbols = symbolText(own.fonts?.ascii ?? own.fonts?.hAnsi, text) ?? unnamedSymbol(text)
  const picture = level.picture && pictures.add(level.picture.part, level.picture.relationship)
  const content = picture ? imageElement(picture, '•', `height:${px(size * 0.8)}`) : (symbols ?? text)
  if (content === '') return []

  // The bullets of symbol fonts are about as large as those without serifs.
  const look = symbols === undefined ? own : { ...own, fonts: symbols === '•' ? { ascii: 'Arial' } : {} }
  const shift = shifts[level.align]
  const placed: PageNode = shift
    ? { tag: 'span', attributes: { style: `display:inline-block;transform:translateX(${shift})` }, children: [content] }
    : content
  const label = (children: PageNode[], attributes?: Record<string, string>): Inline => ({
    node: { tag: 'span', children, ...(attributes && { attributes }) },
    format: look,
  })
  if (level.suffix === 'nothing') return [label([placed])]
  if (level.suffix === 'space') return [label([placed, ' '])]
  const room = roomFor(format, tabInterval)
  // After a label that may be too long for its room, the text begins at the next stop, like that after any tab.
  if (!shift && text.length * (size * 0.5 + (own.spacing ?? 0)) > room)
    return [label([placed]), { node: '\t', format: look }]
  return [label([placed, '\t'], { class: `docx-label ${rules.classFor(`min-width:${px(room)};`)}` })]
}
