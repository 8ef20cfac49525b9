/** Makes a record for names that come from a document: it holds its own rows and nothing that all objects have. */
export const lookup = <Value>(rows: Record<string, Value>): Record<string, Value> =>
  Object.assign(Object.create(null), rows)
