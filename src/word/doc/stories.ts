// The parts of a Word 97–2003 document's text: what stands on the pages, notes, headers, comments and text boxes.

import { type FileInformationBlock, type StoryKind, storyKinds } from './file-information'

export interface Story {
  kind: StoryKind
  cpStart: number
  cpEnd: number
}

/** All stories, one after the other. */
const splitStories = ({ storyLengths }: FileInformationBlock, textLength: number): Story[] => {
  let end = 0
  return storyKinds.map((kind, index) => {
    const cpStart = end
    end = Math.min(textLength, cpStart + storyLengths[index])
    return { kind, cpStart, cpEnd: end }
  })
}

export const isTextBox = (kind: StoryKind) => kind === 'textbox' || kind === 'header-textbox'

/** Whether a text holds nothing but spaces, ends of paragraphs and cells, and places where drawings hang. */
export const isBlank = (text: string) => !/[^\s\x07\x08]|\f/.test(text)

/** The main story, and those text boxes that hold text. Where the lengths leave nothing, the whole text is the main one. */
export const shownStories = (fib: FileInformationBlock, text: string) => {
  const [main, ...others] = splitStories(fib, text.length)
  const boxes = others.filter(({ kind, cpStart, cpEnd }) => isTextBox(kind) && !isBlank(text.slice(cpStart, cpEnd)))
  return { main: main.cpEnd || boxes.length ? main : { ...main, cpEnd: text.length }, boxes }
}
