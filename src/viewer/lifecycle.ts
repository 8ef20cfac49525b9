/*
 * Turns a document's source and a viewer's version into the plain objects that callers learn about
 * it from. One builder gathers the name, type, size and timing; the operation context is that same
 * result without its phase, plus an operation and a translated label. Nothing is kept between
 * calls.
 */
import { type MessageKey, translate } from '../locales'
import type { LifecyclePayload, OperationContext, OperationName, SourceDescriptor, ViewerOptions } from './contract'
import { displayFileName, extensionOfBaseName } from './source/source'

interface LifecycleMoment {
  phase: LifecyclePayload['phase']
  source: SourceDescriptor
  version: number
  startedAt?: number
  reason?: string
}

export const buildLifecyclePayload = ({
  phase,
  source,
  version,
  startedAt,
  reason,
}: LifecycleMoment): LifecyclePayload => {
  const { kind, filename, url, file, size } = source
  // A file without a name is left out altogether, and the source's own filename is used instead.
  const namedFile = file?.name ? file : undefined
  const timestamp = Date.now()
  // Optional facts are absent rather than undefined. A size or start of 0 still counts; a start at
  // 1000 read at 1250 gives a duration of 250.
  return {
    phase,
    type: extensionOfBaseName(filename),
    filename: namedFile ? displayFileName({ file: namedFile }) : filename,
    source: kind,
    ...(url && { url }),
    ...(namedFile && { file: namedFile }),
    ...(size !== undefined && { size }),
    version,
    timestamp,
    ...(startedAt !== undefined && { duration: timestamp - startedAt }),
    ...(reason !== undefined && { reason }),
  }
}

const operationLabels: Record<OperationName, MessageKey> = {
  download: 'operation.download',
  print: 'operation.print',
  'export-html': 'operation.exportHtml',
  'zoom-in': 'operation.zoomIn',
  'zoom-out': 'operation.zoomOut',
  'zoom-reset': 'operation.zoomReset',
}

/** What hooks and listeners learn of an operation before it runs. */
export const buildOperationContext = (
  operation: OperationName,
  source: SourceDescriptor,
  version: number,
  options: ViewerOptions,
): OperationContext => {
  // The builder demands a phase, so one is passed and dropped again here.
  const { phase: _phase, ...about } = buildLifecyclePayload({ phase: 'load-complete', source, version })
  return { ...about, operation, label: translate(options, operationLabels[operation]) }
}
