import { type LocaleOptions, translate } from '../../locales'
import { type DownloadSource, hasDownloadSource, outputFileName } from '../source/source'

const follow = (url: string, filename: string, target = '') => {
  const link = document.createElement('a')
  link.href = url
  link.download = filename
  link.target = target
  link.rel = 'noopener'
  link.style.display = 'none'
  document.body.appendChild(link)
  link.click()
  link.remove()
}

/** Starts the web view's download of a blob. */
export const saveBlobAs = (blob: Blob, filename: string) => {
  const url = URL.createObjectURL(blob)
  follow(url, filename)
  // The web view may only read the blob after the click has returned.
  setTimeout(() => URL.revokeObjectURL(url), 4000)
}

interface OriginalDownload {
  source: DownloadSource
  filename?: string
  guard?(): Promise<boolean> | boolean
  options?: LocaleOptions
}

/** Saves a document as it was opened; false when the guard refuses. */
export const downloadOriginalSource = async ({ source, filename, guard, options }: OriginalDownload) => {
  if (!hasDownloadSource(source)) throw new Error(translate(options, 'error.noDownloadSource'))
  if (guard && !(await guard())) return false
  const { buffer, file, url, mimeType } = source
  const name = outputFileName({ filename, source, fallback: 'preview.bin' })
  if (buffer && (buffer.byteLength || !(file || url))) {
    saveBlobAs(new Blob([buffer], { type: mimeType || file?.type || 'application/octet-stream' }), name)
  } else if (file && (file.size || !url)) saveBlobAs(file, name)
  // What comes from another origin may be shown instead of saved, and then not in place of the page.
  else follow(url!, name, '_blank')
  return true
}
