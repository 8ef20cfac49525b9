// What stands in a paragraph: text, breaks, pictures and attachments. Of fields only the results show.

import type { AttachmentAsset, ImageAsset } from './assets'
import { SpecialCharacters } from './piece-table'
import type { CharacterState } from './properties'

/** Text that looks alike. */
export interface TextSegment {
  text: string
  state: CharacterState
}

export type InlineNode =
  | { type: 'text'; text: string; style: CharacterState; href?: string }
  | { type: 'lineBreak' | 'pageBreak'; style: CharacterState }
  | { type: 'image'; asset: ImageAsset; style: CharacterState; href?: string }
  | { type: 'attachment'; asset: AttachmentAsset; style: CharacterState; href?: string }

/** Finds what a picture character means. */
export type PictureResolver = (state: CharacterState) => ImageAsset | AttachmentAsset | undefined

/** What stands for a symbol in the text. */
const standIn = /\(/g

const isLinkable = (node: InlineNode): node is Extract<InlineNode, { href?: string }> =>
  node.type !== 'lineBreak' && node.type !== 'pageBreak'

interface Field {
  instruction: string
  isInstruction: boolean
  nodes: InlineNode[]
}

/** The address in the instruction of a hyperlink; undefined when it leads to a place within the document. */
const parseFieldInstruction = (instruction: string) => {
  const target = /^\s*hyperlink\b(.*)/is.exec(instruction)?.[1].trim() ?? ''
  if (target.startsWith('\\')) return undefined
  return (/"([^"]*)"/.exec(target)?.[1] ?? target.split(/\s/)[0]) || undefined
}

const addNode = (nodes: InlineNode[], node: InlineNode) => {
  const last = nodes[nodes.length - 1]
  const isSame = node.type === 'text' && last?.type === 'text' && last.style === node.style && last.href === node.href
  if (isSame) last.text += node.text
  else nodes.push(node)
}

/** Text, or a single control character. */
const tokens = /[^\0-\x08\x0a-\x1f]+|[\0-\x1f]/g

/** Fields within fields; more are only in files that mean harm. */
const deepestField = 32

export const buildInlines = (segments: Iterable<TextSegment>, resolvePicture: PictureResolver): InlineNode[] => {
  const paragraph: InlineNode[] = []
  const fields: Field[] = []

  const add = (node: InlineNode) => addNode(fields[fields.length - 1]?.nodes ?? paragraph, node)

  const closeField = (isComplete: boolean) => {
    const field = fields.pop()
    const href = field && isComplete ? parseFieldInstruction(field.instruction) : undefined
    for (const node of field?.nodes ?? []) add(href && isLinkable(node) ? { ...node, href } : node)
  }

  const show = (token: string, style: CharacterState) => {
    switch (token) {
      case SpecialCharacters.nonBreakingHyphen:
        return add({ type: 'text', text: '-', style })
      case SpecialCharacters.hardLineBreak:
        return add({ type: 'lineBreak', style })
      case SpecialCharacters.pageBreak:
        return add({ type: 'pageBreak', style })
      case SpecialCharacters.picture: {
        const asset = resolvePicture(style)
        return asset && add({ type: asset.type, asset, style } as InlineNode)
      }
      default: {
        const { symbolCharacter } = style
        const text = symbolCharacter ? token.replace(standIn, symbolCharacter) : token
        // All other control characters mean nothing that shows.
        if (token.length > 1 || token >= ' ' || token === '\t') add({ type: 'text', text, style })
      }
    }
  }

  for (const { text, state } of segments) {
    for (const [token] of text.matchAll(tokens)) {
      const field = fields[fields.length - 1]
      if (token === SpecialCharacters.fieldStart && fields.length < deepestField) {
        fields.push({ instruction: '', isInstruction: true, nodes: [] })
      } else if (token === SpecialCharacters.fieldSeparator) {
        if (field) field.isInstruction = false
      } else if (token === SpecialCharacters.fieldEnd) closeField(true)
      else if (field?.isInstruction) field.instruction += token
      // Hidden text shows nothing, but fields may begin and end in it.
      else if (!state.hidden) show(token, state)
    }
  }
  while (fields.length) closeField(false)
  return paragraph
}
