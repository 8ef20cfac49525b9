// Presentations with a password (MS-PPT 2.3.7): every record that the persist directory lists is encrypted by itself.
// What comes out reads as if it had never been encrypted.

import { viewOf } from '../../codecs/binary/binary'
import { type Diagnostic, PptError } from '../../codecs/binary/errors'
import type { PptRecord } from '../../codecs/office-art/records'
import type { CompoundFile } from '../../codecs/packages/compound-file'
import { RT } from './constants'
import { decryptPictures } from './encrypted-pictures'
import { cipher, encryptedHeader, openSession, type Session } from './encryption-key'
import type { PptLimits } from './types'

interface DecryptedStreams {
  document: Uint8Array
  currentUser: Uint8Array
  pictures: Uint8Array
}

const plainToken = 0xe391c05f
const encryptedToken = 0xf3d1c4df

/** Offsets in the "Current User" stream. */
const tokenOffset = 12
const currentEditOffset = 16
const currentUserSize = 20

/** Offsets from the start of the record of the latest edit. */
const previousEditOffset = 16
const directoryOffset = 20
const sessionIdOffset = 36
const editSize = 32

const idLimit = 0x100000

interface Span {
  label: string
  start: number
  end: number
}

const spanOf = (label: string, { offset, end }: PptRecord): Span => ({ label, start: offset, end })

const forbidOverlaps = (spans: readonly Span[]) => {
  const sorted = [...spans].sort((a, b) => a.start - b.start || a.end - b.end)
  for (let index = 1; index < sorted.length; index++) {
    const [previous, { label, start }] = [sorted[index - 1], sorted[index]]
    if (start < previous.end) throw new PptError('ENCRYPTION_OVERLAP', `${label} overlaps ${previous.label}`, start)
  }
}

/** The offset of the edit that names the encryption; undefined when nothing is encrypted. */
const findEncryptedEdit = (document: Uint8Array, currentUser: Uint8Array, hasPassword: boolean) => {
  const userView = viewOf(currentUser)
  if (currentUser.length < currentUserSize || userView.getUint16(2, true) !== RT.CurrentUserAtom) return undefined
  const isMarked = userView.getUint32(tokenOffset, true) === encryptedToken
  const requirePassword = () => {
    if (hasPassword) return
    throw new PptError('ENCRYPTED_PPT', 'This presentation is encrypted; supply its password')
  }
  if (isMarked) requirePassword()
  const offset = userView.getUint32(currentEditOffset, true)
  const unencrypted = (code: string, message: string) => {
    if (isMarked) throw new PptError(code, message, offset)
    return undefined
  }
  if (offset + sessionIdOffset + 4 > document.length) {
    return unencrypted('ENCRYPTION_RECORD', 'Encrypted UserEditAtom is truncated')
  }
  const view = viewOf(document)
  if (view.getUint16(offset + 2, true) !== RT.UserEditAtom || view.getUint32(offset + 4, true) < editSize) {
    const message = 'Encrypted presentation has no encryption-session persist reference'
    return unencrypted('ENCRYPTION_HEADER', message)
  }
  if (!view.getUint32(offset + sessionIdOffset, true)) {
    const message = 'Encrypted presentation has a zero encryption-session persist reference'
    return unencrypted('ENCRYPTION_HEADER', message)
  }
  requirePassword()
  return offset
}

const checkCurrentUser = (currentUser: Uint8Array) => {
  const { type, length } = encryptedHeader(currentUser, 0)
  const token = viewOf(currentUser).getUint32(tokenOffset, true)
  if (type !== RT.CurrentUserAtom || length < currentUserSize || ![plainToken, encryptedToken].includes(token)) {
    throw new PptError('ENCRYPTION_HEADER', 'Invalid encrypted CurrentUserAtom')
  }
}

const readEdit = (document: Uint8Array, offset: number) => {
  const edit = encryptedHeader(document, offset)
  if (edit.version || edit.instance || edit.length !== editSize) {
    throw new PptError('ENCRYPTION_HEADER', 'Invalid encrypted UserEditAtom', offset)
  }
  if (viewOf(document).getUint32(offset + previousEditOffset, true)) {
    throw new PptError('ENCRYPTION_EDIT_CHAIN', 'An encrypted PPT must have exactly one UserEditAtom', offset)
  }
  return edit
}

const readDirectory = (document: Uint8Array, offset: number) => {
  const directory = encryptedHeader(document, offset)
  const isDirectory = directory.type === RT.PersistDirectoryAtom || directory.type === RT.PersistDirectoryFullBlock
  if (!isDirectory || directory.version) {
    throw new PptError('ENCRYPTION_DIRECTORY', 'Invalid unencrypted persist directory', offset)
  }
  return directory
}

/** Offsets of records by their numbers. */
const readObjects = (document: Uint8Array, { dataOffset, end }: PptRecord, maxRecords: number) => {
  const view = viewOf(document)
  const objects = new Map<number, number>()
  for (let at = dataOffset; at < end; ) {
    const fail = (message: string) => {
      throw new PptError('ENCRYPTION_DIRECTORY', message, at)
    }
    if (at + 4 > end) fail('Truncated encrypted-document persist entry')
    const word = view.getUint32(at, true)
    const firstId = word % idLimit
    const count = word >>> 20
    if (!firstId || !count || firstId + count > idLimit || at + 4 + count * 4 > end) {
      fail('Invalid encrypted-document persist range')
    }
    if (objects.size + count > maxRecords) {
      throw new PptError('LIMIT_RECORDS', 'Encrypted persist directory exceeds the record budget')
    }
    at += 4
    for (let id = firstId; id < firstId + count; id++, at += 4) {
      const offset = view.getUint32(at, true)
      if (objects.has(id) || offset + 8 > document.length) {
        fail('Duplicate persist ID or invalid encrypted-object offset')
      }
      objects.set(id, offset)
    }
  }
  return objects
}

interface Layout {
  editOffset: number
  sessionRecord: PptRecord
  /** The records that stay as they are. */
  plainSpans: readonly Span[]
  /** All others, by their offsets. */
  encrypted: readonly (readonly [id: number, offset: number])[]
}

const readLayout = (document: Uint8Array, editOffset: number, maxRecords: number): Layout => {
  const edit = readEdit(document, editOffset)
  const view = viewOf(document)
  const directory = readDirectory(document, view.getUint32(editOffset + directoryOffset, true))
  const objects = readObjects(document, directory, maxRecords)
  const sessionId = view.getUint32(editOffset + sessionIdOffset, true)
  const sessionOffset = objects.get(sessionId)
  if (sessionOffset === undefined) {
    throw new PptError('ENCRYPTION_HEADER', 'Encryption-session persist object is missing')
  }
  const sessionRecord = encryptedHeader(document, sessionOffset)
  const plainSpans = [
    spanOf('UserEditAtom', edit),
    spanOf('PersistDirectoryAtom', directory),
    spanOf('CryptSession10Container', sessionRecord),
  ]
  forbidOverlaps(plainSpans)
  const sorted = [...objects].sort(([, a], [, b]) => a - b)
  for (let index = 1; index < sorted.length; index++) {
    const [, offset] = sorted[index]
    if (offset === sorted[index - 1][1]) {
      throw new PptError('ENCRYPTION_OVERLAP', 'Different persist IDs alias the same encrypted bytes', offset)
    }
  }
  return { editOffset, sessionRecord, plainSpans, encrypted: sorted.filter(([id]) => id !== sessionId) }
}

const decryptDocument = (
  document: Uint8Array,
  { editOffset, plainSpans, encrypted }: Layout,
  { passwordHash, keyBits }: Session,
) => {
  const spans = encrypted.map(([id, start]) => {
    // Only a record's own header tells where it ends.
    const header = cipher(passwordHash, id, keyBits).crypt(document.subarray(start, start + 8))
    const end = start + 8 + viewOf(header).getUint32(4, true)
    if (end > document.length) {
      throw new PptError('ENCRYPTION_RECORD', 'Decrypted persist length exceeds its stream', start)
    }
    return { id, label: `Persist object ${id}`, start, end }
  })
  forbidOverlaps([...plainSpans, ...spans])
  const plain = new Uint8Array(document)
  for (const { id, start, end } of spans) {
    plain.set(cipher(passwordHash, id, keyBits).crypt(document.subarray(start, end)), start)
  }
  viewOf(plain).setUint32(editOffset + sessionIdOffset, 0, true)
  return plain
}

/**
 * Decrypted copies of a presentation's streams; undefined when it isn't encrypted. Throws ENCRYPTED_PPT without a
 * password and PASSWORD_INVALID with a wrong one.
 */
export const decryptPptStreams = (
  file: Pick<CompoundFile, 'getStream'>,
  password: string | undefined,
  limits: Pick<PptLimits, 'maxStreamBytes' | 'maxRecords'>,
  diagnostics: Diagnostic[],
): DecryptedStreams | undefined => {
  const document = file.getStream('PowerPoint Document')
  const currentUser = file.getStream('Current User')
  if (!document || !currentUser) return undefined
  const editOffset = findEncryptedEdit(document, currentUser, password !== undefined)
  if (editOffset === undefined || password === undefined) return undefined
  if (Math.max(document.length, currentUser.length) > limits.maxStreamBytes) {
    throw new PptError('LIMIT_STREAM', 'Encrypted PPT stream exceeds the configured limit')
  }
  checkCurrentUser(currentUser)
  const layout = readLayout(document, editOffset, limits.maxRecords)
  const session = openSession(document, layout.sessionRecord, password)
  const { passwordHash, keyBits, hasPlainProperties } = session
  try {
    const plainDocument = decryptDocument(document, layout, session)
    const plainUser = new Uint8Array(currentUser)
    viewOf(plainUser).setUint32(tokenOffset, plainToken, true)
    const pictures = decryptPictures(file.getStream('Pictures') ?? new Uint8Array(), session, limits, diagnostics)
    if (!hasPlainProperties) {
      diagnostics.push({
        code: 'ENCRYPTED_METADATA_UNSUPPORTED',
        severity: 'info',
        message: 'Encrypted summary properties are retained in the input file and are not exposed as document metadata',
      })
    }
    diagnostics.push({
      code: 'PPT_DECRYPTED',
      severity: 'info',
      message: 'The presentation was decrypted with the supplied password using RC4 CryptoAPI',
      details: { keyBits },
    })
    return { document: plainDocument, currentUser: plainUser, pictures }
  } finally {
    passwordHash.fill(0)
  }
}
