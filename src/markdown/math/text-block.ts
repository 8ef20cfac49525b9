import { content, restyle } from './content'
import { type FormulaCounts, startReports, stopReports } from './height-reports'
import { report, reportAction } from './host'
import { parseHostHtml } from './host-html'
import { isSource, isTypesetterLoaded, typeset } from './typesetter'

interface BlockOptions {
  bodySize: number
  /** What a line is higher than its text, in pixels. */
  lineSpacing: number
  color: string
  weight: string | number
  italic: boolean
  align: string
  /** Whether the text stands by itself and may not get too narrow. */
  block: boolean
  formulaSize: number
  /** The colour of the links that call the host. */
  link: string
}

interface Formula {
  source: unknown
  display: unknown
}

const longestHtml = 100_000
const mostFormulas = 128
const actionLinks = 'a[data-action]'

const styleText = ({ bodySize, lineSpacing, color, weight, italic, align, block }: BlockOptions) => {
  restyle(document.body, {
    fontSize: `${bodySize}px`,
    lineHeight: `${bodySize + lineSpacing}px`,
    color,
    fontWeight: String(weight),
    fontStyle: italic === true ? 'italic' : 'normal',
    textAlign: align,
  })
  restyle(content, { minWidth: block === true ? '280px' : '0' })
}

/** Typesets a formula into its placeholder, or shows its source there. Answers whether it was typeset. */
const fillPlaceholder = (placeholder: HTMLElement, source: string, display: boolean) => {
  try {
    typeset(source, display, placeholder)
    return true
  } catch {
    placeholder.textContent = display ? source : `$${source}$`
    placeholder.style.fontFamily = 'monospace'
    return false
  }
}

const fillPlaceholders = (formulas: Formula[], size: number) => {
  const counts: FormulaCounts = { rendered: 0, fallback: 0 }
  for (const [index, { source, display }] of formulas.entries()) {
    const placeholder = document.getElementById(`formula-${index}`)
    if (!placeholder || !isSource(source)) throw new RangeError(`Formula ${index} has no place or no bounded source`)
    placeholder.style.fontSize = `${size}px`
    counts[fillPlaceholder(placeholder, source, display === true) ? 'rendered' : 'fallback']++
  }
  return counts
}

/** Lays out a text with its formulas and keeps the host informed of its height; a block that can't be shown sends {}. */
export const vantorRenderMath = async (html: unknown, formulas: unknown, options: BlockOptions) => {
  try {
    if (typeof html !== 'string' || html.length > longestHtml) throw new RangeError('The HTML is no text, or too long')
    if (!Array.isArray(formulas) || formulas.length > mostFormulas) throw new RangeError('No such list of formulas')
    if (!isTypesetterLoaded) throw new Error('The typesetter is not loaded')
    stopReports()
    styleText(options)
    content.textContent = ''
    content.append(parseHostHtml(html))
    const counts = fillPlaceholders(formulas, options.formulaSize)
    for (const link of content.querySelectorAll<HTMLElement>(actionLinks)) link.style.color = options.link
    await document.fonts.ready
    startReports(counts)
  } catch {
    report({})
  }
}

/** Makes a tap on a link with a number call the host, and on any other action link nothing. */
export const followActionLinks = () =>
  content.addEventListener('click', event => {
    const link = (event.target as Element).closest(actionLinks)
    if (!link) return
    event.preventDefault()
    const action = link.getAttribute('data-action') ?? ''
    if (/^\d+$/.test(action) && Number.isSafeInteger(Number(action))) reportAction(Number(action))
  })
