/*
 * Runs the parser on short documents for what it reads, what it refuses and how it keeps order and
 * namespaces, then on very long input.
 */
import { expect, test } from 'vitest'
import { elementsOf, parseXml, textOf } from './xml'

test('texts and attributes come out as they were meant', () => {
  // The slice drops the byte order mark. The entity b is declared in the document type, which is
  // passed over, so its reference stays as written.
  const root = parseXml(
    '\ufeff<?xml version="1.0"?><!DOCTYPE a [<!ENTITY b "c">]><a n="R&amp;D &#x3e; &quot;1&quot;"><!-- > --><t>O&#8217;Reilly &amp; &b;</t><t> </t><t><![CDATA[a < b & c]]></t></a>'.slice(
      1,
    ),
  )
  expect(root.attributes.n).toBe('R&D > "1"')
  expect(elementsOf(root).map(textOf)).toEqual(['O’Reilly & &b;', ' ', 'a < b & c'])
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
  '<a b="1" b="2"/>',
  '<a xmlns:q="urn:1" xmlns:r="urn:1" q:id="1" r:id="2"/>',
  '<a><!DOCTYPE a [<!ENTITY b "c">',
  '<a>'.repeat(50_000) + '</a>'.repeat(50_000),
])('malformed text is refused: %.60s', xml => {
  // Giving back the namespace itself as prefix turns q:id and r:id into the same name, which is
  // refused as a duplicate.
  expect(() => parseXml(xml, namespace => namespace)).toThrow('not well formed')
})

test('texts and elements keep their order; white space between elements is left out', () => {
  const root = parseXml('<p>\n  <b>one</b> two <b x="1"/>\n<c> </c></p>')
  const [bold, between, empty, blank] = root.children
  expect([textOf(root), between]).toEqual(['one two  ', ' two '])
  expect([bold, empty, blank]).toMatchObject([
    { name: 'b' },
    { name: 'b', attributes: { x: '1' } },
    { children: [' '] },
  ])
})

test('a namespace holds below the element that declares it, and the nearest declaration wins', () => {
  // No declaration exists for y, so its element loses the prefix, but the attribute y:i keeps it,
  // or it would pass for the element's own i.
  const root = parseXml(
    '<x:a xmlns:x="urn:1" x:i="1"><x:a xmlns:x="urn:2" x:i="2"/><x:a x:i="1"/><y:a y:i="3" i="4"/></x:a>',
    namespace => namespace && `n${namespace.slice(4)}`,
  )
  expect([root, ...elementsOf(root)].map(({ name, attributes }) => [name, { ...attributes }])).toEqual([
    ['n1:a', { 'n1:i': '1' }],
    ['n2:a', { 'n2:i': '2' }],
    ['n1:a', { 'n1:i': '1' }],
    ['a', { 'y:i': '3', i: '4' }],
  ])
})

test('large values and many declarations take no longer than their length', () => {
  const value = '>'.repeat(1_000_000)
  expect(parseXml(`<a b="${value}"/>`).attributes.b).toBe(value)
  // Each declaration is skipped on its own and leaves nothing in the tree.
  expect(elementsOf(parseXml(`<a>${'<!b>'.repeat(200_000)}<c/></a>`))).toHaveLength(1)
})
