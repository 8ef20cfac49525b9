// Writes small PDFs, for tests and the bench.

/**
 * @typedef {object} SamplePage
 * @property {string[]} [lines] ASCII text, drawn from the top
 * @property {string} [chinese] drawn in a font that the document does not carry
 * @property {string} [content] further drawing operators
 * @property {number} [width] in points
 * @property {number} [height]
 * @property {string} [annotations] objects, between the brackets of their list
 *
 * @typedef {object} SampleOptions
 * @property {[title: string, page: number][]} [outline] page counted from 1
 * @property {string} [catalogue] further entries of the root object
 * @property {number} [ballast] bytes that no page uses
 * @property {boolean} [locked] asks for a password that nobody knows
 * @property {Record<string, string>} [forms] drawings by name, which every content can draw with "/Name Do"
 * @property {Record<string, [content: string, step: number]>} [patterns] tiles of 10 by 10 points by name, likewise
 * @property {Record<string, string>} [meshes] by name, to be drawn with "/Name sh": for each point two letters that say where it is and three for its colour
 */

/** @param {string} text */
const escaped = text => text.replace(/[\\()]/g, '\\$&')
/** @param {string} text */
const utf16 = text => [...text].map(sign => sign.charCodeAt(0).toString(16).padStart(4, '0')).join('')

/**
 * @param {SamplePage[]} pages
 * @param {SampleOptions} [options]
 * @returns {Uint8Array<ArrayBuffer>}
 */
export const samplePdf = (pages, options = {}) => {
  const { outline = [], catalogue = '', ballast = 0, locked = false, forms = {}, patterns = {}, meshes = {} } = options
  /** @type {string[]} */
  const objects = []
  /** @param {string} body */
  const add = body => `${objects.push(body)} 0 R`
  /** @param {string} data */
  const addStream = (data, entries = '') => add(`<< ${entries} /Length ${data.length} >>\nstream\n${data}\nendstream`)

  const root = add('')
  const tree = add('')
  const latin = add('<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica >>')
  const descriptor = add(
    '<< /Type /FontDescriptor /FontName /SimSun /Flags 4 /FontBBox [0 -141 1000 859] /ItalicAngle 0 /Ascent 859 /Descent -141 /CapHeight 683 /StemV 80 >>',
  )
  const simSun = add(
    `<< /Type /Font /Subtype /Type0 /BaseFont /SimSun /Encoding /UniGB-UCS2-H /DescendantFonts [<< /Type /Font /Subtype /CIDFontType2 /BaseFont /SimSun /CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 2 >> /FontDescriptor ${descriptor} /DW 1000 >>] >>`,
  )
  const shared = `/Resources ${add('')}`
  const resources = objects.length - 1
  const drawings = Object.entries(forms).map(
    ([name, content]) =>
      `/${name} ${addStream(content, `/Type /XObject /Subtype /Form /BBox [0 0 612 792] ${shared}`)}`,
  )
  const tiles = Object.entries(patterns).map(([name, [content, step]]) => {
    const entries = `/PatternType 1 /PaintType 1 /TilingType 1 /BBox [0 0 10 10] /XStep ${step} /YStep ${step} ${shared}`
    return `/${name} ${addStream(content, entries)}`
  })
  const shadings = Object.entries(meshes).map(([name, points]) => {
    const entries = '/ShadingType 5 /VerticesPerRow 2 /ColorSpace /DeviceRGB /BitsPerCoordinate 8 /BitsPerComponent 8'
    return `/${name} ${addStream(points, `${entries} /Decode [0 612 0 792 0 1 0 1 0 1]`)}`
  })
  objects[resources] =
    `<< /Font << /F1 ${latin} /F2 ${simSun} >> /XObject << ${drawings.join(' ')} >> /Pattern << ${tiles.join(' ')} >> /Shading << ${shadings.join(' ')} >> >>`
  const kids = pages.map(({ lines = [], chinese = '', content = '', width = 612, height = 792, annotations = '' }) => {
    const text = lines.map(line => `(${escaped(line)}) Tj T*`).join(' ')
    const drawing = [
      `BT /F1 14 Tf 20 TL 50 ${height - 60} Td ${text} ET`,
      chinese && `BT /F2 32 Tf 50 ${height - 300} Td <${utf16(chinese)}> Tj ET`,
      content,
    ]
    const contents = addStream(drawing.filter(Boolean).join('\n'))
    return add(
      `<< /Type /Page /Parent ${tree} /MediaBox [0 0 ${width} ${height}] ${shared} /Contents ${contents} /Annots [${annotations}] >>`,
    )
  })
  objects[1] = `<< /Type /Pages /Kids [${kids.join(' ')}] /Count ${kids.length} >>`
  if (ballast) addStream('x'.repeat(ballast))
  let outlines = ''
  if (outline.length) {
    const first = objects.length + 2
    const list = add(`<< /Type /Outlines /First ${first} 0 R /Last ${first + outline.length - 1} 0 R >>`)
    outline.forEach(([title, page], index) => {
      const next = index + 1 < outline.length ? `/Next ${first + index + 1} 0 R` : ''
      add(`<< /Title (${escaped(title)}) /Parent ${list} ${next} /Dest [${kids[page - 1]} /XYZ null null null] >>`)
    })
    outlines = `/Outlines ${list}`
  }
  objects[0] = `<< /Type /Catalog /Pages ${tree} ${outlines} ${catalogue} >>`

  let file = '%PDF-1.7\n'
  const offsets = objects.map((body, index) => {
    const offset = file.length
    file += `${index + 1} 0 obj\n${body}\nendobj\n`
    return `${String(offset).padStart(10, '0')} 00000 n \n`
  })
  const start = file.length
  file += `xref\n0 ${objects.length + 1}\n0000000000 65535 f \n${offsets.join('')}`
  const key = '00'.repeat(32)
  const lock = locked ? `/ID [<00> <00>] /Encrypt << /Filter /Standard /V 1 /R 2 /O <${key}> /U <${key}> /P -4 >>` : ''
  file += `trailer\n<< /Size ${objects.length + 1} /Root ${root} ${lock} >>\nstartxref\n${start}\n%%EOF\n`
  return new TextEncoder().encode(file)
}

/**
 * A document of text pages, each with its number and the same sentence.
 * @param {number} count
 * @returns {SamplePage[]}
 */
export const textPages = count =>
  Array.from({ length: count }, (_, index) => ({
    lines: [`Page ${index + 1}`, ...Array.from({ length: 30 }, () => 'The quick brown fox jumps over the lazy dog.')],
  }))
