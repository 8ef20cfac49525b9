// What Word 2003 XML calls otherwise than the documents of today.

import { lookup } from '../lookup'

/** Words that were written apart, as in "line-rule", are one now. */
const joined = (name: string) => name.replace(/([a-z])-([a-z\d])/g, (_, end, start) => end + start.toUpperCase())

/** Elements and attributes that got another name, apart from that. */
const wordMlNameMap = lookup<string>({
  fareast: 'eastAsia',
  'lang-cs': 'lang',
  hanchor: 'hAnchor',
  hspace: 'hSpace',
  vanchor: 'vAnchor',
  vspace: 'vSpace',
  hmerge: 'hMerge',
  vmerge: 'vMerge',
  textFlow: 'textDirection',
  asianLayout: 'eastAsianLayout',
  listPicBullet: 'numPicBullet',
  listPicBulletId: 'numPicBulletId',
  listDef: 'abstractNum',
  listDefId: 'abstractNumId',
  listStyleLink: 'numStyleLink',
  list: 'num',
  ilst: 'abstractNumId',
  listPr: 'numPr',
  ilfo: 'numId',
  nfc: 'numFmt',
  hlink: 'hyperlink',
})

/** The new name of an element or attribute, with its prefix. */
export const newName = (name: string) => {
  if (!name.startsWith('w:')) return name
  const own = name.slice(2)
  return `w:${wordMlNameMap[own] ?? joined(own)}`
}

/** How lists count, in the order of their old numbers. */
const numberFormats = (
  'decimal upperRoman lowerRoman upperLetter lowerLetter ordinal cardinalText ordinalText hex chicago ' +
  'ideographDigital japaneseCounting aiueo iroha decimalFullWidth decimalHalfWidth japaneseLegal ' +
  'japaneseDigitalTenThousand decimalEnclosedCircle decimalFullWidth2 aiueoFullWidth irohaFullWidth decimalZero bullet ' +
  'ganada chosung decimalEnclosedFullstop decimalEnclosedParen decimalEnclosedCircleChinese ideographEnclosedCircle ' +
  'ideographTraditional ideographZodiac ideographZodiacTraditional taiwaneseCounting ideographLegalTraditional ' +
  'taiwaneseCountingThousand taiwaneseDigital chineseCounting chineseLegalSimplified chineseCountingThousand'
).split(' ')

/** Elements whose values are words of the format, and no text of the author's. */
const saysWords =
  /^w:(?:top|right|bottom|left|between|bar|insideH|insideV|tl2br|tr2bl|bdr|shd|u|em|highlight|br|jc|tab|spacing|framePr|textFlow|tblLayout|suff|type|pgNumType|pgBorders)$/

/** The value of an element's attribute as it is written now. */
export const newValue = (element: string, attribute: string, value: string) => {
  if (attribute === 'w:hint' && value === 'fareast') return 'eastAsia'
  if (element === 'w:fldChar' && attribute === 'w:fldCharType' && value === 'start') return 'begin'
  if (element === 'w:nfc') return value === '255' ? 'none' : (numberFormats[Number(value)] ?? 'decimal')
  if (!saysWords.test(element)) return value
  // "Fixed" and "Space" had capitals.
  return joined(value).replace(/^[A-Z][a-z]+$/, word => word.toLowerCase())
}

/** What annotations have become; those of comments and formatting show nothing. */
export const annotationNames = lookup<string>({
  'Word.Bookmark.Start': 'w:bookmarkStart',
  'Word.Insertion': 'w:ins',
  'Word.Deletion': 'w:del',
})
