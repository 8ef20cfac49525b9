// Reads Word 97–2003 documents (MS-DOC) into plain records.

import type { BinaryInput } from '../../codecs/binary/binary'
import { openWordCompoundFile } from '../../codecs/packages/tolerant-compound-file'
import type { Block, ParagraphBlock, ReaderWarning, WordBinaryDocument } from './document'
import { UnreadableDocumentError } from './errors'
import { type FileInformationBlock, readFileInformationBlock, readStructure, storyKinds } from './file-information'
import { readFontTable } from './font-table'
import { createFormats } from './formats'
import { readCharacterRuns, readParagraphRuns } from './formatting-pages'
import { nextId } from './identifiers'
import { buildInlines } from './inlines'
import { createAssets } from './objects'
import { formattedText, type ParagraphRecord, readParagraphs, type Story } from './paragraph'
import type { WordBinaryParseOptions } from './pictures'
import { readDocumentText, SpecialCharacters } from './piece-table'
import { readStyleSheet } from './style-sheet'
import { assembleBlocks, repairTableRows } from './tables'

const WORD_97 = 0xa5ec

/** The streams of a document, once it is clear that we can read them. */
const openStreams = (input: BinaryInput) => {
  const file = openWordCompoundFile(input)
  const warnings: ReaderWarning[] = [...file.warnings]
  const stream = file.getStream('/WordDocument')
  if (!stream) {
    const message = 'Missing WordDocument stream'
    // A password turns newer documents into such a file.
    throw file.getEntry('/EncryptedPackage') ? new UnreadableDocumentError('encrypted', message) : new Error(message)
  }
  const fib = readFileInformationBlock(stream)
  const isKnown = fib.wIdent === WORD_97
  if (!isKnown) warnings.push({ message: `Unexpected FIB identifier: 0x${fib.wIdent.toString(16)}` })
  if (fib.fEncrypted) {
    throw new UnreadableDocumentError('encrypted', 'Encrypted .doc files are not supported yet')
  }
  const table = file.getStream(`/${fib.fWhichTblStm}Table`)
  if (!table) {
    const message = 'Missing table stream'
    // Documents of Word 95 and older have none.
    throw isKnown ? new Error(message) : new UnreadableDocumentError('tooOld', message)
  }
  return { file, warnings, fib, stream, table, data: file.getStream('/Data') ?? new Uint8Array() }
}

/** The stories of a text, one after the other. Without any lengths all of it is the main one. */
export const splitStories = ({ storyLengths }: FileInformationBlock, textLength: number): Story[] => {
  if (!storyLengths.some(Boolean)) return [{ kind: 'main', cpStart: 0, cpEnd: textLength }]
  let end = 0
  return storyKinds.map((kind, index) => {
    const cpStart = end
    end = Math.min(textLength, cpStart + storyLengths[index])
    return { kind, cpStart, cpEnd: end }
  })
}

const isTextBox = ({ kind }: Story) => kind === 'textbox' || kind === 'header-textbox'

const { textBoxPlaceholder } = SpecialCharacters

const isBlank = (text: string) => !/[^\s\x07\x08]/.test(text)

const linearizedWarning = (storyCount: number): ReaderWarning => ({
  message:
    'Recovered text from a legacy Word text-box story; text-box positioning is unavailable, so the content was linearized after the main story.',
  code: 'ZELVO_TEXTBOX_STORY_LINEARIZED',
  storyCount,
})

/**
 * Opens a document whose blocks are read one by one, as they are asked for. Throws when it is damaged, or an
 * `UnreadableDocumentError`.
 */
export const openWordDocument = (input: BinaryInput, options: WordBinaryParseOptions = {}) => {
  const { file, warnings, fib, stream, table, data } = openStreams(input)
  const structure = (name: keyof FileInformationBlock['places']) => readStructure(table, fib, name)
  const { text, pieces } = readDocumentText(stream, structure('Clx'))
  const styleSheet = readStyleSheet(structure('Stshf'))
  const fonts = readFontTable(structure('SttbfFfn'))
  const formats = createFormats(styleSheet, fonts)
  const characterRuns = readCharacterRuns(stream, structure('PlcfBteChpx'), pieces)
  const paragraphRuns = readParagraphRuns(stream, structure('PlcfBtePapx'), pieces, data)

  const { assets, resolvePicture, takeOthers } = createAssets(file, data, options)

  const stories = splitStories(fib, text.length)
  const boxes = stories.filter(story => isTextBox(story) && !isBlank(text.slice(story.cpStart, story.cpEnd)))
  if (boxes.length) warnings.push(linearizedWarning(boxes.length))

  const isShown = ({ cpStart, cpEnd, storyKind }: ParagraphRecord) => {
    const content = text.slice(cpStart, cpEnd)
    return !isBlank(content) || (storyKind === 'main' && !content.includes(textBoxPlaceholder))
  }
  const records = [stories[0], ...boxes]
    .flatMap(story => readParagraphs(story, text, paragraphRuns, formats))
    .filter(isShown)
  repairTableRows(records)

  const readParagraph = (record: ParagraphRecord): ParagraphBlock => {
    const { cpStart, terminator, storyKind, paraState } = record
    const { styleId, styleName } = record.format
    const stateOf = storyKind === 'main' ? formats.charactersOf : formats.boxedCharactersOf
    const read = function* (from: number, to: number) {
      for (const run of formattedText(text, from, to, characterRuns)) {
        yield { text: run.text, state: stateOf(styleId, run.properties) }
      }
    }
    const cpEnd = record.cpEnd - terminator.length
    const [mark] = read(cpEnd, record.cpEnd)
    return {
      type: 'paragraph',
      id: nextId('para'),
      styleId,
      styleName,
      paraState,
      inlines: buildInlines(read(cpStart, cpEnd), resolvePicture),
      text: text.slice(cpStart, cpEnd).split(textBoxPlaceholder).join(''),
      ...(mark && { paragraphMark: mark.state }),
      storyKind,
    }
  }

  return {
    warnings,
    fib,
    fonts,
    styles: styleSheet.styles,
    assets,
    paragraphCount: records.length,
    *readBlocks(): Generator<Block> {
      yield* assembleBlocks(records, readParagraph)
      const items = takeOthers()
      if (items.length) yield { type: 'attachments', id: nextId('attachments'), items }
    },
  }
}

/** Reads a whole document. Throws as `openWordDocument` does. */
export const parseWordBinaryDocument = (input: BinaryInput, options?: WordBinaryParseOptions): WordBinaryDocument => {
  const { warnings, fib, fonts, styles, assets, paragraphCount, readBlocks } = openWordDocument(input, options)
  const blocks = [...readBlocks()]
  const { wIdent, nFib, fWhichTblStm, fComplex, fEncrypted, storyLengths } = fib
  return {
    kind: 'zelvo',
    version: 1,
    warnings,
    meta: {
      fib: { wIdent, nFib, fWhichTblStm, fComplex, fEncrypted, ccpText: storyLengths[0] },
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
