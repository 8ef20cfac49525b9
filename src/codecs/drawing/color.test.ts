/*
 * Checks how a colour element and its modifiers become a hex string, with every row resolved
 * against one small scheme that is parsed once.
 */
import { expect, test } from 'vitest'
import { parseXml } from '../text/xml'
import { readSchemeColors, resolveColor } from './color'

const drawing = 'xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main"'
const scheme = `<a:clrScheme ${drawing}><a:dk1><a:sysClr val="windowText" lastClr="102030"/></a:dk1><a:accent1><a:srgbClr val="4472C4"/></a:accent1></a:clrScheme>`
/**
 * tx1 reaches dk1 only through this map, and its result 102030 shows that lastClr wins over val.
 */
const colors = readSchemeColors(parseXml(scheme), { tx1: 'dk1' })

test.each([
  ['<a:srgbClr val="FF8000"/>', '#ff8000'],
  ['<a:schemeClr val="tx1"/>', '#102030'],
  ['<a:schemeClr val="phClr"/>', '#abcdef'],
  ['<a:schemeClr val="accent9"/>', undefined],
  ['<a:prstClr val="dkBlue"/>', '#00008b'],
  ['<a:scrgbClr r="100000" g="0" b="0"/>', '#ff0000'],
  ['<a:hslClr hue="7200000" sat="100000" lum="50000"/>', '#00ff00'],
  ['<a:schemeClr val="accent1"><a:lumMod val="75000"/></a:schemeClr>', '#2f5597'],
  ['<a:schemeClr val="accent1"><a:lumMod val="40000"/><a:lumOff val="60000"/></a:schemeClr>', '#b4c7e7'],
  ['<a:srgbClr val="4F81BD"><a:lumMod val="40000"/><a:lumOff val="60000"/></a:srgbClr>', '#b9cde5'],
  ['<a:srgbClr val="000000"><a:alpha val="50%"/></a:srgbClr>', '#00000080'],
  ['<a:srgbClr val="000000"><a:tint val="100000"/></a:srgbClr>', '#000000'],
  ['<a:srgbClr val="FFFFFF"><a:shade val="0"/></a:srgbClr>', '#000000'],
  ['<a:srgbClr val="red"/>', undefined],
])('%s is %s', (xml, color) => {
  expect(resolveColor(parseXml(`<a:solidFill ${drawing}>${xml}</a:solidFill>`), colors, '#abcdef')).toBe(color)
})
