/** Gives equal CSS one class. */
export interface ClassRules {
  classFor(css: string): string
  /** The rules that are new since the last call. */
  takeNew(): string
}

export const createClassRules = (prefix: string): ClassRules => {
  const classes = new Map<string, string>()
  let fresh = ''
  return {
    classFor(css) {
      const known = classes.get(css)
      if (known) return known
      const name = `${prefix}${classes.size}`
      classes.set(css, name)
      fresh += `.${name}{${css}}\n`
      return name
    },
    takeNew() {
      const rules = fresh
      fresh = ''
      return rules
    },
  }
}
