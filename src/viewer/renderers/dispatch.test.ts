/*
 * Checks how a document moves between handlers when its content belies its extension, and what
 * happens when no handler fits. `setUp` wires a word handler that always fails with a redirecting
 * error to a spreadsheet handler chosen by the test, so each test sees the whole path through
 * `dispatchRender`.
 */
import { expect, test, vi } from 'vitest'
import type { FileRenderHandler, RenderContext } from '../contract'
import { createHandlerDispatcher, dispatchRender } from './dispatch'

const view = { $el: {} as Element }
/**
 * The spaces around the id check that it is trimmed before the lookup.
 */
const misnamed = Object.assign(new Error('a workbook'), { actualRendererId: ' spreadsheet-openxml ' })

const setUp = (spreadsheet: FileRenderHandler) => {
  const word = vi.fn<FileRenderHandler>().mockRejectedValue(misnamed)
  const dispatcher = createHandlerDispatcher({
    handlers: [
      { rendererId: 'office-word-openxml', handler: word },
      { rendererId: 'spreadsheet-openxml', handler: spreadsheet },
    ],
  })
  const onDiagnostic = vi.fn()
  const context = { options: { onDiagnostic } } as unknown as RenderContext
  const request = { dispatcher, buffer: new ArrayBuffer(1), target: {} as HTMLElement, context }
  return { word, onDiagnostic, render: (type: string, more = {}) => dispatchRender({ ...request, type, ...more }) }
}

test('a handler that finds another format passes the document on, once', async () => {
  // Succeeds on the first call and then fails with the same redirecting error, which sets up the
  // second half of the test.
  const spreadsheet = vi.fn<FileRenderHandler>().mockResolvedValueOnce(view).mockRejectedValue(misnamed)
  const { word, onDiagnostic, render } = setUp(spreadsheet)
  expect(await render('.DOCX')).toBe(view)
  // The redirected handler gets the first extension of its own definition, not the `docx` that was
  // asked for.
  expect(spreadsheet.mock.calls[0][2]).toBe('xlsx')
  expect(onDiagnostic.mock.calls[0][0]).toMatchObject({
    code: 'renderer-content-signature-redirect',
    message: 'File extension .docx contains the spreadsheet-openxml container and was routed as .xlsx.',
  })
  // Now both handlers fail. The second error goes straight to the caller instead of starting
  // another redirect, so the word handler has run once per render, twice in all.
  await expect(render('docx')).rejects.toBe(misnamed)
  expect(word).toHaveBeenCalledTimes(2)
})

test('a type without a handler answers nothing, unless an error is asked for', async () => {
  const { render } = setUp(vi.fn())
  // This dispatcher has no fallback handler, so an unknown type finds nothing at all.
  expect(await render('pdf')).toBeUndefined()
  await expect(render('pdf', { throwOnMissingHandler: true })).rejects.toThrow(
    'No paxel renderer is registered for "pdf".',
  )
})
