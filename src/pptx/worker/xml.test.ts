import { expect, test } from 'vitest'
import { resolveRelationshipTarget } from './package-parts'
import { find, parseXml } from './xml'

const main = 'http://schemas.openxmlformats.org/presentationml/2006/main'
const strict = 'http://purl.oclc.org/ooxml/drawingml/main'

test('names mean the same whatever prefix and edition a file uses', () => {
  const root = parseXml(`<pml:sld xmlns:pml="${main}" xmlns="${strict}"><pml:cSld/><off x="1"/></pml:sld>`)
  expect(root.name).toBe('p:sld')
  expect(root.children.map(({ name }) => name)).toEqual(['p:cSld', 'a:off'])
})

test('a foreign name that looks like one of ours is not taken for it', () => {
  const root = parseXml(`<p:sld xmlns:p="${main}" xmlns:a="urn:other"><a:off/><mc:x xmlns:mc="urn:mc"/></p:sld>`)
  expect(root.children.map(({ name }) => name)).toEqual(['foreign:a:off', 'mc:x'])
})

test('texts and attributes come out as they were meant', () => {
  const root = parseXml(
    '\ufeff<?xml version="1.0"?><!DOCTYPE a [<!ENTITY b "c">]><a n="R&amp;D &#x3e; &quot;1&quot;"><!-- > --><t>O&#8217;Reilly &amp; &b;</t><t> </t><t><![CDATA[a < b & c]]></t></a>'.slice(
      1,
    ),
  )
  expect(root.attributes.n).toBe('R&D > "1"')
  expect(root.children.map(({ text }) => text)).toEqual(['O’Reilly & &b;', ' ', 'a < b & c'])
})

test('what newer programs add gives way to what all can read', () => {
  const choice =
    '<mc:AlternateContent><mc:Choice><new/></mc:Choice><mc:Fallback><old/><old/></mc:Fallback></mc:AlternateContent>'
  const root = parseXml(
    `<a xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006"><b/>${choice}<c/></a>`,
  )
  expect(root.children.map(({ name }) => name)).toEqual(['b', 'old', 'old', 'c'])
  expect(find(root, 'old', 'new')).toBeUndefined()
})

test.each([
  '',
  'text',
  '<a>',
  '<a></b>',
  '<a/><b/>',
  '<a b="1></a>',
  '<a <b/>',
  '<!-- <a/>',
  `<a xmlns:q="http://schemas.openxmlformats.org/officeDocument/2006/relationships" xmlns:r="http://purl.oclc.org/ooxml/officeDocument/relationships" q:id="1" r:id="2"/>`,
])('malformed text is refused: %s', xml => {
  expect(() => parseXml(xml)).toThrow()
})

test.each([
  ['../media/image1.png', 'ppt/media/image1.png'],
  ['/ppt/media/a.png', 'ppt/media/a.png'],
  ['../../../../a.png', 'a.png'],
  ['https://a.example/b', 'https://a.example/b'],
  ['#slide2', '#slide2'],
])('a slide finds %s at %s', (target, path) => {
  expect(resolveRelationshipTarget('ppt/slides/slide1.xml', target)).toBe(path)
})
