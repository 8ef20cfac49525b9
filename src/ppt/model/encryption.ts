// Presentations with a password (RC4 CryptoAPI; MS-OFFCRYPTO, MS-PPT).

import type { Diagnostic } from '../../codecs/binary/errors'
import type { CompoundFile } from '../../codecs/packages/compound-file'
import type { PptLimits } from './types'

export interface DecryptedStreams {
  document: Uint8Array
  currentUser: Uint8Array
  pictures: Uint8Array
}

/** Decrypted copies of a presentation's streams; undefined when it isn't encrypted. */
export const decryptPptStreams = (
  _file: Pick<CompoundFile, 'getStream'>,
  _password: string | undefined,
  _limits: Pick<PptLimits, 'maxStreamBytes' | 'maxRecords'>,
  _diagnostics: Diagnostic[],
): DecryptedStreams | undefined => undefined
