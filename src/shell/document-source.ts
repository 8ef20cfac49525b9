import type { DocumentSource } from '../viewer'

/** The document that props carry; undefined when they carry none. */
export const pickDocumentSource = (props: DocumentSource): DocumentSource | undefined => {
  const { url, file, buffer, filename, name, type, size } = props
  if (!url && !file && !buffer) return undefined
  return { url, file, buffer, filename: filename ?? name, name, type, size }
}

/** Props after an update. A document that comes takes the place of the one before, in whichever form that was given. */
export const mergeProps = <Props extends DocumentSource>(props: Props, patch: Partial<Props>): Props => {
  const isOther = patch.url || patch.file || patch.buffer
  return { ...props, ...(isOther && { url: undefined, file: undefined, buffer: undefined }), ...patch }
}

export const sameDocumentSource = (left: DocumentSource | undefined, right: DocumentSource | undefined) => {
  if (!left || !right) return left === right
  const keys = ['url', 'file', 'buffer', 'filename', 'name', 'type', 'size'] as const
  return keys.every(key => Object.is(left[key], right[key]))
}
