import '../../compatibility'
import type { ParserRequest } from '../protocol'
import { createSpreadsheetParserContext, handleSpreadsheetWorkerRequest } from './requests'

const context = createSpreadsheetParserContext()

addEventListener('message', async ({ data }: MessageEvent<ParserRequest>) => {
  try {
    for (const reply of await handleSpreadsheetWorkerRequest(context, data)) postMessage(reply)
  } catch (error) {
    // The page hears of errors only when no promise holds them.
    setTimeout(() => {
      throw error
    })
  }
})
addEventListener('error', event => console.error(event))
