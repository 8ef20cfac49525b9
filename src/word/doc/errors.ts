/** Why a sound document can't be shown. */
export type RefusalReason = 'encrypted' | 'tooOld'

/** A document that is not damaged, but that we don't read. */
export class UnreadableDocumentError extends Error {
  readonly reason: RefusalReason

  constructor(reason: RefusalReason, message: string) {
    super(message)
    this.reason = reason
  }
}
