// Cuts the text of a Word 97–2003 document into paragraphs, and these into text that looks alike.

import type { ParagraphBlock } from './document'
import type { StoryKind } from './file-information'
import type { Formats, ParagraphFormat } from './formats'
import { type CharacterRun, firstAfter, type ParagraphRun } from './formatting-pages'
import { nextId } from './identifiers'
import { buildInlines, type PictureResolver, type TextSegment } from './inlines'
import type { SinglePropertyModifier } from './modifiers'
import { SpecialCharacters } from './piece-table'
import type { ParagraphState } from './properties'
import { isBlank, isTextBox, type Story } from './stories'

/** A paragraph whose contents are still to be read. */
export interface ParagraphRecord {
  cpStart: number
  cpEnd: number
  /** What the paragraph ends with: a paragraph mark, a cell mark or nothing. */
  terminator: string
  storyKind: StoryKind
  format: ParagraphFormat
  /** At first that of the format, which other paragraphs share. */
  paraState: ParagraphState
}

const noProperties: SinglePropertyModifier[] = []

const { paragraph, cellMark, pageBreak, textBoxPlaceholder } = SpecialCharacters
const possibleEnds = new RegExp(`[${paragraph}${cellMark}${pageBreak}]`, 'g')

const runIndexAt = (runs: CharacterRun[], cp: number) => firstAfter(runs, cp, run => run.cpEnd)

const runAt = <Run extends CharacterRun>(runs: Run[], cp: number): Run | undefined => {
  const run = runs[runIndexAt(runs, cp)]
  return run?.cpStart <= cp ? run : undefined
}

/** What is longer goes on in a paragraph of its own: web views lay out each as a whole. */
const longestParagraph = 50_000

/** The position after the next mark that ends a paragraph. A page break ends one where its formatting ends too. */
const endOfParagraph = (text: string, start: number, limit: number, runs: ParagraphRun[]) => {
  const rest = text.slice(start, Math.min(limit, start + longestParagraph))
  possibleEnds.lastIndex = 0
  while (possibleEnds.test(rest)) {
    const end = start + possibleEnds.lastIndex
    if (text[end - 1] !== pageBreak) return end
    const run = runAt(runs, end - 1)
    if (run?.isEnd && run.cpEnd === end) return end
  }
  return start + rest.length
}

/** Empty lines show, but for those in text boxes and those that only hold drawings. Cells keep their place in any case. */
const isLeftOut = (content: string, { kind }: Story) =>
  isBlank(content) && (isTextBox(kind) || content.includes(textBoxPlaceholder))

/** More than a page can hold. */
export const mostParagraphs = 200_000

/** The paragraphs of a story that show. Each looks as the run says that holds its last character. */
export const readParagraphs = (story: Story, text: string, runs: ParagraphRun[], formats: Formats) => {
  const paragraphs: ParagraphRecord[] = []
  for (let cpStart = story.cpStart, cpEnd = cpStart; cpStart < story.cpEnd; cpStart = cpEnd) {
    if (paragraphs.length === mostParagraphs) break
    cpEnd = endOfParagraph(text, cpStart, story.cpEnd, runs)
    const last = text[cpEnd - 1]
    const run = runAt(runs, cpEnd - 1)
    const format = formats.paragraphOf(run?.styleId ?? 0, run?.properties ?? noProperties)
    const isInTable = last === cellMark || format.paraState.inTable
    if (!isInTable && isLeftOut(text.slice(cpStart, cpEnd), story)) continue
    const terminator = last === paragraph || last === cellMark ? last : ''
    paragraphs.push({ cpStart, cpEnd, terminator, storyKind: story.kind, format, paraState: format.paraState })
  }
  return paragraphs
}

/** Text with the formatting that was set by hand. */
function* formattedText(text: string, cpStart: number, cpEnd: number, runs: CharacterRun[]) {
  let index = runIndexAt(runs, cpStart)
  for (let cp = cpStart; cp < cpEnd; ) {
    const run = runs[index]
    const isInRun = run?.cpStart <= cp
    const end = Math.min(cpEnd, (isInRun ? run.cpEnd : run?.cpStart) ?? cpEnd)
    yield { text: text.slice(cp, end), properties: isInRun ? run.properties : noProperties }
    if (isInRun) index++
    cp = end
  }
}

/** Reads the contents of paragraphs. */
export const createParagraphReader =
  (text: string, runs: CharacterRun[], formats: Formats, resolvePicture: PictureResolver) =>
  ({ cpStart, cpEnd, terminator, storyKind, paraState, format }: ParagraphRecord): ParagraphBlock => {
    const { styleId, styleName } = format
    const stateOf = isTextBox(storyKind) ? formats.boxedCharactersOf : formats.charactersOf
    function* read(from: number, to: number): Generator<TextSegment> {
      for (const run of formattedText(text, from, to, runs)) {
        yield { text: run.text, state: stateOf(styleId, run.properties) }
      }
    }
    const contentEnd = cpEnd - terminator.length
    const [mark] = read(contentEnd, cpEnd)
    return {
      type: 'paragraph',
      id: nextId('para'),
      styleId,
      styleName,
      paraState,
      inlines: buildInlines(read(cpStart, contentEnd), resolvePicture),
      text: text.slice(cpStart, contentEnd).split(textBoxPlaceholder).join(''),
      ...(mark && { paragraphMark: mark.state }),
      storyKind,
    }
  }
