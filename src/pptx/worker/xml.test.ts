/*
 * Parses small inline documents and checks the element names and their order, which lookups by
 * fixed name depend on.
 */
import { expect, test } from 'vitest'
import { childOf, elementsOf, parseXml } from './xml'

const main = 'http://schemas.openxmlformats.org/presentationml/2006/main'
const strict = 'http://purl.oclc.org/ooxml/drawingml/main'

test('names mean the same whatever prefix and edition a file uses', () => {
  // The default namespace is the strict DrawingML one, so `off` without a prefix still becomes
  // `a:off`.
  const root = parseXml(`<pml:sld xmlns:pml="${main}" xmlns="${strict}"><pml:cSld/><off x="1"/></pml:sld>`)
  expect(root.name).toBe('p:sld')
  expect(elementsOf(root).map(({ name }) => name)).toEqual(['p:cSld', 'a:off'])
})

test('a foreign name that looks like one of ours is not taken for it', () => {
  // Of prefixes bound to unknown namespaces, only `p`, `a` and `r` get `foreign:`, so `mc` stays
  // as written.
  const root = parseXml(`<p:sld xmlns:p="${main}" xmlns:a="urn:other"><a:off/><mc:x xmlns:mc="urn:mc"/></p:sld>`)
  expect(elementsOf(root).map(({ name }) => name)).toEqual(['foreign:a:off', 'mc:x'])
})

test('what newer programs add gives way to what all can read', () => {
  const choice =
    '<mc:AlternateContent><mc:Choice><new/></mc:Choice><mc:Fallback><old/><old/></mc:Fallback></mc:AlternateContent>'
  const root = parseXml(
    `<a xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006"><b/>${choice}<c/></a>`,
  )
  // Both children of the fallback take the wrapper's place, between `b` and `c`.
  expect(elementsOf(root).map(({ name }) => name)).toEqual(['b', 'old', 'old', 'c'])
  expect(childOf(root, 'old', 'new')).toBeUndefined()
})
