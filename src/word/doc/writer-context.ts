// What the writers of markup share while they write one document.

import type { AddressPolicy } from '../../viewer'
import type { AttachmentAsset, ImageAsset } from './assets'
import { createFontFamilies } from './font-fallbacks'
import type { FontEntry } from './font-table'
import type { CharacterState } from './properties'
import { type CssRules, characterCss, styleAttribute } from './text-css'

export interface WordBinaryRenderOptions {
  /** What shows of a reviewer's changes: both versions, marked, or only one of them. */
  reviewMode?: 'all' | 'final' | 'original' | undefined
  externalLinkPolicy?: AddressPolicy | undefined
  externalResourcePolicy?: AddressPolicy | undefined
}

export interface WriterContext extends WordBinaryRenderOptions {
  fontFamilyCss(name: string): string
  textCss(state: CharacterState): CssRules
  /** The attribute through which an element shows or offers what the document carries. */
  addressOf(attribute: 'src' | 'href', asset: ImageAsset | AttachmentAsset): string
  /** The style attribute of text with its marks of a change. */
  textStyle(state: CharacterState): string
  /** Whether the version that shows lacks this text. */
  isLeftOut(state: CharacterState): boolean
  /** The element that marks text as changed, if it is. */
  changeElement(state: CharacterState): 'del' | 'ins' | undefined
}

const changeColor = '#c62828'
const changeLines = { del: 'line-through', ins: 'underline' }

export const createWriterContext = (fonts: FontEntry[], options: WordBinaryRenderOptions): WriterContext => {
  const { reviewMode = 'all' } = options
  const fontFamilyCss = createFontFamilies(fonts)
  const styles = new Map<CharacterState, string>()

  const changeElement = ({ revisionDeleted, revisionInserted }: CharacterState) => {
    if (reviewMode !== 'all') return undefined
    return revisionDeleted ? 'del' : revisionInserted ? 'ins' : undefined
  }
  const changeCss = (state: CharacterState) => {
    const element = changeElement(state)
    return element && { color: changeColor, 'text-decoration-line': changeLines[element] }
  }
  return {
    ...options,
    fontFamilyCss,
    changeElement,
    textCss: state => characterCss(state, fontFamilyCss),
    addressOf: (attribute, { dataUrl }) => ` ${attribute}="${dataUrl}"`,
    textStyle(state) {
      const style = styles.get(state) ?? styleAttribute({ ...characterCss(state, fontFamilyCss), ...changeCss(state) })
      styles.set(state, style)
      return style
    },
    isLeftOut: ({ revisionDeleted, revisionInserted }) =>
      Boolean((reviewMode === 'final' && revisionDeleted) || (reviewMode === 'original' && revisionInserted)),
  }
}
