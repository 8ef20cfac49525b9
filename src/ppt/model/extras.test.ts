import { expect, test } from 'vitest'
import type { Diagnostic } from '../../codecs/binary/errors'
import { atom, container, u8, u16, u32, utf16 } from '../test-presentation'
import { DEFAULT_LIMITS } from './constants'
import { parseSlideExtras } from './extras'
import { safeHyperlinkTarget } from './hyperlinks'
import { recordsOf } from './test-text'

const string = (instance: number, text: string) => atom(0x0fba, utf16(text), { instance })

const extrasOf = (children: Uint8Array[], limits = {}) => {
  const bytes = Uint8Array.from(children.flatMap(child => [...child]))
  const diagnostics: Diagnostic[] = []
  const extras = parseSlideExtras(recordsOf(bytes), bytes, { ...DEFAULT_LIMITS, ...limits }, diagnostics, 256)
  return { ...extras, codes: diagnostics.map(({ code }) => code), diagnostics }
}

test.each([
  ['  HTTPS://Example.ORG/a b ', '', 'https://example.org/a%20b'],
  ['http://example.org/', 'part', 'http://example.org/#part'],
  ['mailto:a@example.org', '', 'mailto:a@example.org'],
  ['tel:+49', '', 'tel:+49'],
  ['#here', '', '#here'],
  ['mailto: a@example.org', '', undefined],
  ['https://', '', undefined],
  ['java\tscript:alert(1)', '', undefined],
  ['javascript:alert(1)//http://', '', undefined],
  ['data:text/html,x', '', undefined],
  ['C:\\talks\\next.ppt', '', undefined],
  ['\\\\server\\share', '', undefined],
  ['http://example.org/\x7f', '', undefined],
  ['next.ppt', '', undefined],
])('links %j with %j to %j', (target, location, href) => {
  expect(safeHyperlinkTarget(target, location)).toBe(href)
})

test('keeps every link, and says of those without effect why', () => {
  const link = (id: number, target: string, location = '') =>
    container(0x0fd7, [atom(0x0fd3, u32(id)), string(0, 'Name'), string(1, target), string(3, location)])
  const { hyperlinks, hyperlinkTargets, codes } = extrasOf([
    link(1, 'http://example.org/'),
    link(2, 'file:///etc/passwd'),
    link(3, '', '257,3,Title'),
    link(1, 'http://example.com/'),
    container(0x0fd7),
  ])
  expect(hyperlinks).toEqual([
    {
      id: 1,
      friendlyName: 'Name',
      target: 'http://example.org/',
      href: 'http://example.org/',
      blocked: false,
      sourceOffset: 0,
    },
    { id: 2, friendlyName: 'Name', target: 'file:///etc/passwd', blocked: true, sourceOffset: expect.any(Number) },
    expect.objectContaining({ id: 3, target: '', location: '257,3,Title', blocked: true }),
  ])
  expect([...hyperlinkTargets]).toEqual([[1, 'http://example.org/']])
  expect(codes).toEqual(['HYPERLINK_BLOCKED', 'INTERNAL_LINK_UNRESOLVED', 'EXTERNAL_ID_DUPLICATE', 'HYPERLINK_ATOM'])
})

test('takes sounds out of the file, each with bytes of its own', () => {
  const sound = (id: string, extension: string, data?: Uint8Array) =>
    container(0x07e6, [string(0, 'Bell'), string(1, extension), string(2, id), data ? atom(0x07e7, data) : []])
  const wave = u8(...Buffer.from('RIFF....WAVE'))
  const { sounds, assets, codes } = extrasOf([
    sound('007', '.aif', wave),
    sound('7', '.WAV', u8(1)),
    sound('8', '.mp3', u8(1)),
    sound('9', '.wav'),
    sound('0', '.wav', wave),
    sound('7a', '.wav', wave),
  ])
  expect(sounds.map(({ id, byteLength }) => [id, byteLength])).toEqual([
    [7, 12],
    [7, 1],
    [8, 1],
    [9, 0],
  ])
  expect(sounds.map(({ assetId }) => assets.findIndex(({ id }) => id === assetId))).toEqual([0, 1, 2, -1])
  expect(assets.map(({ mimeType, unsupported }) => [mimeType, unsupported])).toEqual([
    ['audio/wav', false],
    ['audio/wav', false],
    ['application/octet-stream', true],
  ])
  expect(assets[0].bytes).toEqual(wave)
  expect(assets[0].bytes.buffer.byteLength).toBe(wave.length)
  expect(codes).toEqual(['SOUND_ID_DUPLICATE', 'SOUND_DATA_MISSING', 'SOUND_ID', 'SOUND_ID'])
  const limited = () => extrasOf([sound('1', '', wave), sound('2', '', wave)], { maxAssetBytes: 23 })
  expect(limited).toThrow(expect.objectContaining({ code: 'LIMIT_ASSETS' }))
})

test('reads films and embedded objects as what they say of themselves', () => {
  const { media, oleObjects } = extrasOf([
    container(0x1005, [atom(0x1004, [u32(3), u16(5, 0)]), string(0, 'C:\\film.avi')]),
    container(0x100f, [atom(0x1004, [u32(4), u16(2, 0)]), atom(0x1013, u32(7, 1500))]),
    container(0x0fcc, [atom(0x0fc3, u32(1, 2, 3, 4, 5, 0)), string(2, 'Sheet.8')]),
  ])
  const sourceOffset = expect.any(Number)
  expect(media).toEqual([
    {
      ...{ id: 3, kind: 'video', sourceRecordType: 0x1005, path: 'C:\\film.avi' },
      ...{ loop: true, rewind: false, narration: true, sourceOffset },
    },
    {
      ...{ id: 4, kind: 'audio', sourceRecordType: 0x100f, soundId: 7, durationMs: 1500 },
      ...{ loop: false, rewind: true, narration: false, sourceOffset },
    },
  ])
  expect(oleObjects).toEqual([
    { drawAspect: 1, type: 2, id: 3, subType: 4, storagePersistId: 5, progId: 'Sheet.8', sourceOffset },
  ])
})

test('finds comments and animations inside the tags of later versions, and passes damaged tags', () => {
  const comment = (...time: number[]) =>
    container(0x2ee0, [
      atom(0x2ee1, [u32(1), u16(...time), u32(60, -12 >>> 0)]),
      string(0, 'Ann'),
      string(1, 'Why?'),
      string(2, 'A'),
    ])
  const tag = (name: string, data: Uint8Array) => container(0x138a, [string(0, name), atom(0x138b, data)])
  const { comments, animationRecordTypes, additionalRecordCount, diagnostics } = extrasOf([
    tag('___PPT10', comment(2004, 2, 0, 30, 23, 5, 9, 7)),
    tag('___PPT10', container(0xf144)),
    tag('___PPT10', u8(0, 0, 0, 0, 9, 0, 0, 0)),
    tag('___PPT9', comment(2004, 2, 0, 30, 23, 5, 9, 7)),
    comment(2004, 13, 0, 1, 0, 0, 0, 0),
  ])
  expect(comments).toEqual([
    {
      ...{ index: 1, author: 'Ann', text: 'Why?', initials: 'A', createdAt: '2004-02-30T23:05:09.007' },
      ...{ position: { x: 10, y: -2 }, sourceOffset: expect.any(Number), slideId: 256 },
    },
    expect.not.objectContaining({ createdAt: expect.anything() }),
  ])
  expect(animationRecordTypes).toEqual([0xf144])
  expect(additionalRecordCount).toBe(7)
  expect(diagnostics.map(({ code, slideId }) => [code, slideId])).toEqual([
    ['PROGRAM_TAG_INVALID', 256],
    ['PROGRAM_TAG_UNSUPPORTED', 256],
    ['ANIMATION_RECORDS_PRESENT', 256],
  ])
})

test('texts count together against their budget', () => {
  const texts = [container(0x0fd7, [atom(0x0fd3, u32(1)), string(0, 'abc'), string(1, 'def')])]
  expect(extrasOf(texts, { maxTextLength: 6 }).hyperlinks).toHaveLength(1)
  expect(() => extrasOf(texts, { maxTextLength: 5 })).toThrow(expect.objectContaining({ code: 'LIMIT_TEXT' }))
})
