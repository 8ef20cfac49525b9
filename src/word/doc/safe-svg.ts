// Drawings that we made of metafiles hold text of their document. Before they show, they are checked as if others had
// written them.

const isSvg = /^\s*(?:<\?xml[\s\S]*?\?>\s*)?<svg[\s>]/i

const refused = [
  /<\/?(?:script|style|foreignobject|iframe|object|embed|form|link)\b/i,
  /<!(?:doctype|entity)/i,
  /[\s"'/]on[a-z]+\s*=/i,
  /\\|\/\*|@import/i,
  /url\(\s*(?!(["']?)#[\w.:-]+\1\s*\))/i,
]

/** Another part of the drawing, or a picture that it carries. */
const ownAddress = /^\s*(?:#[\w.:-]+|data:image\/(?:avif|bmp|gif|jpeg|png|webp|x-icon);base64,[a-z\d+/=\s]*)$/i

const addresses = /\s(?:xlink:href|href|src)\s*=\s*(?:"([^"]*)"|'([^']*)')/gi

/** Whether a drawing runs nothing and loads nothing. */
export const isSafeSvg = (svg: string) =>
  isSvg.test(svg) &&
  !refused.some(pattern => pattern.test(svg)) &&
  [...svg.matchAll(addresses)].every(([, double, single]) => ownAddress.test(double ?? single))
