/** No writing puts more on a letter. Some fonts take minutes to place thousands. */
const mostMarks = 30
const marks = new RegExp(`\\p{M}{${mostMarks}}`, 'gu')

/** The text without the accents and other marks that heap up on one letter. */
export const limitMarks = (text: string) => {
  if (text.length <= mostMarks) return text
  let end = -1
  return text.replace(marks, (found, start: number) => {
    const goesOn = start === end
    end = start + found.length
    return goesOn ? '' : found
  })
}
