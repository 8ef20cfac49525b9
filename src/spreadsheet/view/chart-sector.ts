interface Point {
  x: number
  y: number
}

/** The outline of a sector of a pie, or of a ring with a hole. Angles are degrees, clockwise from the top. */
export const buildSectorPath = (center: Point, radius: number, hole: number, start: number, sweep: number) => {
  const at = (angle: number, distance: number) => {
    const turn = ((angle - 90) * Math.PI) / 180
    return `${center.x + distance * Math.cos(turn)} ${center.y + distance * Math.sin(turn)}`
  }
  const arc = (size: number, isLarge: boolean, isClockwise: boolean, end: string) =>
    `A${size} ${size} 0 ${Number(isLarge)} ${Number(isClockwise)} ${end}`
  const end = start + sweep
  // An arc can't end where it began, so a whole circle takes two.
  if (sweep >= 360 - 1e-7) {
    const circle = (size: number, isClockwise: boolean) =>
      `M${at(start, size)}${arc(size, true, isClockwise, at(start + 180, size))}${arc(size, true, isClockwise, at(start, size))}Z`
    return circle(radius, false) + (hole ? circle(hole, true) : '')
  }
  const isLarge = sweep > 180
  if (!hole) return `M${center.x} ${center.y}L${at(end, radius)}${arc(radius, isLarge, false, at(start, radius))}Z`
  return (
    `M${at(end, radius)}${arc(radius, isLarge, false, at(start, radius))}` +
    `L${at(start, hole)}${arc(hole, isLarge, true, at(end, hole))}Z`
  )
}
