/**
 * Gives the chart renderer its colours for a dark or a light display. Each palette holds one
 * colour per role, and a table maps each role to the renderer variables painted with it;
 * themeVariables picks a palette and spreads its few colours over those many names. Since both
 * palettes and the table are keyed by the same roles, the type checker refuses a role that one of
 * them lacks.
 */
type Role = 'text' | 'surface' | 'border' | 'line' | 'background' | 'secondarySurface'

const dark: Record<Role, string> = {
  text: '#e6e6e6',
  surface: '#28282a',
  border: '#77777c',
  line: '#a6a6ad',
  background: '#1c1c1e',
  secondarySurface: '#323236',
}

const light: Record<Role, string> = {
  text: '#202124',
  surface: '#f5f5f5',
  border: '#9b9ba1',
  line: '#66666e',
  background: '#fafafa',
  secondarySurface: '#ededf0',
}

/** What tells the parts of a chart from each other: strong colours, and pale ones for dark text upon them. */
const strongSeries = ['#3b78c4', '#b8622a', '#3f8f55', '#b0464e', '#7f5fc0', '#2a8f96', '#9a7d1f', '#b0508f']
const paleSeries = ['#7fb2f0', '#f5b07a', '#8fd0a0', '#f09a9a', '#bda5ea', '#7fd0d4', '#e8cf72', '#eca3cf']

/** The renderer's names for what each colour paints. */
const variables: Record<Role, string[]> = {
  text: [
    'primaryTextColor',
    'secondaryTextColor',
    'tertiaryTextColor',
    'textColor',
    'actorTextColor',
    'signalTextColor',
    'labelTextColor',
    'loopTextColor',
    'noteTextColor',
    'packetStartByteColor',
    'packetEndByteColor',
    'packetLabelColor',
    'packetTitleColor',
    'gitBranchLabel0',
  ],
  surface: [
    'primaryColor',
    'mainBkg',
    'actorBkg',
    'noteBkgColor',
    'activationBkgColor',
    'sectionBkgColor',
    'packetBlockFillColor',
  ],
  border: [
    'primaryBorderColor',
    'secondaryBorderColor',
    'tertiaryBorderColor',
    'nodeBorder',
    'clusterBorder',
    'actorBorder',
    'labelBoxBorderColor',
    'noteBorderColor',
    'activationBorderColor',
    'packetBlockStrokeColor',
  ],
  line: ['lineColor', 'actorLineColor', 'signalColor', 'gridColor'],
  background: [
    'background',
    'tertiaryColor',
    'clusterBkg',
    'edgeLabelBackground',
    'labelBoxBkgColor',
    'altSectionBkgColor',
    'sequenceNumberColor',
  ],
  secondarySurface: ['secondaryColor'],
}

/** The renderer's theme variables for the dark or the light palette. */
export const themeVariables = (isDark: boolean) => {
  const palette = isDark ? dark : light
  // Pairs of variable name and colour, flattened over the roles: in the dark palette 'border'
  // yields ['nodeBorder', '#77777c'] among others. A name listed under two roles would take the
  // colour of the later one.
  const colors = (Object.keys(variables) as Role[]).flatMap(role => variables[role].map(name => [name, palette[role]]))
  // The spread comes first, so the keys written out after it win over the same name in the table.
  return {
    ...Object.fromEntries(colors),
    seriesColorArray: isDark ? strongSeries : paleSeries,
    plotColorArray: strongSeries,
    darkMode: isDark,
    fontFamily: 'sans-serif',
    fontSize: '16px',
  }
}
