// The patterns of the format, each a tile of 8 by 8 dots.

/** Two hexadecimal digits for each row; a set bit is a dot of the foreground. */
const table = `
  horz ff00000000000000 vert 8080808080808080 ltHorz ff000000ff000000 ltVert 8888888888888888
  dkHorz ffff0000ffff0000 dkVert cccccccccccccccc narHorz ff00ff00ff00ff00 narVert aaaaaaaaaaaaaaaa
  dashHorz f00000000f000000 dashVert 8080808008080808 cross ff80808080808080 dnDiag 8040201008040201
  upDiag 0102040810204080 ltDnDiag 8844221188442211 ltUpDiag 1122448811224488 dkDnDiag cc663399cc663399
  dkUpDiag 3366cc993366cc99 wdDnDiag c1e070381c0e0783 wdUpDiag 83070e1c3870e0c1 dashDnDiag 0000221188440000
  dashUpDiag 0000448811220000 diagCross 8142241818244281 smCheck cccc3333cccc3333 lgCheck f0f0f0f00f0f0f0f
  smGrid ff888888ff888888 lgGrid ff80808080808080 dotGrid aa00800080008000 smConfetti 8008400210012004
  lgConfetti b130c1d91b830c8d horzBrick ff808080ff080808 diagBrick 0102040818244281 solidDmnd 10387cfe7c381000
  openDmnd 8244281028448201 dotDmnd 8000220008002200 plaid aa55aa55f0f0f0f0 sphere 77898f8f7798f8f8
  weave 8854224588502215 divot 0010081000800180 shingle 038448300c020101 wave 001825c0001825c0
  trellis ff66ff99ff66ff99 zigZag 8142241881422418
`

const words = table.trim().split(/\s+/)
const patterns = new Map<string, string>()
for (let at = 0; at < words.length; at += 2) patterns.set(words[at], words[at + 1])

/** The order in which the dots of a percentage pattern are set: each step spreads them as evenly as it can. */
const orderOf = (x: number, y: number) => {
  let order = 0
  for (let bit = 0; bit < 3; bit++) {
    const [column, row] = [(x >> bit) & 1, (y >> bit) & 1]
    order = order * 4 + ((column ^ row) * 2 + row)
  }
  return order
}

const isDot = (preset: string) => {
  const [, percent] = /^pct(\d+)$/.exec(preset) ?? []
  if (percent) return (x: number, y: number) => orderOf(x, y) < (Number(percent) / 100) * 64
  const rows = patterns.get(preset) ?? ''
  return (x: number, y: number) => ((Number.parseInt(rows.slice(y * 2, y * 2 + 2), 16) >> (7 - x)) & 1) === 1
}

/** One tile of a pattern as an SVG document. An unknown pattern is plain background. */
export const patternPicture = (preset: string, foreground: string, background: string) => {
  const hasDot = isDot(preset)
  let dots = ''
  for (let y = 0; y < 8; y++) for (let x = 0; x < 8; x++) if (hasDot(x, y)) dots += `M${x} ${y}h1v1h-1z`
  return `<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8" shape-rendering="crispEdges"><path fill="${background}" d="M0 0h8v8H0z"/><path fill="${foreground}" d="${dots}"/></svg>`
}
