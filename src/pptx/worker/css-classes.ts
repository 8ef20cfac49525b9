// Declarations that many elements share are written once, as classes of the presentation's own sheet. The page accepts
// only such rules, so neither names nor declarations may hold braces.

export interface CssClasses {
  /** The class for these declarations, made when they are new. Names run on over all prefixes. */
  register(declarations: string, prefix?: string): string
  /** The rules registered since the last call. */
  takeNewRules(): string
}

export const createCssClasses = (): CssClasses => {
  const names = new Map<string, string>()
  let fresh = ''
  return {
    register(declarations, prefix = '_css_') {
      const known = names.get(declarations)
      if (known) return known
      const name = `${prefix}${names.size + 1}`
      names.set(declarations, name)
      fresh += ` .${name}{${declarations.replace(/[{}]/g, '')}}\n`
      return name
    },
    takeNewRules() {
      const rules = fresh
      fresh = ''
      return rules
    },
  }
}
