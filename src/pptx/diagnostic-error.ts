// How the worker and the page tell each other what went wrong.

type PptxErrorCode =
  | 'PPTX_FILE_EMPTY'
  | 'PPTX_FILE_TOO_LARGE'
  | 'PPTX_INVALID_ZIP'
  | 'PPTX_MISSING_CONTENT_TYPES'
  | 'PPTX_MISSING_PRESENTATION'
  | 'PPTX_NO_SLIDES'
  | 'PPTX_MISSING_SLIDE'
  | 'PPTX_SLIDE_RENDER_FAILED'
  | 'PPTX_NO_RENDERABLE_SLIDES'
  | 'PPTX_WORKER_FAILED'
  | 'PPTX_PARSE_FAILED'

/** A failure as a plain record, so that it can cross between threads. The page puts it into the reader's language. */
export interface PptxDiagnosticError {
  name: 'PptxDiagnosticError'
  code: PptxErrorCode
  /** The step that failed, such as "read-zip". */
  stage: string
  /** What the cause said, or a short fact. */
  detail: string
}

/** What anything that was thrown says, in one text. */
const diagnosticDetailText = (cause: unknown): string => {
  if (cause === undefined || cause === null) return ''
  if (typeof cause === 'string') return cause
  const { message } = cause as { message?: unknown }
  if (typeof message === 'string' && message) return message
  try {
    const json = JSON.stringify(cause)
    if (json && json !== '{}') return json
  } catch {
    // What has no JSON form still has a text form.
  }
  return String(cause)
}

export const createPptxDiagnosticError = (
  code: PptxErrorCode,
  stage: string,
  cause?: unknown,
): PptxDiagnosticError => ({
  name: 'PptxDiagnosticError',
  code,
  stage,
  detail: diagnosticDetailText(cause),
})

const isDiagnosticError = (value: unknown): value is PptxDiagnosticError =>
  (value as PptxDiagnosticError | null)?.name === 'PptxDiagnosticError'

/** Keeps a diagnostic as it is and wraps anything else. */
export const toDiagnosticError = (error: unknown, stage = 'parse'): PptxDiagnosticError =>
  isDiagnosticError(error) ? error : createPptxDiagnosticError('PPTX_PARSE_FAILED', stage, error)
