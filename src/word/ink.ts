// How light colours are, and what shows of them on dark pages. Colours are six hexadecimal digits without "#".

type Rgb = [red: number, green: number, blue: number]

export const toRgb = (color: string) => [0, 2, 4].map(at => Number.parseInt(color.slice(at, at + 2), 16)) as Rgb

const fromRgb = (channels: number[]) =>
  channels
    .map(channel =>
      Math.round(Math.max(0, Math.min(255, channel)))
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')

/** A colour between two others; 0 gives the first, 1 the second. */
export const mix = (from: string, to: string, share: number) => {
  const target = toRgb(to)
  return fromRgb(toRgb(from).map((channel, index) => channel + (target[index] - channel) * share))
}

/** How light a colour looks, from 0 to 1. */
export const lightness = (color: string) => {
  const [red, green, blue] = toRgb(color)
  return (red * 0.299 + green * 0.587 + blue * 0.114) / 255
}

export const darkPageText = 'E3E3E3'

/** A colour chosen for white paper, lightened until it can be seen on a dark page. Black is what text there is. */
export const onDarkPage = (color: string) => {
  if (Math.max(...toRgb(color)) < 48) return darkPageText
  let lighter = color
  for (let step = 1; step <= 9 && lightness(lighter) < 0.6; step++) lighter = mix(color, 'FFFFFF', step / 10)
  return lighter
}
