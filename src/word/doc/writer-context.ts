// What the writers of markup share while they write one document.

import type { ReviewOptions } from '../model'
import type { Asset } from './assets'
import { createFontFamilies } from './font-fallbacks'
import type { FontEntry } from './font-table'
import type { CharacterState, ParagraphState } from './properties'
import { type CssRules, characterCss, fontCss, hasSameFont, inkCss, paragraphCss, styleAttribute } from './text-css'

export type WordBinaryRenderOptions = Partial<ReviewOptions>

export interface WriterContext extends WordBinaryRenderOptions {
  fontFamilyCss(name: string): string
  textCss(state: CharacterState): CssRules
  /** The attribute through which an element shows or offers what the document carries. */
  addressOf(attribute: 'src' | 'href', asset: Asset): string
  /** The style attribute of text, with its marks of a change. It has the font of its line from there. */
  textStyle(state: CharacterState, line: CharacterState | undefined): string
  /** The style attribute of a paragraph whose lines are as high as this text. */
  paragraphStyle(state: ParagraphState, text: CharacterState | undefined): string
  /** Whether the version that shows lacks this text. */
  isLeftOut(state: CharacterState): boolean
  /** The element that marks text as changed, if it is. */
  changeElement(state: CharacterState): 'del' | 'ins' | undefined
}

const changeColor = '#c62828'
const changeLines = { del: 'line-through', ins: 'underline' }

/**
 * `keepFile` may take a picture or file out of the markup, and answers the number by which elements name it; the others
 * stand in the markup as data URLs.
 */
export const createWriterContext = (
  fonts: FontEntry[],
  options: WordBinaryRenderOptions,
  keepFile: (asset: Asset) => number | undefined = () => undefined,
): WriterContext => {
  const { reviewMode = 'all' } = options
  const fontFamilyCss = createFontFamilies(fonts)
  const styles = new Map<CharacterState, string>()
  const stylesInLine = new Map<CharacterState, string>()
  const paragraphStyles = new Map<ParagraphState, Map<CharacterState | undefined, string>>()

  const changeElement = ({ revisionDeleted, revisionInserted }: CharacterState) => {
    if (reviewMode !== 'all') return undefined
    return revisionDeleted ? 'del' : revisionInserted ? 'ins' : undefined
  }
  const changeCss = (state: CharacterState) => {
    const element = changeElement(state)
    return element && { ...inkCss(changeColor), 'text-decoration-line': changeLines[element] }
  }
  return {
    ...options,
    fontFamilyCss,
    changeElement,
    textCss: state => characterCss(state, fontFamilyCss),
    addressOf(attribute, asset) {
      const file = keepFile(asset)
      return file === undefined ? ` ${attribute}="${asset.dataUrl}"` : ` data-zelvo-file="${file}"`
    },
    textStyle(state, line) {
      const isLikeLine = line !== undefined && hasSameFont(state, line)
      const known = isLikeLine ? stylesInLine : styles
      let style = known.get(state)
      if (style === undefined) {
        const own = isLikeLine && { 'font-size': undefined, 'font-family': undefined }
        style = styleAttribute({ ...characterCss(state, fontFamilyCss), ...own, ...changeCss(state) })
        known.set(state, style)
      }
      return style
    },
    paragraphStyle(state, text) {
      const known = paragraphStyles.get(state) ?? new Map<CharacterState | undefined, string>()
      const font = text && fontCss(text, fontFamilyCss)
      const style = known.get(text) ?? styleAttribute({ ...paragraphCss(state), ...font })
      paragraphStyles.set(state, known.set(text, style))
      return style
    },
    isLeftOut: ({ revisionDeleted, revisionInserted }) =>
      Boolean((reviewMode === 'final' && revisionDeleted) || (reviewMode === 'original' && revisionInserted)),
  }
}
