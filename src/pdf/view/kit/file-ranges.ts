import { readAsArrayBuffer } from '../../../viewer'
import { PDFDataRangeTransport } from './kit'

/** Hands a file to the kit piece by piece, so that a large one is never whole in memory. */
export class FileRanges extends PDFDataRangeTransport {
  private readonly file: Blob
  /** The file can't be read any longer. */
  private readonly onFailure: (error: unknown) => void

  constructor(file: Blob, onFailure: (error: unknown) => void) {
    super(file.size, null)
    this.file = file
    this.onFailure = onFailure
  }

  override requestDataRange(begin: number, end: number) {
    readAsArrayBuffer(this.file.slice(begin, end)).then(
      bytes => this.onDataRange(begin, new Uint8Array(bytes)),
      this.onFailure,
    )
  }
}
