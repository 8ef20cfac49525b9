// The streams of a compound file that make a Word 97–2003 document.

import type { BinaryInput } from '../../codecs/binary/binary'
import { openWordCompoundFile, type WordCompoundFile } from '../../codecs/packages/tolerant-compound-file'
import type { ReaderWarning } from './document'
import { UnreadableDocumentError } from './errors'
import { readFileInformationBlock } from './file-information'

const WORD_97 = 0xa5ec

/** Opens a file as far as its main stream. Throws when there is none, or a password protects it. */
export const openMainStream = (input: BinaryInput) => {
  const file = openWordCompoundFile(input)
  const warnings: ReaderWarning[] = [...file.warnings]
  const stream = file.getStream('/WordDocument')
  // A password turns newer documents into such a file. Some hold a main stream too, which only says so to old programs.
  const isLocked = file.getEntry('/EncryptedPackage') !== undefined
  if (stream && !isLocked) return { file, warnings, stream }
  const message = 'Missing WordDocument stream'
  throw isLocked ? new UnreadableDocumentError('encrypted', message) : new Error(message)
}

/** The stream of pictures. A document without it, or with a damaged one, still has its text. */
const readPictures = (file: WordCompoundFile) => {
  try {
    return file.getStream('/Data') ?? new Uint8Array()
  } catch {
    return new Uint8Array()
  }
}

/** The other streams of a document. Throws when one is missing, or we can't read such documents. */
export const openStreams = ({ file, warnings, stream }: ReturnType<typeof openMainStream>) => {
  const fib = readFileInformationBlock(stream)
  const isKnown = fib.wIdent === WORD_97
  if (!isKnown) warnings.push({ message: `Unexpected FIB identifier: 0x${fib.wIdent.toString(16)}` })
  if (fib.fEncrypted) {
    throw new UnreadableDocumentError('encrypted', 'Encrypted .doc files are not supported yet')
  }
  const table = file.getStream(`/${fib.fWhichTblStm}Table`)
  if (table) return { fib, table, data: readPictures(file) }
  const message = 'Missing table stream'
  // Documents of Word 95 and older have none.
  throw isKnown ? new Error(message) : new UnreadableDocumentError('tooOld', message)
}
