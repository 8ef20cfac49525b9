import { expect, test, vi } from 'vitest'
import { downloadOriginalSource } from './download'

const file = new File(['text'], 'a.txt')
const empty = new ArrayBuffer(0)

test.each([
  ['its bytes', { buffer: new ArrayBuffer(1), file, url: '/a' }, /^blob:/, ''],
  ['its file once the bytes are gone', { buffer: empty, file, url: '/a' }, /^blob:/, ''],
  // Another origin's document could be shown in place of the page.
  ['its address, in a window of its own', { buffer: empty, url: 'https://a.example/b' }, /^https:/, '_blank'],
])('a document is saved from %s', async (_name, source, address, target) => {
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    expect([this.href, this.target, this.download]).toEqual([expect.stringMatching(address), target, 'a.txt'])
  })
  expect(await downloadOriginalSource({ source, filename: 'a.txt' })).toBe(true)
  expect(click).toHaveBeenCalledOnce()
  click.mockRestore()
})
