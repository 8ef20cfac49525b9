/*
 * Feeds parseHtml markup that is awkward to cut and markup that grows without end, and holds the
 * outcome against DOMParser and the element limit.
 */
import { expect, test } from 'vitest'
import { parseHtml } from './parse-html'

/**
 * At 91 characters a row, 1000 rows take over 20 writes. Cuts look only for "<", so one may fall
 * within the attribute, the comment or the script's string, where the parser has to carry its
 * state on.
 */
const row = '<tr><td title="a < b">a &amp; &#20320;<b>b<p>c</b>d<td>e<!-- <p> --><script>"</p>"</script>'
const loading = '<img src="https://a.example/1" onerror="window.hasRun = 1"><script>window.hasRun = 1</script>'

test('a web page read in turns is the one that the browser reads at once, and does nothing', async () => {
  const markup = `<style>p > b { color: red }</style><body class="a">${loading}<table>${row.repeat(1000)}`
  const { documents, isCut } = await parseHtml(markup, document)
  const whole = new DOMParser().parseFromString(markup, 'text/html')
  expect([documents.length, isCut]).toEqual([1, false])
  expect(documents[0]!.documentElement.outerHTML).toBe(whole.documentElement.outerHTML)
  // An image fails some time after parsing, so its handler gets time to show up.
  await new Promise(resolve => setTimeout(resolve, 100))
  expect('hasRun' in window).toBe(false)
  expect(performance.getEntriesByType('resource').some(({ name }) => name.includes('a.example'))).toBe(false)
})

test('letters that each stand in all formats that nobody ended are read as far as a page can hold them', async () => {
  // Different sizes matter, as the parser reopens at most three equal formats. So each paragraph
  // brings 81 elements, and some 6,200 paragraphs pass the limit of 500,000, while the depth stays
  // below 100 and no second document begins.
  const formats = Array.from({ length: 80 }, (_, index) => `<font size=${index}>`)
  const { documents, isCut } = await parseHtml(`<p>${formats.join('')}${'<p>a'.repeat(300_000)}`, document)
  expect(isCut).toBe(true)
  expect(documents[0]!.body.textContent).toMatch(/^a{1000}/)
})
