/** The members of a record that have a value. */
export const defined = <Value extends object>(value: Value) =>
  Object.fromEntries(Object.entries(value).filter(([, member]) => member !== undefined)) as {
    [Key in keyof Value]: Exclude<Value[Key], undefined>
  }

/** Makes a record for names that come from a document: it holds its own rows and nothing that all objects have. */
export const lookup = <Value>(rows: Record<string, Value>): Record<string, Value> =>
  Object.assign(Object.create(null), rows)
