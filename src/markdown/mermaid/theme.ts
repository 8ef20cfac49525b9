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
  ],
  surface: ['primaryColor', 'mainBkg', 'actorBkg', 'noteBkgColor', 'activationBkgColor', 'sectionBkgColor'],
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
  ],
  line: ['lineColor', 'actorLineColor', 'signalColor', 'gridColor'],
  background: [
    'background',
    'tertiaryColor',
    'clusterBkg',
    'edgeLabelBackground',
    'labelBoxBkgColor',
    'altSectionBkgColor',
  ],
  secondarySurface: ['secondaryColor'],
}

/** The renderer's theme variables for the dark or the light palette. */
export const themeVariables = (isDark: boolean) => {
  const palette = isDark ? dark : light
  const colors = (Object.keys(variables) as Role[]).flatMap(role => variables[role].map(name => [name, palette[role]]))
  return { ...Object.fromEntries(colors), darkMode: isDark, fontFamily: 'sans-serif', fontSize: '16px' }
}
