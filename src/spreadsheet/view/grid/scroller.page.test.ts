/*
 * Scrolls a real element through content 50,000,000 pixels high and checks that small moves shift
 * the position pixel for pixel, while the ends of the scroll bar lead to the ends of the content.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createScroller } from './scroller'

afterEach(() => document.body.replaceChildren())

test('content beyond the height of any element scrolls step by step, and to its end', async () => {
  const container = document.body.appendChild(document.createElement('div'))
  const frame = document.createElement('div')
  frame.style.cssText = 'width:300px;height:400px'
  container.replaceWith(frame)
  frame.appendChild(container)
  const scroller = createScroller(container, () => {})
  const height = 50_000_000
  scroller.setContentSize(300, height)
  const end = height - container.clientHeight

  scroller.scrollTo({ y: 20_000_000 })
  expect(scroller.position.y).toBe(20_000_000)
  // Less than three times the visible height counts as a small step, so the position moves by the
  // same 100.
  container.scrollTop += 100
  await vi.waitFor(() => expect(scroller.position.y).toBe(20_000_100))
  container.scrollTop = container.scrollHeight
  await vi.waitFor(() => expect(scroller.position.y).toBe(end))
  container.scrollTop -= 50
  await vi.waitFor(() => expect(scroller.position.y).toBe(end - 50))
  container.scrollTop = 0
  await vi.waitFor(() => expect(scroller.position.y).toBe(0))
  scroller.destroy()
})
