// Fields: an instruction, and the result that the writing program last gave it.

import { resolveDocumentLink } from '../../viewer'
import type { PageNode } from '../model'
import { convertEquation } from './equation-field'
import type { Field, Story } from './story'
import { childOf, childValue, elementsOf, switchOf, type XmlElement } from './xml'

/** Marks the number of pages, which is known once all of them are there. */
const pageCountClass = 'docx-page-count'

/** Words of an instruction; quoted text is one word. */
const wordsOf = (instruction: string) =>
  [...instruction.matchAll(/"([^"]*)"|(\S+)/g)].map(([, quoted, bare]) => quoted ?? bare ?? '')

const targetOf = (instruction: string, story: Story) => {
  const [name = '', ...words] = wordsOf(instruction)
  const kind = name.toUpperCase()
  const bookmarkAt = words.findIndex(word => word.toLowerCase() === '\\l')
  if (kind === 'HYPERLINK') {
    const address = words[0] && !words[0].startsWith('\\') ? words[0] : ''
    return address
      ? externalLink(address, story)
      : bookmarkAt >= 0
        ? bookmarkLink(words[bookmarkAt + 1], story)
        : undefined
  }
  const isReference = /^(?:PAGEREF|REF|NOTEREF)$/.test(kind) && words.some(word => word.toLowerCase() === '\\h')
  return isReference ? bookmarkLink(words[0], story) : undefined
}

export const bookmarkLink = (name: string | undefined, { context }: Story) =>
  name ? `#${context.options.prefix}${name}` : undefined

export const externalLink = (address: string, { context }: Story) =>
  resolveDocumentLink(address, context.options.externalLinkPolicy)

/** A checkbox or a list to choose from, as it was left. */
const formResult = (form: XmlElement | undefined) => {
  const box = childOf(form, 'w:checkBox')
  if (box) return (switchOf(box, 'w:checked') ?? switchOf(box, 'w:default')) ? '☒' : '☐'
  const list = childOf(form, 'w:ddList')
  if (!list) return undefined
  const chosen = Number(childValue(list, 'w:result') ?? childValue(list, 'w:default') ?? 0)
  return elementsOf(list, 'w:listEntry')[chosen]?.attributes['w:val']
}

const ownResult = (instruction: string, story: Story): PageNode | undefined => {
  const kind = wordsOf(instruction)[0]?.toUpperCase()
  if (kind === 'PAGE') return story.pageNumber
  if (kind === 'NUMPAGES' && story.pageNumber !== undefined) {
    return { tag: 'span', attributes: { class: pageCountClass }, children: ['1'] }
  }
  return undefined
}

export const beginField = (character: XmlElement, story: Story) => {
  story.fields.push({ instruction: '', isInResult: false, form: childOf(character, 'w:ffData') })
}

export const addInstruction = (text: string, { fields }: Story) => {
  const field = fields[fields.length - 1]
  if (field && !field.isInResult) field.instruction += text
}

/** Begins the result. Where another one stands in for it, that is added before the stored one is hidden. */
export const separateField = (story: Story, add: (result: PageNode) => void) => {
  const field = story.fields[story.fields.length - 1]
  if (!field) return
  field.isInResult = true
  field.link = targetOf(field.instruction, story)
  const result = formResult(field.form) ?? ownResult(field.instruction, story)
  if (result !== undefined) add(result)
  field.ownResult = result
}

/** Gives what shows for a field that has no stored result. */
export const endField = (story: Story): PageNode | undefined => {
  const field = story.fields.pop()
  if (!field || field.isInResult) return undefined
  const [, equation] = /^\s*eq\s+(.*)/is.exec(field.instruction) ?? []
  if (equation) return { tag: 'span', children: convertEquation(equation.trim()) }
  return formResult(field.form) ?? ownResult(field.instruction, story)
}

/** A field whose instruction is an attribute; the answer begins its result. */
export const simpleField = (instruction: string, story: Story): Field => ({
  instruction,
  isInResult: true,
  link: targetOf(instruction, story),
  ownResult: ownResult(instruction, story),
})

/** An instruction that a paragraph's end leaves open would hide all that follows. */
export const dropOpenInstructions = (story: Story) => {
  story.fields = story.fields.filter(({ isInResult }) => isInResult)
}

export const showsResults = ({ fields }: Story) =>
  fields.every(({ isInResult, ownResult }) => isInResult && ownResult === undefined)

export const fieldLink = ({ fields }: Story) => {
  for (let index = fields.length - 1; index >= 0; index--) if (fields[index].link) return fields[index].link
  return undefined
}
