let count = 0

/** A name that nothing else in any document has. */
export const nextId = (prefix: string) => `${prefix}-${++count}`
