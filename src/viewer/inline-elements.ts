/** Elements that words run through. Every other one ends the text before it and begins a new one. */
const inlineNames = new Set(
  (
    'a abbr acronym b bdi bdo big cite code data del dfn em font i ins kbd label mark nobr q s samp small span strike ' +
    'strong sub sup time tt u var wbr'
  ).split(' '),
)

export const isInline = (element: Element) => inlineNames.has(element.localName)

/** The element itself or the nearest around it that is no part of a line. */
export const blockOf = (element: Element | null) => {
  let block = element
  while (block && isInline(block)) block = block.parentElement
  return block
}
