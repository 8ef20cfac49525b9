// Which of several contents a document shows: changes of reviewers, and alternatives for programs of different age.

import type { Revision } from './inlines'
import type { Story } from './story'
import { childOf, elementsOf, type XmlElement } from './xml'

/** Whether text that a reviewer has put in or taken out shows at all. */
export const showsRevision = (revision: Revision, { context }: Story) => {
  const { reviewMode } = context.options
  return reviewMode === 'all' || (reviewMode === 'final') === (revision === 'ins')
}

/** Properties as they stand after the change that a reviewer recorded in them, or as they stood before. */
export const reviewedProperties = (properties: XmlElement | undefined, change: string, { context }: Story) => {
  const former = context.options.reviewMode === 'original' ? childOf(properties, change) : undefined
  return former ? elementsOf(former)[0] : properties
}

/** The branch of alternatives that we can draw. */
export const chosenAlternative = (element: XmlElement) => {
  const isKnown = ({ attributes }: XmlElement) => /^(?:wps|wpg|wpc|w14|wp14)?$/.test(attributes.Requires?.trim() ?? '')
  return elementsOf(element, 'mc:Choice').find(isKnown) ?? childOf(element, 'mc:Fallback')
}
