/*
 * Hands each message to answerRequest and posts back its replies.
 */
import '../../compatibility'
import { answerRequest } from './answer-request'

addEventListener('message', ({ data }) =>
  answerRequest(data, (reply, transfer = []) => (postMessage as Worker['postMessage'])(reply, transfer)),
)
