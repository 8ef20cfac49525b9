// Numbers that are too wide for their cell. A number that is cut off would be read as another one.

const toScientific = (value: number, digits: number) => {
  const [mantissa, exponent = ''] = value.toExponential(digits).split('e')
  return `${Number(mantissa)}E${exponent[0]}${exponent.slice(1).padStart(2, '0')}`
}

/** Shorter forms of a number without a format of its own, the most exact first. */
function* roundedForms(text: string) {
  const value = Number(text)
  if (!text.trim() || !Number.isFinite(value)) return
  const decimals = /\.(\d{1,20})$/.exec(text)?.[1] ?? ''
  for (let left = decimals.length - 1; left >= 0; left--) yield String(Number(value.toFixed(left)))
  for (let digits = 4; digits >= 0; digits--) yield toScientific(value, digits)
}

/**
 * What shows of a number for which there is no room: as many digits as fit where its format leaves that open, else a row
 * of signs that says there is a number.
 */
export const fitNumber = (text: string, isGeneral: boolean, fits: (text: string) => boolean) => {
  if (isGeneral) for (const form of roundedForms(text)) if (fits(form)) return form
  let signs = '#'
  while (signs.length < text.length && fits(`${signs}#`)) signs += '#'
  return signs
}
