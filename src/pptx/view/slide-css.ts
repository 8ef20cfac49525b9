// Which CSS of a slide may enter the page.

const localReference = /^#[\w.:-]+$/
const imageData = /^data:image\/[a-z\d.+-]+;base64,[a-z\d+/=\s]*$/i

/** Whether an address needs no request: a part of the page, a picture that it made, or one that it carries along. */
export const isEmbedded = (address: string) => {
  const text = address.trim()
  return localReference.test(text) || /^blob:/i.test(text) || imageData.test(text)
}

const forbidden =
  /\b(?:expression|image|image-set|paint|var)\s*\(|\b(?:java|vb)script\s*:|(?<!-)\bbehavior\s*:|-moz-binding|\\/i

/** Whether a value, or a text of declarations, runs nothing and loads nothing. */
export const isSafeCssValue = (css: string) => {
  const text = css.trim()
  if (!/[(\\:]|-moz-binding/i.test(text)) return true
  let safe = true
  const rest = text.replace(/url\(([^()]*)\)/gi, (_, address: string) => {
    safe &&= isEmbedded(address.trim().replace(/^(['"])(.*)\1$/s, '$2'))
    return ''
  })
  return safe && !forbidden.test(rest) && !/url\s*\(/i.test(rest)
}

const isAllowed = (name: string, value: string) =>
  !name.startsWith('--') &&
  name !== 'behavior' &&
  name !== '-moz-binding' &&
  !(name === 'position' && /^\s*(?:fixed|sticky)\s*$/i.test(value)) &&
  isSafeCssValue(value)

/**
 * Keeps the declarations that may enter the page, in the web view's own writing. Slides repeat themselves, so answers are
 * remembered as long as the function is.
 */
export const createStyleSanitizer = (page: Document) => {
  const scratch = page.createElement('span').style
  const known = new Map<string, string>()
  return (declarations: string) => {
    const answer = known.get(declarations)
    if (answer !== undefined) return answer
    scratch.cssText = declarations
    for (const name of [...scratch]) {
      if (!isAllowed(name, scratch.getPropertyValue(name))) scratch.removeProperty(name)
    }
    const cleaned = scratch.cssText
    known.set(declarations, cleaned)
    return cleaned
  }
}

const rule = /\s*(\.(?:_css_|_svg_css_|_tbl_cell_css_)[\w-]+)\s*\{([^{}]*)\}/y

/** The worker's classes, confined to the slides. A sheet that holds anything else is refused as a whole. */
export const scopeGlobalCss = (css: string, sanitizeStyle: (declarations: string) => string) => {
  const rules: string[] = []
  rule.lastIndex = 0
  let end = 0
  for (let found = rule.exec(css); found; found = rule.exec(css)) {
    end = rule.lastIndex
    const declarations = sanitizeStyle(found[2])
    if (declarations) rules.push(`.korvel-pptx-content ${found[1]} { ${declarations} }`)
  }
  return css.slice(end).trim() ? '' : rules.join('\n')
}
