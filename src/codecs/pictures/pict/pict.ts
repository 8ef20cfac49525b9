// QuickDraw pictures (PICT, version 1 and 2) as SVG.

import { PptError } from '../../binary/errors'
import { escapeXmlDropping } from '../../text/escape'
import { joinUtf8, type Utf8Part, Utf8Writer } from '../../text/utf8-writer'
import { DEFAULT_RASTER_BYTES, encodeRgbaPng } from '../raster'
import { readPixels, readPixmap } from './pict-bitmap'
import { type PictPoint, PictReader, type PictRectangle } from './pict-reader'
import { readRegion, rectangleMarkup } from './pict-region'

/**
 * Limits for one conversion. Left out, they take defaults; given, they have to be positive safe
 * integers, or pictToSvg throws before it reads anything.
 */
export interface PictOptions {
  maxOutputBytes?: number
  /** For the pixels of all bitmaps, drawn or not. */
  maxDecodedBytes?: number
  /**
   * Counts operations, the end opcode included: with 3, two operations and the end still pass.
   */
  maxRecords?: number
}

interface ConvertedPict {
  bytes: Uint8Array
  mimeType: 'image/svg+xml'
  width: number
  height: number
  /** Operations that were read but not drawn as they ask. */
  unsupportedOpcodes: number[]
  /** Codes of what was only approximated. */
  warnings: string[]
}

/**
 * What the operations of one picture share. Each handler takes its operands from `reader`, changes
 * the drawing state in place and adds to `nodes` or `defs`, so an operation affects only those
 * after it.
 */
interface Picture {
  reader: PictReader
  limits: Required<PictOptions>
  /** The part of the drawing plane that the picture shows. */
  viewBox: PictRectangle
  nodes: Utf8Writer
  /** The tag of the group that the last element left open, if any. */
  openGroup: string
  defs: Utf8Writer
  definitionCount: number
  /** Pixels of all bitmaps so far, and markup of all regions, drawn or not. */
  decodedBytes: number
  /**
   * Taken off the output budget before each further region is read, so that many undrawn regions
   * can't pile up markup.
   */
  regionLength: number
  unsupportedOpcodes: Set<number>
  warnings: Set<string>

  /** Colours as 0xRRGGBB. */
  foreground: number
  background: number
  penSize: PictPoint
  ovalSize: PictPoint
  penLocation: PictPoint
  textLocation: PictPoint
  origin: PictPoint
  fontFamily: string
  fontSize: number
  /** 1 bold, 2 italic, 4 underlined. */
  face: number
  /**
   * Any mode but 0 and 8 is drawn the same way, with a warning.
   */
  penMode: number
  patterns: { background?: Uint8Array; pen?: Uint8Array; fill?: Uint8Array }
  /**
   * The id of the clip path for the elements that follow; empty until a clip is set.
   */
  clipId: string
  /** The last rectangle of each group of shapes, by the group's first opcode. */
  rectangles: Map<number, PictRectangle>
  polygon: PictPoint[]
  /**
   * Finished markup, so that drawing the last region again reads nothing.
   */
  region: string
}

const LEGACY_COLORS: Record<number, number> = {
  30: 0xffffff,
  33: 0x000000,
  69: 0xffff00,
  137: 0xff00ff,
  205: 0xff0000,
  273: 0x00ffff,
  341: 0x00ff00,
  409: 0x0000ff,
}

const FONTS: Record<number, string> = {
  0: 'Chicago',
  1: 'Geneva',
  2: 'New York',
  3: 'Geneva',
  4: 'Monaco',
  20: 'Times',
  21: 'Helvetica',
  22: 'Courier',
}

const macRoman = new TextDecoder('macintosh')

/**
 * The padding keeps leading zeros: 0xff becomes #0000ff.
 */
const css = (color: number) => `#${color.toString(16).padStart(6, '0')}`
const rounded = (value: number) => String(Math.round(value * 10_000) / 10_000)

const overBudget = () => new PptError('LIMIT_ASSETS', 'PICT SVG exceeds the configured output budget')
/**
 * Elements and definitions draw on one budget. The head and the closing tags are not in it yet;
 * pictToSvg checks the sum at the end.
 */
const remainingOutput = ({ limits, nodes, defs }: Picture) => limits.maxOutputBytes - nodes.length - defs.length

/** Adds a definition that `markup` writes around its id, and gives the id. */
const define = (picture: Picture, kind: 'clip' | 'pattern' | 'mask', markup: (id: string) => string) => {
  // One counter serves all kinds, so the number after pict-clip-0 may belong to a pattern:
  // pict-pattern-1.
  const id = `pict-${kind}-${picture.definitionCount++}`
  if (!picture.defs.append([markup(id)], remainingOutput(picture))) throw overBudget()
  return id
}

/** Adds an element in a group for its place. Clipped neighbours share theirs: clipping each by itself takes too long. */
const draw = (picture: Picture, ...element: Utf8Part[]) => {
  // A clipped element leaves its group open. When the next one has the same clip and origin, its
  // tag is equal and it is written straight into that group; otherwise the old group is closed
  // first. pictToSvg closes the last one.
  const { clipId, origin, openGroup } = picture
  const clip = clipId && ` clip-path="url(#${clipId})"`
  const group = `<g${clip} transform="translate(${origin.x} ${origin.y})">`
  const start = group === openGroup ? '' : `${openGroup && '</g>'}${group}`
  const end = clipId ? '' : '</g>'
  if (!picture.nodes.append([start, ...element, end], remainingOutput(picture))) throw overBudget()
  // Empty without a clip, as such a group was closed above.
  picture.openGroup = clipId && group
}

/** The paint of a pattern of 8 by 8 pixels, or of a plain colour without one. */
const paint = (picture: Picture, pattern: Uint8Array | undefined, plain: number) => {
  if (!pattern) return css(plain)
  // Patterns of a single colour need no definition, which saves output for the plain black or
  // white ones.
  if (pattern.every(row => row === 0xff)) return css(picture.foreground)
  if (pattern.every(row => row === 0)) return css(picture.background)
  let pixels = ''
  for (const [y, row] of pattern.entries()) {
    // The highest bit is the leftmost pixel: 0x81 sets x 0 and x 7.
    for (let x = 0; x < 8; x++) if (row & (0x80 >> x)) pixels += `<rect x="${x}" y="${y}" width="1" height="1"/>`
  }
  const id = define(
    picture,
    'pattern',
    name =>
      `<pattern id="${name}" patternUnits="userSpaceOnUse" width="8" height="8">` +
      `<rect width="8" height="8" fill="${css(picture.background)}"/>` +
      `<g fill="${css(picture.foreground)}">${pixels}</g></pattern>`,
  )
  return `url(#${id})`
}

const OUTLINE = 0
const ERASE = 2
const INVERT = 3
const FILL = 4

/** The attributes with which one of the five verbs draws a shape. */
const attributes = (picture: Picture, verb: number) => {
  // Calling this can add warnings and a pattern definition, so drawShape and its like call it only
  // once they know that the verb is one they draw.
  const { foreground, background, patterns, penSize, penMode, warnings } = picture
  if (verb === INVERT) warnings.add('PICT_INVERT_APPROXIMATION')
  if (penMode !== 8 && penMode !== 0) warnings.add('PICT_TRANSFER_MODE_APPROXIMATION')
  let fill = css(foreground)
  if (verb === OUTLINE) fill = 'none'
  if (verb === ERASE) fill = paint(picture, patterns.background, background)
  if (verb === FILL) fill = paint(picture, patterns.fill, foreground)
  const stroke = verb === OUTLINE ? paint(picture, patterns.pen, foreground) : 'none'
  // SVG strokes have one width, so an uneven pen counts by its longer side: 2 by 3 gives 3.
  return `fill="${fill}" stroke="${stroke}" stroke-width="${rounded(Math.max(penSize.x, penSize.y))}"`
}

const offsetBy = ({ x, y }: PictPoint, dx: number, dy: number) => ({ x: x + dx, y: y + dy })

const drawLine = (picture: Picture, from: PictPoint, to: PictPoint) => {
  // Moved to the end of the line, where the opcodes without a start of their own (0x21 and 0x23)
  // go on.
  picture.penLocation = to
  // The pen marks the last point, too: a line that goes nowhere is a dot.
  const line = `<path d="M${from.x} ${from.y} L${to.x} ${to.y}" stroke-linecap="square" ${attributes(picture, OUTLINE)}/>`
  draw(picture, line)
}

const readShortOffset = ({ reader }: Picture, from: PictPoint) => {
  // The horizontal part comes first here, unlike in a point, and has to be read first.
  const dx = reader.i8()
  return offsetBy(from, dx, reader.i8())
}

const drawText = (picture: Picture, location: PictPoint) => {
  const { reader, face, fontSize } = picture
  const text = macRoman.decode(reader.bytes(reader.u8()))
  const style =
    (face & 1 ? ' font-weight="bold"' : '') +
    (face & 2 ? ' font-style="italic"' : '') +
    (face & 4 ? ' text-decoration="underline"' : '')
  draw(
    picture,
    `<text x="${location.x}" y="${location.y}" fill="${css(picture.foreground)}"` +
      ` font-family="${escapeXmlDropping(picture.fontFamily)}" font-size="${fontSize}"${style}>${escapeXmlDropping(text)}</text>`,
  )
  // The next text may name its place by the distance from where this one starts.
  picture.textLocation = location
  picture.warnings.add('PICT_FONT_METRICS_APPROXIMATION')
}

const readFontName = (picture: Picture) => {
  const { reader } = picture
  // The number that the font had where the picture was made, the length of its name, and the name.
  const record = reader.bytes(reader.u16())
  const end = 3 + record[2]
  // In a record of fewer than 3 bytes the length is undefined and `end` is NaN. The negated
  // comparison catches that too, which `end > record.length` would not.
  if (!(end <= record.length)) throw new PptError('PICT_FONT', 'PICT font name exceeds its record')
  picture.fontFamily = macRoman.decode(record.subarray(3, end))
}

const ellipse = ({ x, y, width, height }: PictRectangle) => {
  // An inverted box gets radii of 0, as SVG allows no negative ones.
  const [rx, ry] = [Math.max(0, width / 2), Math.max(0, height / 2)]
  return `<ellipse cx="${rounded(x + width / 2)}" cy="${rounded(y + height / 2)}" rx="${rounded(rx)}" ry="${rounded(ry)}"`
}

/** An arc of the ellipse in a box as path data; a wedge unless only its outline is drawn. Angles start at the top. */
const arcPath = ({ x, y, width, height }: PictRectangle, startAngle: number, arcAngle: number, isOutline: boolean) => {
  const [rx, ry] = [width / 2, height / 2]
  const [cx, cy] = [x + rx, y + ry]
  const at = (degrees: number) => {
    // Taking off 90 degrees moves 0 from the right to the top; as y grows downwards, angles then
    // run clockwise. In a box at 20,10 of 80 by 40, 0 degrees gives 60,10 and 90 degrees gives
    // 100,30.
    const angle = ((degrees - 90) * Math.PI) / 180
    return `${rounded(cx + rx * Math.cos(angle))} ${rounded(cy + ry * Math.sin(angle))}`
  }
  // Rotation, large arc, and direction. An arc of -270 gives 0 1 0: the long way round,
  // counterclockwise.
  const flags = `0 ${Math.abs(arcAngle) > 180 ? 1 : 0} ${arcAngle >= 0 ? 1 : 0}`
  const arc = `A${rounded(rx)} ${rounded(ry)} ${flags} ${at(startAngle + arcAngle)}`
  return isOutline ? `M${at(startAngle)} ${arc}` : `M${rounded(cx)} ${rounded(cy)} L${at(startAngle)} ${arc} Z`
}

/** The form of an opcode that draws the last shape of its kind again. */
const SAME_SHAPE = 0x08
/**
 * The low three bits: 0x41 and 0x49 both have verb 1. Values above FILL are no verbs, and nothing
 * is drawn for them.
 */
const verbOf = (opcode: number) => opcode & 7

const RECTANGLE = 0x30
const ROUND_RECTANGLE = 0x40
const OVAL = 0x50
const ARC = 0x60

/**
 * Draws rectangles, rounded rectangles, ovals and arcs. The high half of the opcode gives the
 * kind, the low three bits the verb, and SAME_SHAPE between them tells whether a rectangle
 * follows.
 */
const drawShape = (picture: Picture, opcode: number) => {
  const { reader, rectangles, ovalSize } = picture
  const group = opcode & 0xf0
  const verb = verbOf(opcode)
  if (!(opcode & SAME_SHAPE)) rectangles.set(group, reader.rectangle())
  // Arcs bring their angles even when they repeat the last box, so these are read in both forms.
  const [startAngle, arcAngle] = group === ARC ? [reader.i16(), reader.i16()] : [0, 0]
  const box = rectangles.get(group)
  // Comes after the reads, because the operands have to be consumed even when nothing is drawn. A
  // repeated shape without an earlier one has no box.
  if (!box || verb > FILL) return

  const style = attributes(picture, verb)
  if (group === RECTANGLE) {
    draw(picture, `<rect ${rectangleMarkup(box)} ${style}/>`)
  } else if (group === ROUND_RECTANGLE) {
    const radii = `rx="${rounded(ovalSize.x / 2)}" ry="${rounded(ovalSize.y / 2)}"`
    draw(picture, `<rect ${rectangleMarkup(box)} ${radii} ${style}/>`)
  } else if (group === OVAL || Math.abs(arcAngle) >= 360) {
    // A full turn has equal start and end points, for which an SVG arc draws nothing, so it
    // becomes an ellipse.
    if (group === OVAL || (box.width > 0 && box.height > 0)) draw(picture, `${ellipse(box)} ${style}/>`)
  } else if (arcAngle && box.width > 0 && box.height > 0) {
    draw(picture, `<path d="${arcPath(box, startAngle, arcAngle, verb === OUTLINE)}" ${style}/>`)
  }
}

const drawPolygon = (picture: Picture, opcode: number) => {
  const { reader } = picture
  if (!(opcode & SAME_SHAPE)) {
    const size = reader.u16()
    // The size includes its own 2 bytes and the 8 of the bounds, and each point takes 4: a size of
    // 18 means two points.
    if (size < 10 || (size - 10) % 4) throw new PptError('PICT_POLYGON', 'Invalid QuickDraw polygon')
    reader.skip(8)
    picture.polygon = Array.from({ length: (size - 10) / 4 }, () => reader.point())
  }
  const { polygon } = picture
  // Checked after the points were read and kept, so a later opcode can still repeat them.
  if (verbOf(opcode) > FILL || !polygon.length) return
  const points = polygon.map(({ x, y }) => `${x},${y}`).join(' ')
  draw(picture, `<polygon points="${points}" ${attributes(picture, verbOf(opcode))}/>`)
}

const readPictureRegion = (picture: Picture) => {
  // Reads a region for a clip, a mask or a drawing, and charges its markup to the total for the
  // picture, whether or not it is used.
  const region = readRegion(picture.reader, picture.limits.maxOutputBytes - picture.regionLength)
  picture.regionLength += region.length
  return region
}

const drawRegion = (picture: Picture, opcode: number) => {
  if (!(opcode & SAME_SHAPE)) picture.region = readPictureRegion(picture)
  if (verbOf(opcode) > FILL) return
  draw(picture, `<g ${attributes(picture, verbOf(opcode))}>${picture.region}</g>`)
}

const defineClip = (picture: Picture, kind: 'clip' | 'mask', region: string) =>
  define(picture, kind, id => `<clipPath id="${id}">${region}</clipPath>`)

const COPY = 0
const DITHERED_COPY = 64

const readPicturePixmap = (picture: Picture, isDirect: boolean) => {
  const { reader, limits, background, foreground } = picture
  // The colours are in the order of the bits in a plain bitmap: 0 shows the background, 1 the
  // foreground. The size is charged before the pixels are decoded.
  const pixmap = readPixmap(reader, isDirect, [background, foreground], limits.maxDecodedBytes - picture.decodedBytes)
  picture.decodedBytes += pixmap.bounds.width * pixmap.bounds.height * 4
  return pixmap
}

/** One of the opcodes 0x90, 0x98 (packed) and 0x9A (direct, packed), or the one after it, which adds a mask region. */
const drawBitmap = (picture: Picture, opcode: number) => {
  const { reader } = picture
  // The reads down to the pixels follow the order of the data. Opcodes from 0x9a on are direct,
  // those from 0x98 on packed, and odd ones have a mask region between the mode and the pixels.
  const pixmap = readPicturePixmap(picture, opcode >= 0x9a)
  const source = reader.rectangle()
  const destination = reader.rectangle()
  const mode = reader.u16()
  const mask = opcode & 1 ? readPictureRegion(picture) : ''
  const rgba = readPixels(reader, pixmap, opcode >= 0x98)
  // Only now, with the pixels read, may an empty bitmap be passed over; otherwise its rows would
  // be taken for opcodes.
  if ([source, destination].some(({ width, height }) => width <= 0 || height <= 0)) return

  // Other modes are drawn as a copy all the same, but reported.
  if (mode !== COPY && mode !== DITHERED_COPY) {
    picture.unsupportedOpcodes.add(opcode)
    picture.warnings.add('PICT_TRANSFER_MODE_APPROXIMATION')
  }
  const { bounds } = pixmap
  const png = encodeRgbaPng(bounds.width, bounds.height, rgba, remainingOutput(picture))
  // The mask gets a group of its own inside the one that `draw` writes, so the current clip
  // applies as well. The inner svg element then stretches the source rectangle onto the
  // destination.
  const clip = mask && `<g clip-path="url(#${defineClip(picture, 'mask', mask)})">`
  draw(
    picture,
    `${clip}<svg ${rectangleMarkup(destination)} viewBox="${source.x} ${source.y} ${source.width} ${source.height}"` +
      ` preserveAspectRatio="none"><image ${rectangleMarkup(bounds)} xlink:href="data:image/png;base64,`,
    png,
    `"/></svg>${mask && '</g>'}`,
  )
}

const BACKGROUND_PIXEL_PATTERN = 0x12

/** Pixel patterns count as their colour, when they have just one. */
const readPixelPattern = (picture: Picture, opcode: number) => {
  const { reader } = picture
  const type = reader.u16()
  reader.skip(8)
  if (type === 2) {
    const color = reader.color()
    // 0x12 sets the background; 0x13 and 0x14 both set the foreground.
    if (opcode === BACKGROUND_PIXEL_PATTERN) picture.background = color
    else picture.foreground = color
  } else if (type === 1) {
    // Decoded only to get past it, as the length of packed rows shows up on the way. It still
    // counts against the budget for decoded bytes.
    readPixels(reader, readPicturePixmap(picture, false), true)
    picture.unsupportedOpcodes.add(opcode)
  } else {
    throw new PptError('PICT_PATTERN', 'Unsupported QuickDraw pixel pattern')
  }
}

const moveOrigin = (picture: Picture) => {
  // The horizontal part comes first. Moves add up and apply to the elements after this one,
  // through the transform that `draw` writes.
  const dx = picture.reader.i16()
  picture.origin = offsetBy(picture.origin, dx, picture.reader.i16())
  picture.warnings.add('PICT_ORIGIN_APPROXIMATION')
}

const EXTENDED_HEADER = -2

/** Pictures finer than 72 dots to the inch name the area that they draw in; it is larger than their frame. */
const readHeader = (picture: Picture) => {
  // Reads 24 bytes in all (2 + 10 + 8 + 4), whatever the version says, so the next opcode is found
  // in either case.
  const { reader } = picture
  const version = reader.i16()
  reader.skip(10)
  const area = reader.rectangle()
  reader.skip(4)
  if (version === EXTENDED_HEADER && area.width > 0 && area.height > 0) picture.viewBox = area
}

type Run = (picture: Picture, opcode: number) => void

/**
 * Makes a handler for an opcode with operands of a fixed length that have no effect on the drawing
 * here; the opcode is reported.
 */
const skipUnsupported =
  (length: number): Run =>
  ({ reader, unsupportedOpcodes }, opcode) => {
    reader.skip(length)
    unsupportedOpcodes.add(opcode)
  }

/**
 * Without a length there is no telling where the next opcode starts, so the conversion ends here
 * instead of reading operands as operations.
 */
const hasUnknownLength: Run = ({ reader }, opcode) => {
  const name = `0x${opcode.toString(16)}`
  throw new PptError('PICT_OPCODE', `PICT opcode ${name} has no safely known length`, reader.position)
}

/**
 * Numbers that are not in the table turn to black.
 */
const legacyColor = ({ reader }: Picture) => LEGACY_COLORS[reader.u32()] ?? 0

/**
 * Handlers for single opcodes. `run` looks here first and sends the rest by range to shapes,
 * polygons, regions or skipReserved. A handler has to consume exactly the operands of its opcode,
 * or all that follows is misread.
 */
const OPCODES = new Map<number, Run>([
  [0x00, () => {}],
  [
    0x01,
    picture => {
      picture.clipId = defineClip(picture, 'clip', readPictureRegion(picture))
    },
  ],
  [0x02, ({ reader, patterns }) => (patterns.background = reader.bytes(8))],
  [0x03, picture => (picture.fontFamily = FONTS[picture.reader.u16()] ?? 'Arial')],
  [0x04, picture => (picture.face = picture.reader.u8())],
  [0x05, skipUnsupported(2)],
  [0x06, skipUnsupported(4)],
  [0x07, picture => (picture.penSize = picture.reader.point())],
  [0x08, picture => (picture.penMode = picture.reader.u16())],
  [0x09, ({ reader, patterns }) => (patterns.pen = reader.bytes(8))],
  [0x0a, ({ reader, patterns }) => (patterns.fill = reader.bytes(8))],
  [0x0b, picture => (picture.ovalSize = picture.reader.point())],
  [0x0c, moveOrigin],
  [0x0d, picture => (picture.fontSize = picture.reader.u16())],
  [0x0e, picture => (picture.foreground = legacyColor(picture))],
  [0x0f, picture => (picture.background = legacyColor(picture))],
  [0x10, skipUnsupported(8)],
  [0x11, hasUnknownLength],
  [0x12, readPixelPattern],
  [0x13, readPixelPattern],
  [0x14, readPixelPattern],
  [0x15, skipUnsupported(2)],
  [0x16, skipUnsupported(2)],
  [0x17, hasUnknownLength],
  [0x18, hasUnknownLength],
  [0x19, hasUnknownLength],
  [0x1a, picture => (picture.foreground = picture.reader.color())],
  [0x1b, picture => (picture.background = picture.reader.color())],
  [0x1c, () => {}],
  [0x1d, skipUnsupported(6)],
  [0x1e, () => {}],
  [0x1f, skipUnsupported(6)],
  [0x20, picture => drawLine(picture, picture.reader.point(), picture.reader.point())],
  [0x21, picture => drawLine(picture, picture.penLocation, picture.reader.point())],
  [
    0x22,
    picture => {
      // Read ahead of the call, because the offset counts from this point.
      const from = picture.reader.point()
      drawLine(picture, from, readShortOffset(picture, from))
    },
  ],
  [0x23, picture => drawLine(picture, picture.penLocation, readShortOffset(picture, picture.penLocation))],
  [0x28, picture => drawText(picture, picture.reader.point())],
  [0x29, picture => drawText(picture, offsetBy(picture.textLocation, picture.reader.u8(), 0))],
  [0x2a, picture => drawText(picture, offsetBy(picture.textLocation, 0, picture.reader.u8()))],
  [0x2b, picture => drawText(picture, offsetBy(picture.textLocation, picture.reader.u8(), picture.reader.u8()))],
  [0x2c, readFontName],
  [0x90, drawBitmap],
  [0x91, drawBitmap],
  [0x98, drawBitmap],
  [0x99, drawBitmap],
  [0x9a, drawBitmap],
  [0x9b, drawBitmap],
  [0x0c00, readHeader],
])

/** Passes over an opcode that draws nothing here, by the length that its number implies. */
const skipReserved = ({ reader, unsupportedOpcodes }: Picture, opcode: number) => {
  // Only these four are reported; the others are passed over silently.
  if ([0x2d, 0x2e, 0x8200, 0x8201].includes(opcode)) unsupportedOpcodes.add(opcode)
  // These have no operands at all.
  if ((opcode >= 0xb0 && opcode <= 0xcf) || (opcode >= 0x8000 && opcode <= 0x80ff)) return
  // The high byte counts words: 0x0300 is followed by 6 bytes. The test below for 0xd0 relies on
  // this range being dealt with already.
  if (opcode >= 0x0100 && opcode <= 0x7fff) reader.skip((opcode >> 8) * 2)
  else if (opcode >= 0xd0) reader.skip(reader.u32())
  else if (opcode === 0xa0) reader.skip(2)
  else {
    // What is left has a word with its length in front; 0xa1 has two more bytes before that word.
    if (opcode === 0xa1) reader.skip(2)
    reader.skip(reader.u16())
  }
}

const run = (picture: Picture, opcode: number) => {
  const known = OPCODES.get(opcode)
  if (known) known(picture, opcode)
  else if (opcode >= 0x30 && opcode <= 0x6f) drawShape(picture, opcode)
  else if (opcode >= 0x70 && opcode <= 0x7f) drawPolygon(picture, opcode)
  else if (opcode >= 0x80 && opcode <= 0x8f) drawRegion(picture, opcode)
  else skipReserved(picture, opcode)
}

/** The version of the picture that starts there, or 0 when none does. */
const versionAt = (bytes: Uint8Array, start: number) => {
  // The version follows a size word and a frame of 8 bytes. In data too short for it the parts are
  // undefined and match neither version.
  const [first, second, third, fourth] = bytes.subarray(start + 10, start + 14)
  if (first === 0 && second === 0x11 && third === 0x02 && fourth === 0xff) return 2
  return first === 0x11 && second === 0x01 ? 1 : 0
}

const PREAMBLE = 512
const END_OF_PICTURE = 0xff

/**
 * Converts a QuickDraw picture, with or without the 512 bytes that its files begin with, to an SVG that is shown as an
 * image. Throws a PptError for damaged data and exhausted limits.
 */
export const pictToSvg = (bytes: Uint8Array, options: PictOptions = {}): ConvertedPict => {
  const limits = {
    maxOutputBytes: options.maxOutputBytes ?? DEFAULT_RASTER_BYTES,
    maxDecodedBytes: options.maxDecodedBytes ?? DEFAULT_RASTER_BYTES,
    maxRecords: options.maxRecords ?? 200_000,
  }
  if (!Object.values(limits).every(limit => Number.isSafeInteger(limit) && limit > 0)) {
    throw new PptError('INVALID_LIMIT', 'Invalid PICT resource limit')
  }
  // The bare picture is tried first. A result of 0 counts as not found, so `find` goes on to the
  // offset behind the preamble.
  const start = [0, PREAMBLE].find(offset => versionAt(bytes, offset))
  if (start === undefined) throw new PptError('PICT_HEADER', 'PICT version header is missing')
  const version = versionAt(bytes, start)
  // Starts behind the size word, which is not used.
  const reader = new PictReader(bytes, start + 2)
  const frame = reader.rectangle()
  if (frame.width <= 0 || frame.height <= 0) throw new PptError('PICT_SIZE', 'Invalid PICT frame')
  // The version takes 2 bytes in version 1 (0x11, 0x01) and 4 in version 2.
  reader.skip(version * 2)

  const picture: Picture = {
    reader,
    limits,
    viewBox: frame,
    nodes: new Utf8Writer(),
    openGroup: '',
    defs: new Utf8Writer(),
    definitionCount: 0,
    decodedBytes: 0,
    regionLength: 0,
    unsupportedOpcodes: new Set(),
    warnings: new Set(),
    foreground: 0x000000,
    background: 0xffffff,
    penSize: { x: 1, y: 1 },
    ovalSize: { x: 16, y: 16 },
    penLocation: { x: 0, y: 0 },
    textLocation: { x: 0, y: 0 },
    origin: { x: 0, y: 0 },
    fontFamily: 'Arial',
    fontSize: 12,
    face: 0,
    penMode: 8,
    patterns: {},
    clipId: '',
    rectangles: new Map(),
    polygon: [],
    region: '',
  }
  for (let count = 1; ; count++) {
    // Every operation of version 2 starts at an even distance.
    if (version === 2 && (reader.position - start) % 2 && !reader.isAtEnd) reader.skip(1)
    // Data that merely stops is an error; the loop is left in the regular way only by the end
    // opcode, and bytes after that are ignored.
    if (reader.isAtEnd) throw new PptError('PICT_END', 'PICT end-of-picture opcode is missing')
    // Checked before the opcode is read, so the end opcode needs a place in the budget, too.
    if (count > limits.maxRecords) {
      throw new PptError('LIMIT_RECORDS', 'PICT operation count exceeds its configured budget')
    }
    const opcode = version === 2 ? reader.u16() : reader.u8()
    if (opcode === END_OF_PICTURE) break
    run(picture, opcode)
  }

  // Taken after the loop, since a header operation may have replaced the frame as the visible
  // area.
  const { viewBox } = picture
  const head =
    '<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"' +
    ` width="${frame.width}" height="${frame.height}"` +
    ` viewBox="${viewBox.x} ${viewBox.y} ${viewBox.width} ${viewBox.height}"><defs>`
  const svg = joinUtf8(head, picture.defs, '</defs>', picture.nodes, picture.openGroup && '</g>', '</svg>')
  // The running checks left out the head and the closing tags, so the whole is measured once more.
  if (svg.length > limits.maxOutputBytes) {
    throw new PptError('LIMIT_ASSETS', 'PICT SVG exceeds the configured byte budget')
  }
  return {
    bytes: svg,
    mimeType: 'image/svg+xml',
    width: frame.width,
    height: frame.height,
    unsupportedOpcodes: [...picture.unsupportedOpcodes],
    warnings: [...picture.warnings],
  }
}
