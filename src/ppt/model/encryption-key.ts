// The key of a presentation with a password (RC4 CryptoAPI; MS-OFFCRYPTO 2.3.5). Whatever could give the password away is
// overwritten as soon as it has served.

import { concatBytes } from '../../codecs/binary/binary'
import { PptError } from '../../codecs/binary/errors'
import { type PptRecord, readRecordHeader } from '../../codecs/office-art/records'
import { equalBytes, little32, passwordBytes, Rc4, sha1 } from '../../codecs/packages/ciphers'

/** What unlocks a presentation. Its owner overwrites the hash when it is done. */
export interface Session {
  passwordHash: Uint8Array
  keyBits: number
  /** The document's properties are not encrypted. */
  hasPlainProperties: boolean
}

const CryptSession10Container = 0x2f14

const verifierSize = 60
const shortKeyBits = 40

const cryptoApi = 4
const plainProperties = 8
const externalOrAes = 16 | 32
const rc4Algorithms = [0, 0x6801]
const sha1Algorithms = [0, 0x8004]

/** A record's header, which lies before `limit` with all of its record. */
export const encryptedHeader = (bytes: Uint8Array, offset: number, limit = bytes.length) => {
  if (offset < 0 || offset + 8 > limit) {
    throw new PptError('ENCRYPTION_RECORD', 'Encrypted PPT record header is outside its stream', offset)
  }
  const record = readRecordHeader(bytes, offset)
  if (record.end > limit) {
    throw new PptError('ENCRYPTION_RECORD', 'Encrypted PPT record length exceeds its available range', offset)
  }
  return record
}

/** A new keystream for one block, which is a record's number, or 0. */
export const cipher = (passwordHash: Uint8Array, block: number, keyBits: number) => {
  const seed = concatBytes(passwordHash, little32(block))
  const digest = sha1(seed)
  seed.fill(0)
  // Short keys are filled up with zeros.
  const key = new Uint8Array(keyBits === shortKeyBits ? 16 : keyBits / 8)
  key.set(digest.subarray(0, keyBits / 8))
  digest.fill(0)
  const rc4 = new Rc4(key)
  key.fill(0)
  return rc4
}

/** Throws unless the record describes a protection of this kind. Gives the parts that a password is checked with. */
const readDescription = (bytes: Uint8Array, { type, version, instance, offset, dataOffset, length }: PptRecord) => {
  const fail = (code: string, message: string) => {
    throw new PptError(code, message, offset)
  }
  if (type !== CryptSession10Container || version !== 15 || instance || length < 12) {
    fail('ENCRYPTION_HEADER', 'Invalid CryptSession10Container')
  }
  const view = new DataView(bytes.buffer, bytes.byteOffset + dataOffset, length)
  const u32 = (at: number) => view.getUint32(at, true)
  const major = view.getUint16(0, true)
  if (major < 2 || major > 4 || view.getUint16(2, true) !== 2) {
    fail('ENCRYPTION_UNSUPPORTED', 'Only Office Binary RC4 CryptoAPI encryption is supported')
  }
  const headerSize = u32(8)
  const verifier = 12 + headerSize
  if (headerSize < 32 || headerSize % 2 || verifier + verifierSize > length) {
    fail('ENCRYPTION_HEADER', 'Truncated or invalid CryptoAPI header/verifier')
  }
  const [flags, extraSize, algorithm, hashAlgorithm, keySize, provider] = [12, 16, 20, 24, 28, 32].map(u32)
  if (flags !== u32(4)) fail('ENCRYPTION_HEADER', 'The two CryptoAPI flag fields disagree')
  if (
    !(flags & cryptoApi) ||
    flags & externalOrAes ||
    !rc4Algorithms.includes(algorithm) ||
    !sha1Algorithms.includes(hashAlgorithm) ||
    provider !== 1
  ) {
    fail('ENCRYPTION_UNSUPPORTED', 'The PPT cryptographic header does not specify supported RC4/SHA-1 parameters')
  }
  const keyBits = keySize || shortKeyBits
  if (extraSize || keyBits < shortKeyBits || keyBits > 128 || keyBits % 8) {
    fail('ENCRYPTION_HEADER', 'Invalid CryptoAPI key size or reserved length')
  }
  let nameEnd = 44
  while (nameEnd < verifier && view.getUint16(nameEnd, true)) nameEnd += 2
  if (headerSize > 32 && nameEnd === verifier) {
    fail('ENCRYPTION_HEADER', 'CryptoAPI provider name is not null terminated')
  }
  if (u32(verifier) !== 16 || u32(verifier + 36) !== 20) {
    fail('ENCRYPTION_VERIFIER', 'RC4 CryptoAPI requires a 16-byte salt and 20-byte SHA-1 verifier hash')
  }
  const slice = (at: number, size: number) => bytes.subarray(dataOffset + at, dataOffset + at + size)
  return {
    keyBits,
    hasPlainProperties: (flags & plainProperties) > 0,
    salt: slice(verifier + 4, 16),
    verifier: slice(verifier + 20, 16),
    verifierHash: slice(verifier + 40, 20),
  }
}

const hashPassword = (salt: Uint8Array, password: string) => {
  const secret = passwordBytes(password)
  const salted = concatBytes(salt, secret)
  secret.fill(0)
  const hash = sha1(salted)
  salted.fill(0)
  return hash
}

/** Throws PASSWORD_INVALID unless the password is that of the presentation. */
export const openSession = (bytes: Uint8Array, record: PptRecord, password: string): Session => {
  const { salt, verifier, verifierHash, keyBits, hasPlainProperties } = readDescription(bytes, record)
  const passwordHash = hashPassword(salt, password)
  const rc4 = cipher(passwordHash, 0, keyBits)
  const plainVerifier = rc4.crypt(verifier)
  const expected = rc4.crypt(verifierHash)
  const actual = sha1(plainVerifier)
  const isRight = equalBytes(actual, expected)
  for (const secret of [plainVerifier, expected, actual]) secret.fill(0)
  if (isRight) return { passwordHash, keyBits, hasPlainProperties }
  passwordHash.fill(0)
  throw new PptError('PASSWORD_INVALID', 'The supplied password does not match this presentation')
}
