// Files that a document carries and readers may save.

const unsafeTypes =
  /^(?:text\/html|application\/xml|image\/svg\+xml|(?:text|application)\/(?:x-)?(?:java|ecma|j|live)script.*|.*\+xml)$/

/** Whether a file of this type does nothing by itself once it is opened. */
export const isSafeDownload = (type: string) => !unsafeTypes.test(type.trim().toLowerCase())

/** The data URL of a file that readers may save; undefined for anything else. */
export const safeDownloadDataUrl = (value: unknown) => {
  const url = String(value ?? '').trim()
  const [start = '', type = ''] = /^data:([^;,]*);base64,/i.exec(url) ?? []
  return start && isSafeDownload(type) && /^[a-z\d+/=\s]*$/i.test(url.slice(start.length)) ? url : undefined
}
