/*
 * Pins down how availability, toolbar options and the operation guard treat partial or
 * contradictory settings. The first two tests compare returned objects; the last also records the
 * order in which the guard calls back.
 */
import { expect, test, vi } from 'vitest'
import type { OperationContext, RenderSession, ViewerOptions } from './contract'
import {
  availabilityFromDefinition,
  mergeZoomAvailability,
  normalizeToolbarOptions,
  runOperationGuard,
  toolbarPosition,
} from './operations'
import { normalizeZoomState } from './zoom/zoom'

const definition = { id: 'a', label: 'A', category: 'office', extensions: ['a'] }

test('what a document offers follows its family, then the document itself, then its zoom', () => {
  expect(availabilityFromDefinition(definition)).toMatchObject({ download: true, print: false, zoom: false })
  const capabilities = { print: 'adapter', zoom: 'provider' } as const
  // The session's answer is spread last, so its false beats the print capability above.
  const session = { getAvailability: () => ({ print: false }) } as unknown as RenderSession
  const offered = availabilityFromDefinition({ ...definition, capabilities }, session)
  expect(offered).toMatchObject({ print: false, zoom: true, zoomOut: true })
  // Zooming out was offered by the family, but the current zoom state doesn't allow it, so it goes
  // while zoom itself stays.
  expect(mergeZoomAvailability(offered, normalizeZoomState({ canZoomIn: true }))).toMatchObject({
    zoom: true,
    zoomIn: true,
    zoomOut: false,
  })
  expect(mergeZoomAvailability(offered, normalizeZoomState(undefined)).zoom).toBe(false)
})

test('the toolbar shows what its options allow, in their order', () => {
  const toolbar = {
    print: false,
    permissions: { download: false },
    items: { 'zoom-in': false },
    order: ['theme', 'export-html', 'confetti', 'theme'],
  } as const
  const { order, ...items } = normalizeToolbarOptions({ toolbar })
  // The hyphenated name is translated, the unknown one dropped and the second theme ignored. The
  // four items not named follow in default order.
  expect(order).toEqual(['theme', 'exportHtml', 'search', 'zoom', 'download', 'print'])
  // Zoom stays although zooming in is switched off, because zooming out and resetting are still
  // allowed.
  expect(items).toMatchObject({ download: false, print: false, zoom: true, exportHtml: true, theme: true })
  expect(normalizeToolbarOptions({ toolbar: false })).toMatchObject({ search: false, theme: false })
  expect([toolbarPosition({}, 'pdf'), toolbarPosition({}, 'docx')]).toEqual(['bottom-right', 'top'])
})

const guard = (options: ViewerOptions) => {
  const calls: string[] = []
  const answer = runOperationGuard({
    context: { operation: 'print' } as OperationContext,
    options,
    onBefore: () => calls.push('before'),
    onCancel: () => calls.push('cancel'),
    // Rethrowing here leaves the guard's own catch block, so its promise rejects and the cancel
    // callback is skipped.
    onError(error) {
      throw error
    },
  })
  return { answer, calls }
}

test('permissions refuse at once, hooks one after the other', async () => {
  // There is no await: a promise in place of the plain false would fail this comparison.
  expect(guard({ toolbar: { permissions: { print: false } } })).toEqual({ answer: false, calls: ['before', 'cancel'] })
  expect(guard({ toolbar: false }).answer).toBe(true)
  // Pages that aren't typed leave a hook out in their own way.
  expect(guard({ beforeOperation: null as unknown as undefined }).answer).toBe(true)

  const hooks = { first: vi.fn(), second: vi.fn().mockResolvedValue(false), last: vi.fn() }
  const toolbar = { beforeOperation: hooks.second, beforePrint: hooks.last, beforeDownload: hooks.last }
  const refused = guard({ beforeOperation: hooks.first, toolbar })
  expect([await refused.answer, refused.calls]).toEqual([false, ['before', 'cancel']])
  // The first hook answers undefined, which lets the operation go on. The second resolves to
  // false, so the print hook after it is never asked.
  expect([hooks.first.mock.calls.length, hooks.last.mock.calls.length]).toEqual([1, 0])

  const failed = guard({ beforeOperation: () => Promise.reject(new Error('no')) })
  await expect(failed.answer).rejects.toThrow('no')
  expect(failed.calls).toEqual(['before'])
})
