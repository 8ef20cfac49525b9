/*
 * Writes PPTX packages by hand: XML parts from template strings, PNG pictures of noise, and the
 * relationships that join them, zipped in memory. All slides of a deck carry the same text and
 * shapes but a picture of their own, and the logo sits on the master. The pictures draw from one
 * generator whose state runs on from call to call, so their bytes depend on which pictures were
 * made before.
 */
import { deflateSync } from 'node:zlib'
import { strToU8, zipSync } from 'fflate'

const namespaces =
  'xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main" xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships"'
const types = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'

/**
 * Holds the CRC-32 of each single byte value, so that chunk can take a byte at a time instead of a
 * bit. For 128, seven shifts leave 1 and the eighth gives 0xedb88320. The typed array turns
 * negative results of the XOR into unsigned numbers.
 */
const crcTable = Uint32Array.from({ length: 256 }, (_, value) => {
  let crc = value
  for (let bit = 0; bit < 8; bit++) crc = crc & 1 ? 0xedb88320 ^ (crc >>> 1) : crc >>> 1
  return crc
})

/** @param {string} name @param {Uint8Array} data */
const chunk = (name, data) => {
  // The checksum of a PNG chunk covers its name and data but not its length, so these two are
  // joined first.
  const body = Buffer.concat([Buffer.from(name), data])
  let crc = -1
  for (const byte of body) crc = (crcTable[(crc ^ byte) & 255] ?? 0) ^ (crc >>> 8)
  const ends = Buffer.alloc(8)
  ends.writeUInt32BE(data.length)
  // Inverting gives a signed number, which writeUInt32BE would refuse when it is negative.
  ends.writeInt32BE(~crc, 4)
  return Buffer.concat([ends.subarray(0, 4), body, ends.subarray(4)])
}

/**
 * The fixed start repeats the same numbers in each run. The state stays between 1 and 2147483646,
 * and its product with 48271 stays below 2 ** 53, so no digits are lost.
 */
let seed = 1
const random = () => (seed = (seed * 48271) % 2147483647)

/** A picture that can't be packed any smaller. @param {number} side */
export const noise = side => {
  // Width and height are followed by 8 bits per channel and colour type 2, which is RGB. The three
  // bytes left at zero choose the standard compression and filtering, and no interlacing.
  const header = Buffer.alloc(13)
  header.writeUInt32BE(side)
  header.writeUInt32BE(side, 4)
  header.set([8, 2], 8)
  // A row is one filter byte and three bytes per pixel: a side of 2 gives two rows of 7 bytes, 14
  // in all.
  const pixels = Buffer.alloc(side * (side * 3 + 1))
  // The filter byte at the start of each row stays 0, for no filter; with a side of 2 these are
  // bytes 0 and 7. Elsewhere the buffer keeps the low eight bits of the random number, so a first
  // draw of 48271 is stored as 143.
  for (let at = 0; at < pixels.length; at++) pixels[at] = at % (side * 3 + 1) ? random() : 0
  const parts = [chunk('IHDR', header), chunk('IDAT', deflateSync(pixels)), chunk('IEND', Buffer.alloc(0))]
  return Buffer.concat([Buffer.from([137, 80, 78, 71, 13, 10, 26, 10]), ...parts])
}

/** @param {[id: string, type: string, target: string][]} entries */
const relationships = entries =>
  strToU8(
    `<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">${entries
      .map(([id, type, target]) => `<Relationship Id="${id}" Type="${types}/${type}" Target="${target}"/>`)
      .join('')}</Relationships>`,
  )

/** @param {number[]} box pixels */
const place = ([x = 0, y = 0, width = 0, height = 0]) =>
  `<a:xfrm><a:off x="${x * 9525}" y="${y * 9525}"/><a:ext cx="${width * 9525}" cy="${height * 9525}"/></a:xfrm>`

/** @param {number[]} box */
const picture = box =>
  `<p:pic><p:nvPicPr><p:cNvPr id="9" name=""/></p:nvPicPr><p:blipFill><a:blip r:embed="pic"/></p:blipFill><p:spPr>${place(box)}<a:prstGeom prst="rect"/></p:spPr></p:pic>`

/**
 * Sizes count hundredths of a point, so 1600 is 16 points, as in the old deck.
 */
const line = `<a:p><a:pPr marL="342900" indent="-342900"><a:buChar char="•"/></a:pPr><a:r><a:rPr sz="1600"/><a:t>A line of text with </a:t></a:r><a:r><a:rPr sz="1600" b="1"/><a:t>some of it bold</a:t></a:r></a:p>`
/**
 * Boxes are given in pixels, and place turns them into EMU at 9525 each: the left edge of 40
 * becomes 381000.
 */
const text = `<p:sp><p:nvSpPr><p:cNvPr id="2" name=""/></p:nvSpPr><p:spPr>${place([40, 60, 420, 560])}<a:prstGeom prst="rect"/></p:spPr><p:txBody><a:bodyPr/>${line.repeat(12)}</p:txBody></p:sp>`
/**
 * The ids run from 20 to 25, clear of the 2 of the text and the 9 of the picture on the same
 * slide. The last shape starts at 500 + 5 * 70 = 850 pixels.
 */
const shapes = ['roundRect', 'ellipse', 'rightArrow', 'hexagon', 'star5', 'cloud']
  .map(
    (name, index) =>
      `<p:sp><p:nvSpPr><p:cNvPr id="${index + 20}" name=""/></p:nvSpPr><p:spPr>${place([500 + index * 70, 600, 60, 60])}<a:prstGeom prst="${name}"/><a:solidFill><a:srgbClr val="4472C4"/></a:solidFill></p:spPr></p:sp>`,
  )
  .join('')

/** @param {string} shapes */
const tree = shapes => `<p:cSld><p:spTree>${shapes}</p:spTree></p:cSld>`

/** Slides with text, shapes and a picture each, and a logo from the master. @param {number} count @param {number} side */
export const deck = (count, side) => {
  const numbers = Array.from({ length: count }, (_, index) => index + 1)
  /** @type {Record<string, Uint8Array>} */
  const parts = {
    '[Content_Types].xml': strToU8(
      `<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">${numbers
        .map(
          number =>
            `<Override PartName="/ppt/slides/slide${number}.xml" ContentType="application/vnd.openxmlformats-officedocument.presentationml.slide+xml"/>`,
        )
        .join('')}</Types>`,
    ),
    'ppt/presentation.xml': strToU8(`<p:presentation ${namespaces}/>`),
    'ppt/slideLayouts/layout.xml': strToU8(`<p:sldLayout ${namespaces}>${tree('')}</p:sldLayout>`),
    'ppt/slideLayouts/_rels/layout.xml.rels': relationships([['m', 'slideMaster', '../slideMasters/master.xml']]),
    'ppt/slideMasters/master.xml': strToU8(
      `<p:sldMaster ${namespaces}>${tree(picture([860, 20, 80, 80]))}</p:sldMaster>`,
    ),
    'ppt/slideMasters/_rels/master.xml.rels': relationships([['pic', 'image', '../media/logo.png']]),
    'ppt/media/logo.png': noise(200),
  }
  for (const number of numbers) {
    parts[`ppt/slides/slide${number}.xml`] = strToU8(
      `<p:sld ${namespaces}>${tree(text + shapes + picture([500, 120, 400, 400]))}</p:sld>`,
    )
    // The picture markup asks for the id "pic" wherever it is used, so these relationships decide
    // which file is meant: image3.png on slide 3, the logo on the master.
    parts[`ppt/slides/_rels/slide${number}.xml.rels`] = relationships([
      ['l', 'slideLayout', '../slideLayouts/layout.xml'],
      ['pic', 'image', `../media/image${number}.png`],
    ])
    parts[`ppt/media/image${number}.png`] = noise(side)
  }
  // The pictures make up nearly all of the package and are already packed, so a higher level would
  // cost time for little gain.
  return zipSync(parts, { level: 1 })
}

const first = '.korvel-pptx-content .slide'

export const cases = [
  { name: 'PPTX, 10 MB on 10 slides', document: { name: 'short.pptx', bytes: deck(10, 580) }, first },
  { name: 'PPTX, 10 MB on 200 slides', document: { name: 'long.pptx', bytes: deck(200, 130) }, first },
]
