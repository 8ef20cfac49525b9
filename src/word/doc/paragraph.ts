// Cuts the text of a Word 97–2003 document into paragraphs, and these into text that looks alike.

import type { StoryKind } from './file-information'
import type { ParagraphFormat } from './formats'
import { type CharacterRun, firstAfter, type ParagraphRun } from './formatting-pages'
import type { SinglePropertyModifier } from './modifiers'
import { SpecialCharacters } from './piece-table'

/** A part of the text that stands by itself. */
export interface Story {
  kind: StoryKind
  cpStart: number
  cpEnd: number
}

export interface ParagraphRange {
  cpStart: number
  cpEnd: number
  /** What the paragraph ends with: a paragraph mark, a cell mark or nothing. */
  terminator: string
  styleId: number
  properties: SinglePropertyModifier[]
  storyKind: StoryKind
}

/** A paragraph whose contents are still to be read. */
export type ParagraphRecord = ParagraphRange & ParagraphFormat

const noProperties: SinglePropertyModifier[] = []

const { paragraph, cellMark, pageBreak } = SpecialCharacters
const possibleEnds = new RegExp(`[${paragraph}${cellMark}${pageBreak}]`, 'g')

const runIndexAt = (runs: CharacterRun[], cp: number) => firstAfter(runs, cp, run => run.cpEnd)

const runAt = <Run extends CharacterRun>(runs: Run[], cp: number): Run | undefined => {
  const run = runs[runIndexAt(runs, cp)]
  return run?.cpStart <= cp ? run : undefined
}

/** The position after the next mark that ends a paragraph. A page break ends one where its formatting ends too. */
const endOfParagraph = (text: string, { cpEnd }: Story, start: number, runs: ParagraphRun[]) => {
  possibleEnds.lastIndex = start
  for (let found = possibleEnds.exec(text); found && found.index < cpEnd; found = possibleEnds.exec(text)) {
    const end = found.index + 1
    const run = found[0] === pageBreak ? runAt(runs, found.index) : undefined
    if (found[0] !== pageBreak || (run?.isEnd && run.cpEnd === end)) return end
  }
  return cpEnd
}

/** The paragraphs of a story. Each looks as the run says that holds its last character. */
export const paragraphRanges = (story: Story, text: string, runs: ParagraphRun[]) => {
  const ranges: ParagraphRange[] = []
  for (let cpStart = story.cpStart; cpStart < story.cpEnd; ) {
    const cpEnd = endOfParagraph(text, story, cpStart, runs)
    const last = text[cpEnd - 1]
    const { styleId = 0, properties = noProperties } = runAt(runs, cpEnd - 1) ?? {}
    const terminator = last === paragraph || last === cellMark ? last : ''
    ranges.push({ cpStart, cpEnd, terminator, styleId, properties, storyKind: story.kind })
    cpStart = cpEnd
  }
  return ranges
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
