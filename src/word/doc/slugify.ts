/** A name as it may stand in a class or in the name of a file. */
export const slugify = (name: string) =>
  name
    .toLowerCase()
    .replace(/[^a-z0-9\u4e00-\u9fa5]+/g, '-')
    .replace(/^-|-$/g, '') || 'item'
