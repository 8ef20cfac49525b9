// Reads Word 97–2003 documents (MS-DOC) into plain records.

import type { BinaryInput } from '../../codecs/binary/binary'
import type { Block, ParagraphBlock, ReaderWarning, WordBinaryDocument } from './document'
import { addsSpacing, type FileInformationBlock, readStructure } from './file-information'
import { type FontEntry, readFontTable } from './font-table'
import { createFormats } from './formats'
import { readCharacterRuns, readParagraphRuns } from './formatting-pages'
import { recoverHtmlWordDocument } from './html-recovery'
import { nextId } from './identifiers'
import { createAssets } from './objects'
import { createParagraphReader, mostParagraphs, readParagraphs } from './paragraph'
import type { WordBinaryParseOptions } from './pictures'
import { readDocumentText } from './piece-table'
import { joinSections } from './sections'
import { shownStories } from './stories'
import { openMainStream, openStreams } from './streams'
import { readStyleSheet, type StyleDefinition } from './style-sheet'
import { assembleBlocks, repairTableRows } from './tables'

/** A document whose blocks are read one by one, as they are asked for. */
interface OpenWordDocument {
  warnings: ReaderWarning[]
  fib: WordBinaryDocument['meta']['fib']
  fonts: FontEntry[]
  styles: StyleDefinition[]
  /** Grows with the blocks. */
  assets: WordBinaryDocument['assets']
  /**
   * Known before a block is read, because it counts paragraph records and not blocks.
   */
  paragraphCount: number
  /** Whether the text goes on where the blocks end. */
  isCut: boolean
  /**
   * Paragraphs become blocks only while the result is iterated, so `assets` is complete only after
   * the last block.
   */
  readBlocks(): Iterable<Block>
}

const linearizedWarning = (storyCount: number): ReaderWarning => ({
  message:
    'Recovered text from a legacy Word text-box story; text-box positioning is unavailable, so the content was linearized after the main story.',
  code: 'ZELVO_TEXTBOX_STORY_LINEARIZED',
  storyCount,
})

/**
 * One object serves every recovered document, so whoever receives it must not change it.
 */
const recoveredWarning: ReaderWarning = {
  message: 'Recovered an HTML document stored inside the legacy WordDocument stream.',
  code: 'ZELVO_HTML_WORDDOCUMENT_RECOVERED',
}

const openRecovered = (paragraphs: ParagraphBlock[], warnings: ReaderWarning[]): OpenWordDocument => {
  // No header gives a length here, so it is the sum of the paragraphs' texts: 5 and 7 characters
  // make 12.
  const ccpText = paragraphs.reduce((length, { text }) => length + text.length, 0)
  return {
    warnings: [...warnings, recoveredWarning],
    fib: { wIdent: 0, nFib: 0, fWhichTblStm: 0, fComplex: false, fEncrypted: false, ccpText },
    fonts: [],
    styles: [],
    assets: [],
    paragraphCount: paragraphs.length,
    isCut: false,
    // The paragraphs are complete already, so each call hands out the same array instead of a new
    // generator.
    readBlocks: () => paragraphs,
  }
}

/** Throws when the document is damaged, or an `UnreadableDocumentError`. */
export const openWordDocument = (input: BinaryInput, options: WordBinaryParseOptions = {}): OpenWordDocument => {
  const main = openMainStream(input)
  const { file, warnings, stream } = main
  // Comes before `openStreams`, because a recovered document is built from these paragraphs alone
  // and needs neither header nor table.
  const recovered = recoverHtmlWordDocument(stream)
  if (recovered) return openRecovered(recovered, warnings)
  const { fib, table, data } = openStreams(main)
  const structure = (name: keyof FileInformationBlock['places']) => readStructure(table, fib, name)

  // The pieces are kept beside the text because both readers of runs below need them too. An empty
  // or damaged CLX throws here, so no document opens without text.
  const { text: stored, pieces } = readDocumentText(stream, structure('Clx'))
  const text = joinSections(stored, stream, structure('PlcfSed'))
  const styleSheet = readStyleSheet(structure('Stshf'))
  const fonts = readFontTable(structure('SttbfFfn'))
  const formats = createFormats(styleSheet, fonts, addsSpacing(structure('Dop')))
  const characterRuns = readCharacterRuns(stream, structure('PlcfBteChpx'), pieces)
  const paragraphRuns = readParagraphRuns(stream, structure('PlcfBtePapx'), pieces, data)

  const { main: mainStory, boxes } = shownStories(fib, text)
  // One warning stands for all boxes and carries their number. It joins the array that came from
  // `openMainStream`, after what is there already.
  if (boxes.length) warnings.push(linearizedWarning(boxes.length))
  // The main story goes first and the boxes follow in the same list, which is the order that the
  // warning describes.
  const records = [mainStory, ...boxes].flatMap(story => readParagraphs(story, text, paragraphRuns, formats))
  // Works on the records in place, so it has to run before they are counted and before
  // `assembleBlocks` walks them.
  repairTableRows(records)

  const { assets, resolvePicture, takeOthers } = createAssets(file, data, options)
  // The places and the list of story lengths stay out of the result; only the first length, that
  // of the main story, lives on as `ccpText`.
  const { storyLengths, places: _, ...base } = fib
  // The text counts as cut when the records reach their limit, or when less text was read than the
  // header states for the main story: 900 characters where it states 1000.
  return {
    warnings,
    fib: { ...base, ccpText: storyLengths[0] },
    fonts,
    styles: styleSheet.styles,
    assets,
    paragraphCount: records.length,
    isCut: records.length >= mostParagraphs || text.length < fib.storyLengths[0],
    *readBlocks(): Generator<Block> {
      yield* assembleBlocks(records, createParagraphReader(text, characterRuns, formats, resolvePicture))
      // Asked for only after the last paragraph, when the pictures in the text have been resolved.
      // A caller that stops iterating early never gets this block.
      const items = takeOthers()
      if (items.length) yield { type: 'attachments', id: nextId('attachments'), items }
    },
  }
}

/** Reads a whole document. Throws as `openWordDocument` does. */
export const parseWordBinaryDocument = (input: BinaryInput, options?: WordBinaryParseOptions): WordBinaryDocument => {
  const { warnings, fib, fonts, styles, assets, paragraphCount, readBlocks } = openWordDocument(input, options)
  // Has to run before the counts below are taken, since `assets` fills up while the blocks are
  // read.
  const blocks = [...readBlocks()]
  return {
    kind: 'zelvo',
    version: 1,
    warnings,
    meta: {
      fib,
      counts: {
        paragraphs: paragraphCount,
        blocks: blocks.length,
        assets: assets.length,
        styles: styles.length,
        fonts: fonts.length,
      },
    },
    fonts,
    styles: styles.map(({ name, stk, istdBase, istdNext }, istd) => ({
      istd,
      name,
      type: stk,
      basedOn: istdBase,
      next: istdNext,
    })),
    blocks,
    assets,
  }
}
