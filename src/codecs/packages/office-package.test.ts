/*
 * Checks how a package resolves relationships, content types and damaged parts, on small archives
 * that `open` zips in memory. Targets are resolved from the folder of the part that has them:
 * "../media/image1.png" seen from ppt/slides/slide1.xml leaves "slides" and gives
 * ppt/media/image1.png. Steps above the root are dropped, and addresses and fragments stay as
 * written. Of a broken list of relationships, the entries that can still be parsed one by one are
 * kept. A damaged part reads as undefined through `xml`, while `readXml` throws.
 */
import { strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { parseXml } from '../text/xml'
import { openOfficePackage } from './office-package'

const open = (files: Record<string, string>) =>
  openOfficePackage(
    zipSync(Object.fromEntries(Object.entries(files).map(([name, text]) => [name, strToU8(text)]))),
    parseXml,
  )

test.each([
  ['../media/image1.png', 'ppt/media/image1.png'],
  ['/ppt/media/a.png', 'ppt/media/a.png'],
  ['../../../../a.png', 'a.png'],
  ['https://a.example/b', 'https://a.example/b'],
  ['#slide2', '#slide2'],
])('a part finds %s at %s', (target, found) => {
  const rels = `<Relationships><Relationship Id="r" Type="urn:x/image" Target="${target}"/></Relationships>`
  const { relationships } = open({ 'ppt/slides/_rels/slide1.xml.rels': rels })
  expect(relationships('ppt/slides/slide1.xml').get('r')).toEqual({ type: 'image', target: found, isExternal: false })
})

test('a part has the type that is given for it, or for its extension', () => {
  const types =
    '<Types><Default Extension="PNG" ContentType="image/png"/><Override PartName="/a/B.xml" ContentType="urn:b"/></Types>'
  const { contentTypeOf, partsOfType } = open({ '[Content_Types].xml': types })
  expect(['x/y.png', 'a/b.xml', 'c.xml'].map(contentTypeOf)).toEqual(['image/png', 'urn:b', undefined])
  expect(partsOfType('urn:b')).toEqual(['a/B.xml'])
})

test('of a damaged list of relationships the sound ones are left', () => {
  const [first, second, third] = ['a', 'b', 'c'].map(
    id => `<Relationship Id="${id}" Type="/image" Target="${id}.png"/>`,
  )
  const { relationships } = open({ '_rels/.rels': `<Relationships>${first}${second!.replace('"', '<')}${third}` })
  expect([...relationships('').keys()]).toEqual(['a', 'c'])
})

test('a damaged part counts as missing, unless someone needs it', () => {
  const damaged = open({ 'a.xml': '<a><b></a>', '_rels/.rels': 'no XML' })
  expect([damaged.xml('a.xml'), damaged.relationships('').size]).toEqual([undefined, 0])
  expect(() => damaged.readXml('a.xml')).toThrow()
})
