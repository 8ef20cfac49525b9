// Where text takes its looks from. What a run or a paragraph leaves open is looked up in the lists of styles around it,
// the nearest first: the shape's own, those of the placeholders it stands in for, the master's and the presentation's.

import type { Placeholder } from './placeholders'
import type { Scene } from './scene'
import { childOf, elementsOf, firstOf, isElement, numberOf, toNumber, type XmlElement } from './xml'

export interface TextStyles {
  scene: Scene
  /** Elements with `a:lvl1pPr` to `a:lvl9pPr`, the nearest first; the first is the text's own and may be missing. */
  lists: (XmlElement | undefined)[]
  /** What the shape's `a:fontRef` or the table's style say about text. It goes before everything inherited. */
  references: XmlElement[]
  /** The kind of placeholder; undefined for other shapes and for table cells. */
  placeholderType?: string
  /** How much the author's program has shrunk fonts to fit, and what it took from the spacing of lines. */
  fontScale: number
  lineReduction: number
}

const masterStyleName = (type: string) => {
  if (/^(?:ctrTitle|title)$/.test(type)) return 'p:titleStyle'
  return /^(?:dt|ftr|sldNum)$/.test(type) ? 'p:otherStyle' : 'p:bodyStyle'
}

/** The lists of styles for a text body: the text's own, its placeholders', the master's and the presentation's. */
export const styleListsOf = (
  body: XmlElement | undefined,
  placeholder: Placeholder | undefined,
  { context }: Scene,
): TextStyles['lists'] => {
  const masterStyles = childOf(context.master?.root, 'p:txStyles')
  const masterStyle = placeholder && childOf(masterStyles, masterStyleName(placeholder.type))
  return [
    childOf(body, 'a:lstStyle'),
    ...(placeholder?.models ?? []).map(model => childOf(model, 'p:txBody', 'a:lstStyle')),
    // The presentation's own style is for text that the master says nothing about.
    masterStyle ?? context.deck.defaultTextStyle,
    placeholder ? undefined : childOf(masterStyles, 'p:otherStyle'),
  ]
}

/** A paragraph with everything that may say how it looks. */
export interface ParagraphStyle {
  styles: TextStyles
  own?: XmlElement
  /** From 1 to 9. */
  level: number
  /** Paragraph properties, the paragraph's own first. */
  sources: XmlElement[]
  /** Default run properties of the levels. `inherited` leaves out those of the text's own list. */
  runDefaults: { own: XmlElement[]; inherited: XmlElement[] }
}

export const paragraphStyleOf = (own: XmlElement | undefined, styles: TextStyles): ParagraphStyle => {
  const level = Math.min(9, Math.max(1, (numberOf(own, 'lvl') ?? 0) + 1))
  const levels = styles.lists.map(list => childOf(list, `a:lvl${level}pPr`))
  const defaults = (elements: (XmlElement | undefined)[]) =>
    elements.map(element => childOf(element, 'a:defRPr')).filter(isElement)
  return {
    styles,
    own,
    level,
    sources: [own, ...levels].filter(isElement),
    runDefaults: { own: defaults([own, levels[0]]), inherited: defaults(levels.slice(1)) },
  }
}

/** The first value that a source gives. */
export const firstAttribute = (sources: XmlElement[], name: string) =>
  firstOf(sources, ({ attributes }): string | undefined => attributes[name])

/** The first child that any source holds, of one name or several. */
export const firstChild = (sources: XmlElement[], ...names: string[]) =>
  firstOf(sources, source => elementsOf(source).find(({ name }) => names.includes(name)))

export const firstNumber = (sources: XmlElement[], name: string) => toNumber(firstAttribute(sources, name))
