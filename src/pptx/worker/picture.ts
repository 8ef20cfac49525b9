// Pictures, and videos and sounds behind their pictures.

import { presetShapes } from '../../codecs/drawing/preset-shapes'
import { customGeometry, presetGeometry, threeDecimals } from '../../codecs/drawing/shape-geometry'
import { escapeHtml } from '../../codecs/text/escape'
import { frameShadowCss } from './effects'
import { type Area, findPicture, pictureArea } from './fill'
import { readLine } from './line'
import { identityOf } from './non-visual'
import { pictureEffectsCss, readPictureEffects } from './picture-effects'
import { bufferOf, fileExtension, largestMedia, mimeTypeOf } from './picture-store'
import { findPlaceholder } from './placeholders'
import { type Frame, frameCss, readFrame, transformCss } from './placement'
import type { MediaEntry, Scene } from './scene'
import { drawShape } from './shape'
import { childOf, firstOf, type XmlElement } from './xml'

/**
 * Area is in percent of the frame, and a cropped picture has one that reaches beyond it: left -25
 * and width 150 start the image a quarter of the frame's width before its left edge.
 */
const areaCss = ({ left, top, width, height }: Area) =>
  `left:${threeDecimals(left)}%;top:${threeDecimals(top)}%;width:${threeDecimals(width)}%;height:${threeDecimals(height)}%;`

/** Shows only what lies inside an outline. */
const clippedPicture = (url: string, paths: string[], area: Area, frame: Frame, effects: string, id: string) => {
  // The same area in pixels, since the drawing has the frame's size in pixels: in a frame 200
  // wide, left -25 and width 150 become x -50 and width 300.
  const [x, y, width, height] = [
    (area.left / 100) * frame.width,
    (area.top / 100) * frame.height,
    (area.width / 100) * frame.width,
    (area.height / 100) * frame.height,
  ].map(threeDecimals)
  const size = `width='${threeDecimals(frame.width)}' height='${threeDecimals(frame.height)}'`
  // A clip path shows the union of its children, so several outlines add up, while evenodd keeps
  // the holes within a single one.
  const clip = `<clipPath id='${id}'>${paths.map(d => `<path d='${d}' clip-rule='evenodd'/>`).join('')}</clipPath>`
  // Without preserveAspectRatio='none' the image would keep its proportions and leave part of the
  // area empty.
  return `<svg class='drawing' ${size}><defs>${clip}</defs><g clip-path='url(#${id})'><image href='${url}' x='${x}' y='${y}' width='${width}' height='${height}' preserveAspectRatio='none' style='${effects}'/></g></svg>`
}

const drawPicture = (url: string, picture: XmlElement, frame: Frame, scene: Scene) => {
  const blipFill = childOf(picture, 'p:blipFill')
  const properties = childOf(picture, 'p:spPr')
  const area = pictureArea(blipFill)
  const effects = readPictureEffects(childOf(blipFill, 'a:blip'), scene)
  const look = pictureEffectsCss(effects)
  const custom = childOf(properties, 'a:custGeom')
  const preset = childOf(properties, 'a:prstGeom')
  // A plain rectangle needs no clip and takes the simpler way below. A preset without a name comes
  // in here too and is drawn as "rect".
  if (custom || (preset && preset.attributes.prst !== 'rect')) {
    const { width, height } = frame
    const { outlines } = custom
      ? customGeometry(custom, width, height)
      : presetGeometry(presetShapes, preset!.attributes.prst ?? 'rect', width, height, preset)
    // Outlines without fill are mere strokes and enclose nothing of the picture. If no others
    // remain, the picture is shown unclipped, because an empty clip path would hide it altogether.
    const paths = outlines.filter(({ fill }) => fill !== 'none').map(({ d }) => d)
    if (paths.length)
      return (
        effects.definitions + clippedPicture(url, paths, area, frame, look, `pptx-clip-${scene.context.deck.nextId()}`)
      )
  }
  return `${effects.definitions}<div class='pptx-picture'><img src='${url}' alt='${escapeHtml(identityOf(picture).descr ?? '')}' style='${areaCss(area)}${look}'/></div>`
}

/**
 * Extensions for each kind of player. An ogg file may be either, so the element that links to it
 * decides.
 */
const playable = { video: ['mp4', 'webm', 'ogg'], audio: ['mp3', 'wav', 'ogg'] }

/** The video or sound that a picture stands for, read from the package; undefined for one that can't be played here. */
const readMedia = (picture: XmlElement, { part, context }: Scene): MediaEntry | undefined => {
  const { deck, number } = context
  const properties = childOf(picture, 'p:nvPicPr', 'p:nvPr')
  for (const kind of ['video', 'audio'] as const) {
    const link = childOf(properties, `a:${kind}File`)?.attributes['r:link']
    const entry = part.relationships.get(link ?? '')
    const extension = fileExtension(entry?.target ?? '')
    // An external target, an extension that the kind can't play or, below, missing bytes don't end
    // the search: a video that fails still leaves the sound to be tried.
    if (!entry || entry.isExternal || !playable[kind].includes(extension)) continue
    const bytes = deck.archive.bytes(entry.target, largestMedia)
    if (!bytes) continue
    // The id joins number, picture and kind, as in "pptx-media-3-7-video". The counter is used
    // only for a picture without an id.
    const id = identityOf(picture).id ?? String(deck.nextId())
    // The table of types knows ogg as video only, so for this extension the type is made from the
    // kind: a sound becomes audio/ogg.
    return {
      id: `pptx-media-${number}-${id}-${kind}`,
      kind,
      mimeType: extension === 'ogg' ? `${kind}/ogg` : mimeTypeOf(extension),
      buffer: bufferOf(bytes),
    }
  }
  return undefined
}

/** Controls need more room than the small icon that stands for a sound. */
const soundFrame = (frame: Frame): Frame => ({
  ...frame,
  width: Math.max(frame.width, 300),
  height: Math.max(frame.height, 54),
})

/**
 * The tag has no source, only the id of the entry in `deck.media` that holds the bytes. The poster
 * is left out for sounds, as an audio element has no such attribute.
 */
const drawPlayer = ({ id, kind }: MediaEntry, url: string | undefined) => {
  const poster = url ? ` poster='${url}'` : ''
  const attributes = `data-pptx-media-id='${escapeHtml(id)}' controls preload='metadata' style='width:100%;height:100%'`
  return `<${kind} ${attributes}${kind === 'video' ? poster : ''}></${kind}>`
}

/** A picture; where it stands for a video or sound that can be played, its player. */
export const renderPicture = (picture: XmlElement, scene: Scene): string => {
  const { deck } = scene.context
  const properties = childOf(picture, 'p:spPr')
  const models = findPlaceholder(picture, scene.context)?.models ?? []
  // The picture's own frame comes first, then that of the layout's shape, then the master's.
  // Without any there is no place to draw at.
  const frame = firstOf([picture, ...models], source => readFrame(childOf(source, 'p:spPr', 'a:xfrm'), scene.group))
  if (!frame) return ''
  const url = findPicture(childOf(picture, 'p:blipFill', 'a:blip'), scene)
  // Media is looked for before a missing address ends the method, so a video without a usable
  // picture still gets its player, just without a poster.
  const media = deck.playsMedia ? readMedia(picture, scene) : undefined
  if (media) {
    deck.media.push(media)
    // A sound's icon of 40 by 40 grows to 300 by 54 from the same top left corner; larger frames
    // keep their size.
    const place = media.kind === 'audio' ? soundFrame(frame) : frame
    return `<div class='block' style='${frameCss(place)}'>${drawPlayer(media, url)}</div>`
  }
  if (!url) return ''
  const line = readLine(childOf(properties, 'a:ln'), scene, childOf(picture, 'p:style', 'a:lnRef'))
  // The border follows the picture in the markup and so lies on top of it.
  const border = line ? drawShape([properties!], frame, { line, style: '' }, scene) : ''
  // The transform belongs to the block around both, so picture and border turn and flip together.
  const look = transformCss(frame) + frameShadowCss(picture, frame, scene)
  return `<div class='block' style='${frameCss(frame)}${look}'>${drawPicture(url, picture, frame, scene)}${border}</div>`
}
