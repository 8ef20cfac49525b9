/**
 * What every codec throws about bad input. `code` is for programs, the message for people, `offset` the byte position
 * that the thrower names. A code that begins with "LIMIT_" means an exhausted budget: a caller that turns other failures
 * into diagnostics passes those on.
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
