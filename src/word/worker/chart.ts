/*
 * Draws a bordered box of the chart's size instead of the chart. The chart's part is found through
 * the relationships of the part that refers to it, and its title becomes the text.
 */
import type { PageElement } from '../model'
import { px } from './measures'
import type { Box } from './shape'
import type { Story } from './story'
import { findElement, textOf, type XmlElement } from './xml'

/** A frame in place of a chart, with its title. */
export const convertChart = (reference: XmlElement, box: Box, place: string, { context, part }: Story): PageElement => {
  // Without a target the frame stays empty.
  const target = context.parts.relationships(part).get(reference.attributes['r:id'] ?? '')?.target
  const title = findElement(target === undefined ? undefined : context.parts.xml(target), 'c:title')
  return {
    tag: 'span',
    attributes: { style: `${place}width:${px(box.width)};height:${px(box.height)};border:1px solid #A0A0A0;` },
    children: title ? [textOf(title)] : [],
  }
}
