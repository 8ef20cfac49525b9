// Frames: paragraphs that stand beside the text, such as large initials and page numbers.

import { lookup } from '../lookup'
import { anchorCss } from './anchoring'
import { fromTwips, px } from './measures'
import type { ParagraphFormat } from './paragraph-format'
import type { Story } from './story'

/** Places of frames that are as wide as their text; others without a width fill the column. */
const narrowFrames = lookup<string>({
  center: 'position:absolute;left:50%;transform:translateX(-50%);',
  right: 'float:right;clear:right;',
  outside: 'float:right;clear:right;',
})

export const frameCss = ({ frame, indent }: ParagraphFormat, story: Story) => {
  if (!frame) return ''
  if (frame['w:dropCap'] && frame['w:dropCap'] !== 'none') return 'float:left;margin-inline-end:0.08em;'
  const length = (name: string) => fromTwips(frame[`w:${name}`]) ?? 0
  const align = frame['w:xAlign']
  const width = length('w')
  if (!width) return narrowFrames[align ?? ''] ?? ''
  const place = anchorCss(
    {
      width: width + (indent?.left ?? 0),
      horizontal: { from: frame['w:hAnchor'] ?? 'column', align, offset: length('x') },
      vertical: { from: frame['w:vAnchor'] ?? 'text', align: frame['w:yAlign'], offset: length('y') },
      wrap: 'square',
      isBehind: false,
      distance: { top: 0, bottom: 0, left: length('hSpace'), right: length('hSpace') },
    },
    story,
  )
  return `${place}width:${px(width)};`
}
