/*
 * Hands each message to `answerRequest` and posts its replies back.
 */
import '../../compatibility'
import { answerRequest } from './presentation'

addEventListener('message', ({ data }) =>
  answerRequest(data, (reply, transfer = []) => (postMessage as Worker['postMessage'])(reply, transfer)),
)
