// The fonts that most office documents are written in, which phones lack: others of the very same widths stand in for
// them, so that lines, slides and columns end where they did for the author.

const folder = '/office/vendor/fonts'

/** The files of a font and the characters in them; a page loads those that it uses. */
const files = {
  'cyrillic-ext': 'U+0460-052F,U+1C80-1C8A,U+20B4,U+2DE0-2DFF,U+A640-A69F,U+FE2E-FE2F',
  cyrillic: 'U+0301,U+0400-045F,U+0490-0491,U+04B0-04B1,U+2116',
  'greek-ext': 'U+1F00-1FFF',
  greek: 'U+0370-0377,U+037A-037F,U+0384-038A,U+038C,U+038E-03A1,U+03A3-03FF',
  vietnamese:
    'U+0102-0103,U+0110-0111,U+0128-0129,U+0168-0169,U+01A0-01A1,U+01AF-01B0,U+0300-0301,U+0303-0304,U+0308-0309,' +
    'U+0323,U+0329,U+1EA0-1EF9,U+20AB',
  'latin-ext':
    'U+0100-02BA,U+02BD-02C5,U+02C7-02CC,U+02CE-02D7,U+02DD-02FF,U+0304,U+0308,U+0329,U+1D00-1DBF,U+1E00-1E9F,' +
    'U+1EF2-1EFF,U+2020,U+20A0-20AB,U+20AD-20C0,U+2113,U+2C60-2C7F,U+A720-A7FF',
  latin:
    'U+0000-00FF,U+0131,U+0152-0153,U+02BB-02BC,U+02C6,U+02DA,U+02DC,U+0304,U+0308,U+0329,U+2000-206F,U+20AC,U+2122,' +
    'U+2191,U+2193,U+2212,U+2215,U+FEFF,U+FFFD',
}

type FileName = keyof typeof files

const allFiles = Object.keys(files) as FileName[]
const standIns: [family: string, font: string, files: FileName[]][] = [
  ['Calibri', 'carlito', allFiles],
  ['Calibri Light', 'carlito', allFiles],
  ['Cambria', 'caladea', ['latin-ext', 'latin']],
]

const looks = [
  { local: '', weight: 400, style: 'normal' },
  { local: ' Bold', weight: 700, style: 'normal' },
  { local: ' Italic', weight: 400, style: 'italic' },
  { local: ' Bold Italic', weight: 700, style: 'italic' },
]

/** A device that has the font shows its own. */
const rules = () =>
  standIns.flatMap(([family, font, names]) =>
    looks.flatMap(({ local, weight, style }) =>
      names.map(
        name =>
          `@font-face{font-family:"${family}";font-weight:${weight};font-style:${style};font-display:block;` +
          `src:local("${family}${local}"),url(${folder}/${font}-${name}-${weight}-${style}.woff2) format("woff2");` +
          `unicode-range:${files[name]}}`,
      ),
    ),
  )

/** Offers the fonts to whatever may name them, and loads what nearly every office document takes of them. */
export const provideOfficeFonts = (documentName: string) => {
  if (/\.(?:pdf|csv|tsv)$/i.test(documentName)) return
  const style = document.createElement('style')
  style.textContent = rules().join('\n')
  document.head.append(style)
  for (const weight of [400, 700]) document.fonts.load(`${weight} 16px Calibri`).catch(() => {})
}
