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

/** The round bullet of symbol fonts is larger than that of others, and stands no higher. */
const roundBullet = (format: RunFormat): RunFormat => {
  const size = sizeOf(format)
  return { ...format, fonts: { ascii: 'Arial' }, size: size * 1.3, sizeComplex: size * 1.3, raise: size * -0.1 }
}

/** Room for a label up to where its text begins. */
const roomFor = ({ indent = {}, tabs = [] }: ParagraphFormat, interval: number) => {
  const { left = 0, firstLine = 0 } = indent
  const start = left + firstLine
  const stop = tabs.find(({ position }) => position > start)?.position
  // The text of a hanging paragraph begins at a stop too.
  if (firstLine < 0) return Math.min(stop ?? left, left) - start
  return (stop ?? (Math.floor(start / interval) + 1) * interval) - start
}

/** About as wide as a label can be: East Asian characters fill their square, and capitals nearly so. */
const widthOf = (text: string, { spacing = 0, ...format }: RunFormat) => {
  const square = text.match(/[\u2e80-\ud7af\uf900-\uffdf]/g)?.length ?? 0
  const capitals = text.match(/\p{Lu}/gu)?.length ?? 0
  return text.length * spacing + (text.length / 2 + square / 2 + capitals / 4) * sizeOf(format)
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

  const look = symbols === undefined ? own : symbols === '•' ? roundBullet(own) : { ...own, fonts: {} }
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
  if (!shift && widthOf(text, own) >= room) return [label([placed]), { node: '\t', format: look }]
  return [label([placed, '\t'], { class: `docx-label ${rules.classFor(`min-width:${px(room)};`)}` })]
}
