import { createHash } from 'node:crypto'
import { beforeEach, expect, test, vi } from 'vitest'
import type { Diagnostic } from '../../codecs/binary/errors'
import { CompoundFile } from '../../codecs/packages/compound-file'
import { compoundFile } from '../../codecs/packages/test-compound-file'
import { atom, container, drawing, presentation, shape, text, textBox, u8, u16, u32, utf16 } from '../test-presentation'
import { DEFAULT_LIMITS, RT } from './constants'
import { decryptPptStreams } from './encryption'
import { parsePpt } from './parser'

/** Whatever was made of the password, to see that nothing of it remains. */
const { secrets, watch } = vi.hoisted(() => {
  const secrets: Uint8Array[] = []
  const watch = (bytes: Uint8Array) => {
    secrets.push(bytes)
    return bytes
  }
  return { secrets, watch }
})

vi.mock('../../codecs/binary/binary', async importOriginal => {
  const binary = await importOriginal<typeof import('../../codecs/binary/binary')>()
  return { ...binary, concatBytes: (...pieces: Uint8Array[]) => watch(binary.concatBytes(...pieces)) }
})

vi.mock('../../codecs/packages/ciphers', async importOriginal => {
  const ciphers = await importOriginal<typeof import('../../codecs/packages/ciphers')>()
  return {
    ...ciphers,
    sha1: (data: Uint8Array) => watch(ciphers.sha1(data)),
    passwordBytes: (password: string) => watch(ciphers.passwordBytes(password)),
    Rc4: class extends ciphers.Rc4 {
      constructor(key: Uint8Array) {
        super(watch(key))
      }
    },
  }
})

beforeEach(() => {
  secrets.length = 0
})

const password = 'Pässwort'
const sessionId = 99
const salt = Uint8Array.from({ length: 16 }, (_, index) => index * 3 + 1)

// The test encrypts with code of its own, so that a fault of the ciphers can't cancel itself out.

const sha1 = (...parts: Uint8Array[]) => {
  const hash = createHash('sha1')
  for (const part of parts) hash.update(part)
  return Uint8Array.from(hash.digest())
}

const rc4 = (key: Uint8Array, data: Uint8Array) => {
  const s = [...Array(256).keys()]
  for (let i = 0, j = 0; i < 256; i++) {
    j = (j + s[i] + key[i % key.length]) % 256
    ;[s[i], s[j]] = [s[j], s[i]]
  }
  let i = 0
  let j = 0
  return data.map(byte => {
    i = (i + 1) % 256
    j = (j + s[i]) % 256
    ;[s[i], s[j]] = [s[j], s[i]]
    return byte ^ s[(s[i] + s[j]) % 256]
  })
}

const crypt = (block: number, data: Uint8Array, keyBits: number) => {
  const digest = sha1(sha1(salt, utf16(password)), u32(block))
  return rc4(
    keyBits === 40 ? u8(...digest.subarray(0, 5), ...Array(11).fill(0)) : digest.subarray(0, keyBits / 8),
    data,
  )
}

interface Protection {
  keyBits?: number
  /** As the file says it; 0 stands for 40. */
  keySize?: number
  flags?: number
  algorithm?: number
  previousEdit?: number
  token?: number
  pictures?: Uint8Array
}

/** The streams of a presentation of one edit, locked with the password. */
const lock = (file: Uint8Array, protection: Protection = {}) => {
  const { keyBits = 128, flags = 12, algorithm = 0x6801, previousEdit = 0, token = 0xf3d1c4df } = protection
  const plain = new CompoundFile(file, DEFAULT_LIMITS)
  const document = Uint8Array.from(plain.getStream('PowerPoint Document')!)
  const view = new DataView(document.buffer)
  const currentUser = Uint8Array.from(plain.getStream('Current User')!)
  const userView = new DataView(currentUser.buffer)
  const edit = userView.getUint32(16, true)
  const directory = view.getUint32(edit + 20, true)
  const entries = document.subarray(directory + 8, directory + 8 + view.getUint32(directory + 4, true))
  const entryView = new DataView(entries.buffer, entries.byteOffset, entries.length)
  for (let at = 0; at < entries.length; at += 8) {
    const offset = entryView.getUint32(at + 4, true)
    const record = document.subarray(offset, offset + 8 + view.getUint32(offset + 4, true))
    record.set(crypt(entryView.getUint32(at, true) % 0x100000, record, keyBits))
  }
  const verifier = u8(...Array(16).keys())
  const verifiers = crypt(0, u8(...verifier, ...sha1(verifier)), keyBits)
  const provider = utf16('Provider\0')
  const session = container(0x2f14, [
    ...[u16(2, 2), u32(flags, 32 + provider.length)],
    ...[u32(flags, 0, algorithm, 0x8004, protection.keySize ?? keyBits, 1, 0, 0), provider],
    ...[u32(16), salt, verifiers.subarray(0, 16), u32(20), verifiers.subarray(16)],
  ])
  const sessionOffset = document.length
  const directoryOffset = sessionOffset + session.length
  const newDirectory = atom(RT.PersistDirectoryAtom, [entries, u32((1 << 20) | sessionId, sessionOffset)])
  const newEdit = atom(RT.UserEditAtom, u32(0, 0x03000000, previousEdit, directoryOffset, 1, 200, 0, sessionId))
  userView.setUint32(16, directoryOffset + newDirectory.length, true)
  userView.setUint32(12, token, true)
  return {
    'PowerPoint Document': u8(...document, ...session, ...newDirectory, ...newEdit),
    'Current User': currentUser,
    ...(protection.pictures && { Pictures: protection.pictures }),
  }
}

const secretFile = presentation({
  slides: [{ children: drawing(shape({ box: [0, 0, 100, 100], children: textBox(text('Secret')) })) }],
})

const open = (streams: Record<string, Uint8Array>, password?: string, limits = DEFAULT_LIMITS) => {
  const diagnostics: Diagnostic[] = []
  const result = decryptPptStreams({ getStream: name => streams[name] }, password, limits, diagnostics)
  return { result, diagnostics }
}

test.each([
  [{}, 128],
  [{ keyBits: 56, token: 0xe391c05f }, 56],
  [{ keyBits: 40, keySize: 0 }, 40],
])('opens a presentation locked with %j', (protection, keyBits) => {
  const { slides, diagnostics } = parsePpt(compoundFile(lock(secretFile, protection)), { password })
  expect(slides[0].shapes[0].text?.sourceText).toBe('Secret')
  expect(diagnostics).toEqual([expect.objectContaining({ code: 'PPT_DECRYPTED', details: { keyBits } })])
})

test('names a missing and a wrong password', () => {
  const file = compoundFile(lock(secretFile))
  const missing = {
    code: 'ENCRYPTED_PPT',
    message: 'This presentation is encrypted; supply its password',
  }
  expect(() => parsePpt(file)).toThrow(expect.objectContaining(missing))
  for (const wrong of ['', 'pässwort']) {
    expect(() => parsePpt(file, { password: wrong })).toThrow(expect.objectContaining({ code: 'PASSWORD_INVALID' }))
  }
  expect(() => parsePpt(file, { password: 'x'.repeat(256) })).toThrow(
    expect.objectContaining({ code: 'PASSWORD_LENGTH' }),
  )
  expect(open(lock(secretFile, { token: 0xe391c05f }), password).result).toBeDefined()
  expect(() => open(lock(secretFile, { token: 0xe391c05f }))).toThrow(expect.objectContaining(missing))
})

test('leaves the streams of the file alone, and says nothing of a presentation that isn’t locked', () => {
  const streams = lock(secretFile)
  const before = u8(...streams['PowerPoint Document'])
  open(streams, password)
  expect(streams['PowerPoint Document']).toEqual(before)
  const plain = new CompoundFile(secretFile, DEFAULT_LIMITS)
  expect(decryptPptStreams(plain, password, DEFAULT_LIMITS, [])).toBeUndefined()
})

test.each([
  ['the right password', password, {}],
  ['a wrong password', 'wrong', {}],
  ['a damaged picture', password, { pictures: u8(1, 2, 3) }],
])('keeps nothing of the password in memory after %s', (_, attempt, protection) => {
  const streams = lock(secretFile, protection)
  try {
    open(streams, attempt)
  } catch {
    // That it fails is not the question here.
  }
  expect(secrets.length).toBeGreaterThan(4)
  expect(secrets.filter(bytes => bytes.some(byte => byte !== 0))).toEqual([])
})

test('decrypts each field of a picture by itself', () => {
  const fields = (type: number, instance: number, sizes: number[], version = 0) => {
    const data = u8(...Array(sizes.reduce((sum, size) => sum + size, 0)).keys())
    return { record: atom(type, data, { instance, version }), sizes: [8, ...sizes] }
  }
  const metafile = fields(0xf01a, 0x3d4, [16, 34, 20])
  new DataView(metafile.record.buffer).setUint32(8 + 16 + 28, 20, true)
  const named = fields(0xf007, 2, [1, 1, 16, 2, 4, 4, 4, 1, 1, 1, 1, 4, 33], 2)
  named.record[8 + 33] = 4
  named.record.set(atom(0xf01e, new Uint8Array(25), { instance: 0x6e0 }), 8 + 36 + 4)
  const unknown = fields(0x1234, 5, [])
  const records = [fields(0xf01d, 0x46b, [16, 16, 1, 30]), fields(0xf01e, 0x6e0, [16, 1, 10]), metafile, named, unknown]
  const plain = u8(...records.flatMap(({ record }) => [...record]))
  let at = 0
  const encrypted = records.flatMap(({ sizes }) =>
    sizes.flatMap(size => [...crypt(0, plain.subarray(at, (at += size)), 128)]),
  )
  const { result, diagnostics } = open(lock(secretFile, { pictures: u8(...encrypted), flags: 4 }), password)
  expect(result?.pictures).toEqual(plain)
  expect(diagnostics.map(({ code }) => code)).toEqual([
    'ENCRYPTED_PICTURE_UNSUPPORTED',
    'ENCRYPTED_METADATA_UNSUPPORTED',
    'PPT_DECRYPTED',
  ])
})

test.each([
  ['ENCRYPTION_UNSUPPORTED', { flags: 12 | 32 }],
  ['ENCRYPTION_UNSUPPORTED', { algorithm: 0x660e }],
  ['ENCRYPTION_HEADER', { keySize: 44 }],
  ['ENCRYPTION_EDIT_CHAIN', { previousEdit: 8 }],
  ['ENCRYPTION_PICTURE', { pictures: u8(1, 2, 3) }],
])('refuses with %s what it can’t open: %j', (code, protection) => {
  expect(() => open(lock(secretFile, protection), password)).toThrow(expect.objectContaining({ code }))
})

test('records that run into each other are refused, not decrypted twice', () => {
  const streams = lock(secretFile)
  const document = streams['PowerPoint Document']
  const edit = new DataView(streams['Current User'].buffer).getUint32(16, true)
  const view = new DataView(document.buffer)
  // The second record of the directory now begins where the first one does.
  const entries = view.getUint32(edit + 20, true) + 8
  const first = view.getUint32(entries + 4, true)
  view.setUint32(entries + 12, first, true)
  expect(() => open(streams, password)).toThrow(expect.objectContaining({ code: 'ENCRYPTION_OVERLAP', offset: first }))
})
