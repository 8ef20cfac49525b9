const entities: Record<string, string> = { '&': '&amp;', '"': '&quot;', '<': '&lt;', '>': '&gt;' }

/** Text for elements and for attributes in double quotes. */
export const escapeMarkup = (text: string) => text.replace(/[&"<>]/g, sign => entities[sign])

/**
 * Finds start tags, captured as such, and whole comments and styles, in which nothing is a tag whatever it looks like.
 */
export const tagPattern =
  /<!--[\s\S]*?-->|<style\b[\s\S]*?<\/style\s*>|(<[a-z][^"'>]*(?:(?:"[^"]*"|'[^']*')[^"'>]*)*>)/gi
