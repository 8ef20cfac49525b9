/*
 * Builds one compound file in memory and holds a strict and a tolerant reader to the same
 * contents. The later tests read damaged copies of it: `changed` overwrites single words at
 * offsets that were looked up in the header and directory of the intact file, so these constants
 * follow wherever the test writer puts its sectors. Strict failures are told apart by their code,
 * tolerant ones by their message.
 */
import { expect, test } from 'vitest'
import type { Diagnostic } from '../binary/errors'
import { CompoundFile } from './compound-file'
import { compoundFile } from './test-compound-file'
import { openWordCompoundFile } from './tolerant-compound-file'

const limits = { maxFileBytes: 2 ** 28, maxStreamBytes: 2 ** 28, maxDepth: 64 }
const filled = (length: number, seed = 1) => Uint8Array.from({ length }, (_, index) => (index * seed) & 255)
/**
 * Document takes 10 sectors of 512 bytes, Small two mini sectors of 64, and Empty has no chain.
 * Contents has exactly 4096 bytes, the first size that lies in ordinary sectors instead of mini
 * ones.
 */
const file = compoundFile({
  Document: filled(5000, 3),
  Small: filled(100, 7),
  Empty: new Uint8Array(),
  'Pool/_1/Contents': filled(4096, 11),
})

test('both readers give every stream of a file, small and large', () => {
  const strict = new CompoundFile(file, limits)
  const tolerant = openWordCompoundFile(file)
  for (const path of ['Document', 'Small', 'Empty', 'Pool/_1/Contents']) {
    expect(strict.getStream(path)).toEqual(tolerant.getStream(`/${path}`))
  }
  expect(strict.getStream('//pool/_1/CONTENTS')).toEqual(filled(4096, 11))
  expect(tolerant.getStream('/pool/_1/CONTENTS')).toEqual(filled(4096, 11))
  const nothing = [strict.getStream('Pool'), strict.getStream(''), tolerant.getStream('/Pool')]
  expect(nothing).toEqual([undefined, undefined, undefined])
  expect(tolerant.listChildren('/Pool/_1').map(({ name }) => name)).toEqual(['Contents'])
  expect(tolerant.findByName('Contents', '/Pool')?.path).toBe('/Pool/_1/Contents')
})

/** The file with some of its 32-bit words changed. Its directory begins at sector `directory`. */
const changed = (words: [offset: number, value: number][]) => {
  // A copy, since all tests share `file`.
  const copy = file.slice()
  const view = new DataView(copy.buffer)
  for (const [offset, value] of words) view.setUint32(offset, value, true)
  return copy
}
const header = new DataView(file.buffer)
/**
 * The header takes the first 512 bytes, so sector 0 begins at 512 and sector 20 at 10752.
 */
const sectorAt = (number: number) => (number + 1) * 512
const directory = sectorAt(header.getUint32(48, true))
const fat = sectorAt(header.getUint32(76, true))
/**
 * Entry 0 is the root. The six after it run on into a second sector, which works because the
 * directory is written in one piece.
 */
const entries = [1, 2, 3, 4, 5, 6].map(index => directory + index * 128)
const documentEntry = entries.find(at => file[at] === 'D'.charCodeAt(0))!
const firstSector = header.getUint32(documentEntry + 116, true)

// The word at 30 holds two shorts: 0x0006000d sets the sector shift to 13 and leaves the mini
// shift at 6. The word at directory + 64 keeps the root's name length of 22 and turns its type
// from 5 into 1.
test.each([
  ['no compound file', changed([[0, 0]]), 'NOT_CFB', 'Not a Compound File Binary document'],
  ['another size of sectors', changed([[30, 0x0006000d]]), 'CFB_HEADER', 'Unsupported sector size'],
  ['a directory outside the file', changed([[48, 9999]]), 'CFB_CHAIN', 'Sector 9999 is out of bounds'],
  ['a list of sectors outside the file', changed([[76, 9999]]), 'CFB_SECTOR', 'Sector 9999 is out of bounds'],
  ['no root', changed([[directory + 64, 0x00010016]]), 'CFB_ROOT', 'CFB root storage not found'],
])('%s is refused by its name', (_what, bytes, code, message) => {
  expect(() => new CompoundFile(bytes, limits)).toThrow(expect.objectContaining({ code }))
  expect(() => openWordCompoundFile(bytes)).toThrow(message)
})

test('a stream in a loop ends, and the others can be read', () => {
  // The first sector of Document now links to itself. Small lies in the mini stream, whose chain
  // is untouched.
  const loop = changed([[fat + firstSector * 4, firstSector]])
  const strict = new CompoundFile(loop, limits)
  expect(() => strict.getStream('Document')).toThrow(expect.objectContaining({ code: 'CFB_CYCLE' }))
  expect(() => openWordCompoundFile(loop).getStream('/Document')).toThrow('Detected sector loop')
  expect(strict.getStream('Small')).toEqual(filled(100, 7))
})

test('entries that name each other are refused strictly, and met once tolerantly', () => {
  // Document becomes its own left sibling.
  const cyclic = changed([[documentEntry + 68, (documentEntry - directory) / 128]])
  expect(() => new CompoundFile(cyclic, limits)).toThrow(expect.objectContaining({ code: 'CFB_DIRECTORY_CYCLE' }))
  expect(openWordCompoundFile(cyclic).getStream('/Document')).toEqual(filled(5000, 3))
})

test('what a file claims is compared with the limits first', () => {
  const huge = changed([[documentEntry + 120, 2 ** 31]])
  expect(() => new CompoundFile(huge, limits)).toThrow(expect.objectContaining({ code: 'LIMIT_STREAM' }))
  expect(() => new CompoundFile(file, { ...limits, maxFileBytes: file.length - 1 })).toThrow(
    expect.objectContaining({ code: 'LIMIT_FILE' }),
  )
})

test('a file cut within its last sector is told, and gives what it has', () => {
  const diagnostics: Diagnostic[] = []
  // Three bytes more make a 24th sector that no chain uses, so a warning is enough.
  new CompoundFile(Uint8Array.from([...file, 1, 2, 3]), limits, diagnostics)
  expect(diagnostics.map(({ code }) => code)).toEqual(['CFB_PARTIAL_TAIL'])
})
