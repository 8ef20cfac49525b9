// Cuts the text of a Word 97–2003 document into paragraphs, and these into text that looks alike.

import type { StoryKind } from './file-information'
import type { Formats, ParagraphFormat } from './formats'
import { type CharacterRun, firstAfter, type ParagraphRun } from './formatting-pages'
import type { SinglePropertyModifier } from './modifiers'
import { SpecialCharacters } from './piece-table'
import type { ParagraphState } from './properties'

/** A part of the text that stands by itself. */
export interface Story {
  kind: StoryKind
  cpStart: number
  cpEnd: number
}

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

const { paragraph, cellMark, pageBreak } = SpecialCharacters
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

/** The paragraphs of a story. Each looks as the run says that holds its last character. */
export const readParagraphs = (story: Story, text: string, runs: ParagraphRun[], formats: Formats) => {
  const paragraphs: ParagraphRecord[] = []
  for (let cpStart = story.cpStart; cpStart < story.cpEnd; ) {
    const cpEnd = endOfParagraph(text, cpStart, story.cpEnd, runs)
    const last = text[cpEnd - 1]
    const run = runAt(runs, cpEnd - 1)
    const format = formats.paragraphOf(run?.styleId ?? 0, run?.properties ?? noProperties)
    const terminator = last === paragraph || last === cellMark ? last : ''
    paragraphs.push({ cpStart, cpEnd, terminator, storyKind: story.kind, format, paraState: format.paraState })
    cpStart = cpEnd
  }
  return paragraphs
}

/** Text with the formatting that was set by hand. */
export function* formattedText(text: string, cpStart: number, cpEnd: number, runs: CharacterRun[]) {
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
