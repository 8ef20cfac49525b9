// From the bytes of a DOCX package to pages, piece by piece.

import { darkPageText } from '../ink'
import type { Batch, ConversionOptions } from '../model'
import { convertBlocks } from './blocks'
import { createClassRules } from './class-rules'
import { type Color, readColor, textOn } from './colors'
import type { DocumentContext } from './context'
import { readEmbeddedFonts } from './embedded-fonts'
import { createFontStacks } from './fonts'
import type { Kits } from './kits'
import { fromTwips, integer } from './measures'
import { readNotes } from './notes'
import { readNumbering } from './numbering'
import { createPages } from './pages'
import { isBreak, noSurroundings } from './paragraph'
import { openParts, type Parts } from './parts'
import { createPictures } from './pictures'
import { readSection, type Section } from './section'
import { createStory, type Story } from './story'
import { readStyles } from './styles'
import { readTheme } from './theme'
import { childOf, childValue, elementsOf, switchOf, type XmlElement } from './xml'

interface SectionSource {
  section: Section
  blocks: XmlElement[]
}

/** A section's properties stand in its last paragraph, those of the last one at the end of the body. */
const readSections = (document: XmlElement, { theme }: DocumentContext) => {
  // Three paragraphs of which the second holds a w:sectPr give two sections: the first two
  // paragraphs, then the third.
  const sections: SectionSource[] = []
  let blocks: XmlElement[] = []
  const end = (properties: XmlElement | undefined) => {
    // Each section is read with the one before it at hand, so sections must be closed in document
    // order; the first one gets undefined.
    sections.push({ section: readSection(properties, sections[sections.length - 1]?.section, theme.color), blocks })
    blocks = []
  }
  // One body is the rule, but all are read.
  const content = elementsOf(document, 'w:body').flatMap(body => elementsOf(body))
  for (const block of content) {
    // A w:sectPr directly in the body is no content; it is picked up after the loop.
    if (block.name === 'w:sectPr') continue
    // The block is kept before its properties are looked at, because the paragraph that carries
    // them still belongs to the section it ends.
    blocks.push(block)
    const properties = childOf(block, 'w:pPr', 'w:sectPr')
    if (properties) end(properties)
  }
  // This runs even when no blocks are left or no properties are found, so the result holds at
  // least one section. Of several w:sectPr the last counts.
  end(content.filter(({ name }) => name === 'w:sectPr').pop())
  return sections
}

const createContext = (
  parts: Parts,
  options: ConversionOptions,
  settings: XmlElement | undefined,
  paperColor: Color | undefined,
  kits: Kits,
): DocumentContext => {
  const related = (type: string) => parts.related(parts.main, type)?.xml
  // A page in a colour of its own stays as it is.
  const isDark = options.darkMode && !paperColor
  // The theme needs isDark, and both numbering and styles need the theme, which fixes the order
  // here.
  const theme = readTheme(related('theme'), settings, isDark)
  const numbering = readNumbering(parts.related(parts.main, 'numbering'), theme)
  // A font listed twice keeps the family of its last entry.
  const families = new Map(
    elementsOf(related('fontTable'), 'w:font').map(font => [font.attributes['w:name'], childValue(font, 'w:family')]),
  )
  const compatibility = childOf(settings, 'w:compat')
  // Without this setting the mode counts as 12, so the layout isn't modern; 14 isn't either, 15
  // is.
  const mode = elementsOf(compatibility, 'w:compatSetting').find(
    ({ attributes }) => attributes['w:name'] === 'compatibilityMode',
  )
  const context: DocumentContext = {
    options,
    parts,
    // The inner file gets its own styles, theme, numbering and notes, but the paper colour of the
    // outer one. Rules and pictures are tied to the outer context, since batches are taken from
    // there alone. The replaced `open` throws, which stops the nesting after one level.
    open(bytes) {
      const inner = openParts(bytes, kits)
      const own = createContext(inner, options, inner.related(inner.main, 'settings')?.xml, paperColor, kits)
      const open = () => {
        throw new Error('A file within a file within the document is left out.')
      }
      return { ...own, rules: context.rules, pictures: context.pictures.join(inner), open }
    },
    presetShapes: kits.presetShapes,
    theme,
    numbering,
    styles: readStyles(related('styles'), theme, numbering),
    notes: readNotes(parts, settings, options.prefix),
    pictures: createPictures(parts, options, kits),
    rules: createClassRules(options.prefix),
    paperColor,
    isDark,
    textColor: `#${isDark ? darkPageText : textOn(paperColor ?? 'FFFFFF')}`,
    fontStack: createFontStacks(name => families.get(name)),
    tabInterval: Math.max(8, fromTwips(childValue(settings, 'w:defaultTabStop')) ?? 48),
    addsSpaces: switchOf(compatibility, 'w:doNotUseHTMLParagraphAutoSpacing') ?? false,
    isModernLayout: (integer(mode?.attributes['w:val']) ?? 12) >= 15,
  }
  return context
}

/** The colour that the author gave to the paper; white is what all paper has. */
const readPaperColor = (document: XmlElement, settings: XmlElement | undefined) => {
  if (!switchOf(settings, 'w:displayBackgroundShape')) return undefined
  const color = readColor(childOf(document, 'w:background')?.attributes['w:color'])
  // White becomes undefined, so that a page explicitly painted white can still turn dark: isDark
  // asks for no paper colour.
  return color === 'FFFFFF' ? undefined : color
}

/** More than a page can hold, as `pages` weighs it; some 5000 printed pages weigh less. */
const mostNodes = 600_000

/** Converts a package. Throws when it is damaged, holds no document, or one that no page could show. */
export function* convertDocx(bytes: Uint8Array, options: ConversionOptions, kits: Kits): Generator<Batch> {
  // As this is a generator, nothing runs before the first next(), and a damaged package throws
  // there and not at the call.
  const parts = openParts(bytes, kits)
  const document = parts.xml(parts.main)
  if (!document) throw new Error('The document in the package is damaged.')
  const settings = parts.related(parts.main, 'settings')?.xml
  const paperColor = readPaperColor(document, settings)
  const context = createContext(parts, options, settings, paperColor, kits)
  const pages = createPages(context, switchOf(settings, 'w:evenAndOddHeaders') ?? false)
  let fonts = readEmbeddedFonts(parts)
  // The fonts travel with the first batch only. CSS and pictures are asked for as additions, so a
  // receiver has to keep those of earlier batches.
  const takeBatch = (): Batch => {
    const batch = { parts: pages.take(), css: context.rules.takeNew(), pictures: context.pictures.takeNew(), fonts }
    fonts = []
    return batch
  }

  // The first piece is small, so that there is something to read soon.
  let enough = 400
  let total = 0
  // One array serves all sections, though each gets a new story; what stands in it at the end of
  // one section is still there in the next.
  const fields: Story['fields'] = []
  for (const { section, blocks } of readSections(document, context)) {
    pages.beginSection(section)
    const plain = createStory(context, parts.main, section.paper)
    const story: Story = { ...plain, canBreak: true, grid: section.grid, fields }
    // The section's blocks are wrapped in a nameless element, as convertBlocks takes a parent and
    // not a list.
    for (const flow of convertBlocks({ name: '', attributes: {}, children: blocks }, noSurroundings, story)) {
      if (!isBreak(flow)) pages.add(flow)
      else if (flow.breaks === 'column') pages.breakColumn()
      else if (options.breakPages) pages.breakPage()
      // Set after each flow, breaks included, since either may have moved on to another sheet.
      story.isFirstSheet = pages.isFirstSheet()
      // Batches are cut only between flows, so one may weigh far more than `enough`: the first at
      // least 400, later ones at least 2000.
      if (pages.weight() < enough) continue
      total += pages.weight()
      // With the least weights, 400 + 299 × 2000 = 598,400 passes and the next 2000 throws at
      // 600,400. Batches yielded before that are already with the caller. The sum relies on
      // pages.take() starting the weight anew.
      if (total > mostNodes) throw new Error('The document is too large to be shown.')
      yield takeBatch()
      enough = 2000
    }
  }
  pages.end()
  // Yielded whatever is left, so even an empty document gives one batch, and the fonts with it.
  yield takeBatch()
}
