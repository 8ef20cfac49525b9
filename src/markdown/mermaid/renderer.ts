import type { InitializeConfig, Mermaid } from 'mermaid'
import { themeVariables } from './theme'

/** Set by the renderer's own script, which the page loads first. */
declare const mermaid: Mermaid

const longestSource = 100_000

const settings: InitializeConfig = {
  startOnLoad: false,
  securityLevel: 'strict',
  theme: 'base',
  // As wide as the stage, which the renderer does not measure for these.
  gantt: { useWidth: 1000 },
  // Colours as values: older web views know no relative colours, in which the renderer states them otherwise.
  output: { cssVariables: false },
  maxTextSize: longestSource,
  maxEdges: 500,
  suppressErrorRendering: true,
  secure: [
    'securityLevel',
    'startOnLoad',
    'maxTextSize',
    'maxEdges',
    'suppressErrorRendering',
    'theme',
    'themeVariables',
    'htmlLabels',
    'flowchart',
    'gantt',
  ],
}

/** Refuses what can't be a diagram, and any configuration in the source, which belongs to the page alone. */
function checkSource(source: unknown): asserts source is string {
  if (typeof source !== 'string' || source.length > longestSource) {
    throw new Error('源码为空或超过 100000 字符限制。')
  }
  if (!source.trim()) throw new Error('图表源码为空。')
  if (/%%\s*\{/.test(source) || /^\s*---/.test(source)) {
    throw new Error('预览不支持源码中的配置指令，请移除配置后重试。')
  }
}

/** The palette that the renderer has been given. */
let configuredDark: boolean | undefined

/** Gives the renderer the page's settings, unless it has them: with new ones it begins everything anew. */
const configure = (isDark: boolean) => {
  if (configuredDark === isDark) return
  mermaid.initialize({ ...settings, themeVariables: themeVariables(isDark) })
  configuredDark = isDark
}

/** The links of a diagram lead nowhere here, but they hold the nodes that were given them. */
const withoutLinks = (svg: string) => svg.replace(/<\/?a(?:\s(?:"[^"]*"|[^">])*)?>/g, '')

/** Draws a source out of sight, in the dark or the light palette, and answers the SVG's text. */
export const draw = async (source: unknown, isDark: boolean, id: string) => {
  checkSource(source)
  if (typeof mermaid === 'undefined') throw new Error('本地 Mermaid 引擎加载失败。')
  configure(isDark)
  const stage = document.createElement('div')
  stage.className = 'render-stage'
  document.body.append(stage)
  try {
    const { svg } = await mermaid.render(id, source, stage)
    return withoutLinks(svg)
  } finally {
    stage.remove()
  }
}
