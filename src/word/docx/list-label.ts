// What stands before a paragraph of a list: a number, a sign or a small picture.

import { symbolText } from '../../codecs/text/symbols'
import { lookup } from '../lookup'
import type { PageNode } from '../model'
import type { Inline } from './inlines'
import { px } from './measures'
import type { ListLevel } from './numbering'
import type { ParagraphFormat } from './paragraph-format'
import { imageElement } from './picture-element'
import { layer, type RunFormat, sizeOf } from './run-format'
import type { Story } from './story'

/** Labels that end or have their middle where the line begins. */
const shifts = lookup<string>({ right: '-100%', end: '-100%', center: '-50%' })

/** Room for a label up to where its text begins. */
const roomFor = (text: string, size: number, { indent = {}, tabs = [] }: ParagraphFormat, interval: number) => {
  const first = indent.firstLine ?? 0
  if (first < 0) return -first
  const start = (indent.left ?? 0) + first
  const end = start + text.length * size * 0.55
  const stop = tabs.find(({ position }) => position > end)?.position ?? (Math.floor(end / interval) + 1) * interval
  return stop - start
}

const labelElement = ({ align, suffix }: ListLevel, content: PageNode, room: number, { context }: Story): PageNode => {
  const shift = shifts[align]
  const placed: PageNode = shift
    ? { tag: 'span', attributes: { style: `display:inline-block;transform:translateX(${shift})` }, children: [content] }
    : content
  if (suffix === 'nothing') return { tag: 'span', children: [placed] }
  if (suffix === 'space') return { tag: 'span', children: [placed, ' '] }
  const css = `min-width:${px(room)};`
  return { tag: 'span', attributes: { class: `docx-label ${context.rules.classFor(css)}` }, children: [placed, '\t'] }
}

/** Counts a paragraph in its list and gives its label; undefined where there is none. `mark` is how its end looks. */
export const takeLabel = (format: ParagraphFormat, mark: RunFormat, story: Story): Inline | undefined => {
  const { numbering, pictures, tabInterval } = story.context
  const counted = format.numbering && numbering.count(format.numbering)
  if (!counted) return undefined
  const { level, text } = counted
  const own = layer(layer(mark, { underline: 'none', highlight: 'none' }), level.run)
  const size = sizeOf(own)
  const symbols = symbolText(own.fonts?.ascii ?? own.fonts?.hAnsi, text)
  const picture = level.picture && pictures.add(level.picture.part, level.picture.relationship)
  const content = picture ? imageElement(picture, '•', `height:${px(size * 0.8)}`) : (symbols ?? text)
  if (content === '') return undefined
  return {
    node: labelElement(level, content, roomFor(text, size, format, tabInterval), story),
    format: symbols === undefined ? own : { ...own, fonts: {} },
  }
}
