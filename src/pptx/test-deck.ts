// Small presentations for tests, written part by part.

import { strToU8, zipSync } from 'fflate'

/**
 * Markup goes into the parts as it stands, so a caller has to escape & and < in texts. The parts
 * form one chain: each slide names the one layout, the layout names the master, and the master
 * names the theme. These links take the relationship ids l, m and t, so further relationships of
 * the same part need other ids.
 */
export interface TestDeck {
  /** What stands in each slide's shape tree. */
  slides: string[]
  /** Further attributes and children of slides, by position from 0. */
  slideParts?: Record<number, { attributes?: string; after?: string; relationships?: string }>
  /**
   * The shapes stand inside the part's tree, while what is given as after follows its p:cSld.
   */
  layout?: { shapes?: string; attributes?: string; after?: string; relationships?: string }
  master?: { shapes?: string; relationships?: string; textStyles?: string; background?: string }
  /**
   * The size replaces the whole p:sldSz element, not only its numbers; the children come before
   * it.
   */
  presentation?: { attributes?: string; children?: string; size?: string }
  /** More parts by path, or other contents for those above; undefined leaves a part out. */
  parts?: Record<string, string | Uint8Array | undefined>
}

/**
 * Declared on the root of the presentation, the theme, the master, the layout and each slide, so
 * that fragments from tests can use these prefixes without declaring them.
 */
const namespaces =
  'xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main" xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships" xmlns:mc="http://schemas.openxmlformats.org/markup-compatibility/2006"'
const officeTypes = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'

/** One relationship; `type` is the last word of its address. */
export const relationship = (id: string, type: string, target: string, external = false) =>
  `<Relationship Id="${id}" Type="${officeTypes}/${type}" Target="${target}"${external ? ' TargetMode="External"' : ''}/>`

const relationships = (entries: string) =>
  `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${entries}</Relationships>`

const tree = (shapes: string) => `<p:spTree><p:nvGrpSpPr/><p:grpSpPr/>${shapes}</p:spTree>`

const color = (name: string, hex: string) => `<a:${name}><a:srgbClr val="${hex}"/></a:${name}>`
/**
 * The master's colour map leads to these names: bg1 to lt1, which is FFFFFF, and tx1 to dk1, which
 * is 111111.
 */
const theme = `<a:theme ${namespaces}><a:themeElements><a:clrScheme name="">${[
  color('dk1', '111111'),
  color('lt1', 'FFFFFF'),
  color('dk2', '222222'),
  color('lt2', 'EEEEEE'),
  color('accent1', '4472C4'),
  color('accent2', 'ED7D31'),
  color('hlink', '0563C1'),
].join(
  '',
)}</a:clrScheme><a:fontScheme name=""><a:majorFont><a:latin typeface="Head"/></a:majorFont><a:minorFont><a:latin typeface="Body"/></a:minorFont></a:fontScheme><a:fmtScheme name=""><a:fillStyleLst><a:solidFill><a:schemeClr val="phClr"/></a:solidFill></a:fillStyleLst></a:fmtScheme></a:themeElements></a:theme>`

/** The bytes of a deck of 960 by 720 pixels. */
export const makeDeck = ({ slides, slideParts = {}, layout, master, presentation, parts }: TestDeck): ArrayBuffer => {
  // Positions count from 0 and file names from 1, so index 0 is slide1.xml.
  const slidePath = (index: number) => `ppt/slides/slide${index + 1}.xml`
  const contents: Record<string, string | Uint8Array | undefined> = {
    '[Content_Types].xml': `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">${slides
      .map(
        (_, index) =>
          `<Override PartName="/${slidePath(index)}" ContentType="application/vnd.openxmlformats-officedocument.presentationml.slide+xml"/>`,
      )
      .join('')}</Types>`,
    'ppt/presentation.xml': `<p:presentation ${namespaces} ${presentation?.attributes ?? ''}>${presentation?.children ?? ''}${presentation?.size ?? '<p:sldSz cx="9144000" cy="6858000"/>'}</p:presentation>`,
    'ppt/slideLayouts/slideLayout1.xml': `<p:sldLayout ${namespaces} ${layout?.attributes ?? ''}><p:cSld>${tree(layout?.shapes ?? '')}</p:cSld>${layout?.after ?? ''}</p:sldLayout>`,
    'ppt/slideLayouts/_rels/slideLayout1.xml.rels': relationships(
      relationship('m', 'slideMaster', '../slideMasters/slideMaster1.xml') + (layout?.relationships ?? ''),
    ),
    'ppt/slideMasters/slideMaster1.xml': `<p:sldMaster ${namespaces}><p:cSld>${master?.background ?? ''}${tree(master?.shapes ?? '')}</p:cSld><p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" accent1="accent1" accent2="accent2" hlink="hlink"/><p:txStyles>${master?.textStyles ?? ''}</p:txStyles></p:sldMaster>`,
    'ppt/slideMasters/_rels/slideMaster1.xml.rels': relationships(
      relationship('t', 'theme', '../theme/theme1.xml') + (master?.relationships ?? ''),
    ),
    'ppt/theme/theme1.xml': theme,
  }
  slides.forEach((shapes, index) => {
    // A slide without an entry gets no additions. Its own relationships are appended to the layout
    // link that each slide has.
    const { attributes = '', after = '', relationships: own = '' } = slideParts[index] ?? {}
    contents[slidePath(index)] = `<p:sld ${namespaces} ${attributes}><p:cSld>${tree(shapes)}</p:cSld>${after}</p:sld>`
    contents[`ppt/slides/_rels/slide${index + 1}.xml.rels`] = relationships(
      relationship('l', 'slideLayout', '../slideLayouts/slideLayout1.xml') + own,
    )
  })
  // The caller's parts come last, so an equal path replaces the generated content. An undefined
  // value replaces it too and is then filtered out, which is how a test drops a part.
  const files = Object.entries({ ...contents, ...parts }).filter(([, content]) => content !== undefined)
  const zipped = zipSync(
    Object.fromEntries(
      files.map(([path, content]) => [path, typeof content === 'string' ? strToU8(content) : content!]),
    ),
  )
  // A byte array can be a view on a larger buffer; the copy has a buffer of exactly its own
  // length.
  return zipped.slice().buffer
}

interface TestShape {
  id?: number
  /** Pixels: x, y, width, height. */
  box?: [number, number, number, number]
  /**
   * Attributes of p:ph, such as type="title". Without them the shape is no placeholder.
   */
  placeholder?: string
  properties?: string
  geometry?: string
  style?: string
  body?: string
  paragraphs?: string
  text?: string
}

/**
 * A pixel is 9525 units: 960 pixels make 9144000, the default slide width. The result is rounded
 * because the format takes whole numbers here.
 */
const emu = (pixels: number) => Math.round(pixels * 9525)

/** The `a:xfrm` of a box in pixels. */
export const transform = ([x, y, width, height]: [number, number, number, number], attributes = '', tag = 'a:xfrm') =>
  `<${tag} ${attributes}><a:off x="${emu(x)}" y="${emu(y)}"/><a:ext cx="${emu(width)}" cy="${emu(height)}"/></${tag}>`

/** A shape; with `text` it says so in one paragraph. */
export const shape = ({ id = 2, box, placeholder, properties = '', geometry, style = '', ...text }: TestShape) => {
  // Paragraphs win over text. An empty text still gives a paragraph with an empty run. With
  // neither of the two there is no paragraph and so no p:txBody, even if a body is given.
  const paragraphs = text.paragraphs ?? (text.text === undefined ? '' : `<a:p><a:r><a:t>${text.text}</a:t></a:r></a:p>`)
  const body = paragraphs && `<p:txBody>${text.body ?? '<a:bodyPr/>'}${paragraphs}</p:txBody>`
  const nonVisual = `<p:nvSpPr><p:cNvPr id="${id}" name=""/><p:cNvSpPr/><p:nvPr>${placeholder ? `<p:ph ${placeholder}/>` : ''}</p:nvPr></p:nvSpPr>`
  // A box without a geometry makes a rectangle. Without a box no transform is written, so a
  // placeholder can take its place from the layout.
  return `<p:sp>${nonVisual}<p:spPr>${box ? transform(box) : ''}${geometry ?? (box ? '<a:prstGeom prst="rect"/>' : '')}${properties}</p:spPr>${style}${body}</p:sp>`
}
