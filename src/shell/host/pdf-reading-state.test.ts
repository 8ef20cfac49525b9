/*
 * Checks which kept places are valid for a document, and which host answers count as taking part.
 * Each row names only what differs from a valid record, so the outcome hangs on that change.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { fetchReadingState, isValidReadingState } from './pdf-reading-state'

afterEach(() => vi.unstubAllGlobals())

/**
 * Sixteen digits four times make the 64 lowercase hex digits of a document id; `slice(1)` leaves
 * 63.
 */
const documentId = '0123456789abcdef'.repeat(4)
const record = { version: 1, documentId, page: 3, scale: 1.5, offsetX: -20, offsetY: 300.5 }

// The second row sits exactly on three limits, while 10_000_001 is one past its own.
test.each([
  [{}, true],
  [{ scale: 3, page: 1_000_000, offsetY: -10_000_000 }, true],
  [{ version: 2 }, false],
  [{ more: 1 }, false],
  [{ documentId: documentId.toUpperCase() }, false],
  [{ page: 0 }, false],
  [{ page: 1.5 }, false],
  [{ scale: 3.5 }, false],
  [{ scale: '1' }, false],
  [{ offsetX: Number.NaN }, false],
  [{ offsetX: 10_000_001 }, false],
])('a kept place with %j is valid: %s', (change, valid) => {
  expect(isValidReadingState({ ...record, ...change }, documentId)).toBe(valid)
})

test.each([
  [200, { documentId, session: 's' }, true],
  [404, { documentId, session: 's' }, false],
  [200, { documentId: documentId.slice(1), session: 's' }, false],
  [200, { documentId, session: 7 }, false],
  [200, null, false],
])('a host that answers %i with %j takes part: %s', async (status, answer, takesPart) => {
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify(answer), { status }))
  expect((await fetchReadingState()) !== undefined).toBe(takesPart)
})
