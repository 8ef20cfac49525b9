/**
 * What every codec throws about bad input; embedding pages know it by this name from the library for old presentations.
 * `code` is for programs, the message for people, `offset` the byte position that the thrower names.
 */
export class PptError extends Error {
  override readonly name = 'PptError'
  readonly code: string
  readonly offset: number | undefined

  constructor(code: string, message: string, offset?: number) {
    super(message)
    this.code = code
    this.offset = offset
  }
}

/** Whether a budget is exhausted. Whoever turns other failures into diagnostics passes this one on. */
export const isLimitError = (error: unknown) => error instanceof PptError && error.code.startsWith('LIMIT_')

/** What a reader stepped over, told beside its result. */
export interface Diagnostic {
  code: string
  severity: 'warning' | 'info'
  message: string
  offset?: number
  slideId?: number
  shapeId?: number
  details?: Record<string, unknown>
}
