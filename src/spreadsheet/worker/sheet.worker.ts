import '../../compatibility'
import type { ParserRequest } from '../protocol'
import { createSpreadsheetParserContext, handleSpreadsheetWorkerRequest } from './requests'

const context = createSpreadsheetParserContext()

addEventListener('message', async ({ data }: MessageEvent<ParserRequest>) => {
  for (const reply of await handleSpreadsheetWorkerRequest(context, data)) postMessage(reply)
})
addEventListener('error', event => console.error(event))
