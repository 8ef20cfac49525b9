/** What the host app puts into the page. */
declare const VantorMath: {
  /** Takes a JSON text: the confirmation of a fit, or a report about a block. */
  result(text: string): void
  /** Takes the number of the link that was tapped. */
  action(index: number): void
}

/** Sends a record to the host app. */
export const report = (record: object) => VantorMath.result(JSON.stringify(record))

/** Tells the host app which of its links was tapped. */
export const reportAction = (index: number) => VantorMath.action(index)
