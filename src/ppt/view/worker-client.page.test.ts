import { expect, test, vi } from 'vitest'
import { makeModel } from '../test-model'
import { PptWorkerClient } from './worker-client'

/** A worker that answers when told to. */
const createClient = () => {
  const worker = Object.assign(new EventTarget(), { postMessage: vi.fn(), terminate: vi.fn() })
  const answer = (data: unknown) => worker.dispatchEvent(new MessageEvent('message', { data }))
  return { worker, answer, client: new PptWorkerClient(worker as unknown as Worker) }
}

test('answers find their requests, and the caller keeps its bytes', async () => {
  const { worker, answer, client } = createClient()
  const bytes = Uint8Array.from({ length: 100 }, (_, index) => index)
  const onProgress = vi.fn(() => {
    throw new Error('not my day')
  })
  // The client catches what the listener throws and logs it; this keeps the expected error out of
  // the test output.
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const [first, second] = [client.parse(bytes.subarray(4, 14), {}, onProgress), client.parse(bytes)]
  await vi.waitFor(() => expect(worker.postMessage).toHaveBeenCalledTimes(2))
  const [[request]] = worker.postMessage.mock.calls
  // The view covers 10 bytes of a 100-byte buffer, so the posted buffer must hold just bytes 4 to
  // 13.
  expect([...new Uint8Array(request.buffer)]).toEqual([...bytes.subarray(4, 14)])
  const [one, two] = [makeModel({}), makeModel({}, {})]
  answer({ id: 2, ok: true, result: two })
  answer({ id: 1, progress: { phase: 'parse', elapsedMs: 0 } })
  // No request has id 7, so the client drops this answer and the first parse goes on waiting.
  answer({ id: 7, ok: true, result: one })
  answer({ id: 1, ok: true, result: one })
  expect([await first, await second]).toEqual([one, two])
  expect(onProgress).toHaveBeenCalledTimes(1)
  log.mockRestore()
})

test.each([
  [
    'the reader’s own error',
    { error: { code: 'NOT_CFB', message: 'No presentation', offset: 4 } },
    { code: 'NOT_CFB', offset: 4 },
  ],
  ['an empty answer', { ok: true }, { code: 'WORKER_RESPONSE', message: 'Worker returned no presentation' }],
])('%s ends one parse only', async (_, reply, error) => {
  const { worker, answer, client } = createClient()
  const parsed = client.parse(new ArrayBuffer(8))
  await vi.waitFor(() => expect(worker.postMessage).toHaveBeenCalled())
  // The reply is spread last: the second case turns ok to true but brings no result, which leads
  // to WORKER_RESPONSE.
  answer({ id: 1, ok: false, ...reply })
  await expect(parsed).rejects.toMatchObject(error)
  expect(worker.terminate).not.toHaveBeenCalled()
})

test('a worker that fails, or is given up, ends every parse', async () => {
  const broken = createClient()
  const parsed = broken.client.parse(new ArrayBuffer(8))
  await vi.waitFor(() => expect(broken.worker.postMessage).toHaveBeenCalled())
  // The event has no message, so the client falls back to its own text.
  broken.worker.dispatchEvent(new ErrorEvent('error', { cancelable: true }))
  await expect(parsed).rejects.toMatchObject({ code: 'WORKER_ERROR', message: 'The parsing worker failed' })
  expect(broken.worker.terminate).toHaveBeenCalledTimes(1)
  await expect(broken.client.parse(new ArrayBuffer(8))).rejects.toMatchObject({ code: 'WORKER_DESTROYED' })

  const ended = createClient()
  const both = [ended.client.parse(new ArrayBuffer(8)), ended.client.parse(new ArrayBuffer(8))]
  await vi.waitFor(() => expect(ended.worker.postMessage).toHaveBeenCalledTimes(2))
  ended.client.destroy()
  // The second call returns at once because the client is already marked as destroyed, hence a
  // single terminate.
  ended.client.destroy()
  for (const parse of both) await expect(parse).rejects.toMatchObject({ name: 'AbortError' })
  expect(ended.worker.terminate).toHaveBeenCalledTimes(1)
})

test('files above the limit never reach the worker', async () => {
  const { worker, client } = createClient()
  const size = 256 * 1024 * 1024
  await expect(client.parseOwned(new ArrayBuffer(size + 1))).rejects.toMatchObject({ code: 'LIMIT_FILE' })
  // Neither is a positive whole number, so the limit itself is refused before the 8 bytes are
  // compared with it.
  for (const maxFileBytes of [0, 1.5]) {
    await expect(client.parse(new ArrayBuffer(8), { limits: { maxFileBytes } })).rejects.toMatchObject({
      code: 'INVALID_LIMIT',
    })
  }
  expect(worker.postMessage).not.toHaveBeenCalled()
  // A file of exactly the limit passes. Nothing answers it, so its promise stays pending and isn't
  // awaited.
  void client.parseOwned(new ArrayBuffer(size))
  await vi.waitFor(() => expect(worker.postMessage).toHaveBeenCalled())
})
