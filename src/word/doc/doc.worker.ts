/*
 * Answers `read-doc` requests with a document's portions and throws on any other type of request.
 */
import '../../compatibility'
import { serveRequests } from '../serve-requests'
import { readDocPortions } from './doc-portions'

serveRequests(request => {
  if (request.type !== 'read-doc') throw new Error('Another worker reads such documents.')
  return readDocPortions(request.payload.bytes, request.payload.options)
})
