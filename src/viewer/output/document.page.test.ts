import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ExportAdapter } from '../contract'
import { buildPaxelRenderedDomDocument, buildPaxelRenderedHtmlDocument } from './document'

let source: HTMLElement
beforeEach(() => {
  source = document.body.appendChild(document.createElement('div'))
  source.style.font = '15px/2 monospace'
  source.lang = 'ja'
})
afterEach(() => {
  document.body.replaceChildren()
  vi.restoreAllMocks()
})

const png =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
const blobOf = (text: string, type: string) => new Blob([text], { type })
const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"><rect width="8" height="8"/></svg>'

type Request = Partial<Parameters<typeof buildPaxelRenderedHtmlDocument>[0]>
const requestOf = (html: string, more: Request = {}) => {
  source.innerHTML = html
  return { source, mode: 'export', title: 'a.docx', ...more } as const
}
const exportOf = async (html: string, more?: Request) =>
  new DOMParser().parseFromString((await buildPaxelRenderedHtmlDocument(requestOf(html, more))).join(''), 'text/html')
const contentOf = (file: Document) => file.querySelector('.viewer-export-content')!

test('a copy looks like the view and needs nothing else', async () => {
  const url = URL.createObjectURL(blobOf(drawing, 'image/svg+xml'))
  const file = await exportOf(
    `<style>.a{color:red}</style><p class="a" style='background:url("${url}")'>blob:a <mark data-search-match-id="1">b</mark></p>` +
      `<img src="${url}"><img src="data:image/svg+xml,${encodeURIComponent(drawing)}"><img src="blob:gone">` +
      '<canvas width="3" height="2" aria-label="c"></canvas><div class="viewer-watermark"></div>',
    { title: '<a> & "b"', watermarkInlineStyle: 'color:red' },
  )
  const content = contentOf(file)
  expect(file.title).toBe('<a> & "b"')
  expect(content.querySelector('p')!.innerHTML).toBe('blob:a b')
  const data = `data:image/svg+xml;base64,${btoa(drawing)}`
  expect(content.querySelector('p')!.getAttribute('style')).toContain(data)
  const pictures = [...content.querySelectorAll('img')].map(image => image.getAttribute('src'))
  expect(pictures).toEqual([data, data, 'data:,', expect.stringMatching(/^data:image\/png/)])
  expect(content.querySelector<HTMLElement>('[alt="c"]')!.style).toMatchObject({ width: '3px', height: '2px' })
  expect((content as HTMLElement).style).toMatchObject({
    fontFamily: 'monospace',
    lineHeight: '2',
    fontSize: '15px',
  })
  expect((content as HTMLElement).lang).toBe('ja')
  expect(file.querySelectorAll('.viewer-watermark, .viewer-export-watermark')).toHaveLength(1)
  expect([...file.querySelectorAll('meta')].map(meta => meta.outerHTML)).toEqual([
    '<meta charset="utf-8">',
    '<meta name="viewport" content="width=device-width,initial-scale=1">',
  ])
})

test('a picture that every page shows stands once in the copy', async () => {
  const [back, logo, other] = ['a', 'b', 'c'].map(text => URL.createObjectURL(blobOf(text, 'image/png')))
  const page = `<section style="background:url(${back}) no-repeat;background-size:cover"><img src="${logo}" style="width:20%;height:30%"></section>`
  const pieces = await buildPaxelRenderedHtmlDocument(requestOf(`${page.repeat(3)}<img src="${other}">`))
  const html = pieces.join('')
  expect(
    html
      .match(/data:image\/png;base64,\w+/g)!
      .map(url => atob(url.slice(22)))
      .sort(),
  ).toEqual(['a', 'b', 'c'])
  const frame = document.createElement('iframe')
  frame.srcdoc = html
  document.body.append(frame)
  await new Promise(resolve => frame.addEventListener('load', resolve))
  const shown = [...frame.contentDocument!.querySelectorAll('section, section > img')].map(element => {
    const { backgroundImage, backgroundSize } = getComputedStyle(element)
    return `${atob(/base64,(.*)"/.exec(backgroundImage)![1])} ${backgroundSize}`
  })
  expect(shown).toEqual(Array(3).fill(['a cover', 'b 100% 100%']).flat())
})

test('nothing of a hostile document runs, and nothing is asked for', async () => {
  const file = await exportOf('', {
    adapter: {
      includeDocumentStyles: false,
      toHtml: () => `
<script>a()</script><iframe srcdoc="a"></iframe><object data="a"></object><embed src="a"><link rel="stylesheet" href="a">
<base href="https://a.example"><form action="https://a.example"><b>kept</b></form><meta http-equiv="refresh" content="0;a">
<style>@\\69mport "https://a.example";</style><style>p{background:image-set("https://a.example" 1x)}</style>
<img src="https://a.example" srcset="https://a.example 2x" onerror="a()"><img src="a.png"><table background="a.png"></table>
<p style="background:url(//a.example);color:red" onclick="a()"></p><video src="https://a.example" poster="a.png"></video>
<svg><image href="https://a.example"/><use href="a.svg#b"/><use href="#b"/><script>a()</script>
<rect filter="url(https://a.example#f)" fill="url(#g)"/><style>rect{fill:url(https://a.example#f)}</style></svg>
<a href="javascript:a()">a</a><a href="https://b.example" target=" _BLANK" ping="https://a.example">b</a>`,
    },
  })
  const content = contentOf(file)
  expect(content.innerHTML).not.toMatch(/a\\.example|a\\.png|a\\.svg|a\\(\\)|import/)
  expect(content.querySelectorAll('script,iframe,object,embed,link,base,form,meta')).toHaveLength(0)
  expect(content.textContent).toContain('kept')
  expect(content.querySelector('p')!.getAttribute('style')).toBe('background:none;color:red')
  expect([...content.querySelectorAll('use')].map(use => use.getAttribute('href'))).toEqual([null, '#b'])
  expect(content.querySelector('rect')!.getAttribute('fill')).toBe('url(#g)')
  expect(content.querySelector('[target]')!.outerHTML).toBe(
    '<a href="https://b.example" target="_BLANK" rel="noopener noreferrer">b</a>',
  )
})

test('paper gets its own style and covers, and pictures as they are', async () => {
  const revoke = vi.spyOn(URL, 'revokeObjectURL')
  const adapter: ExportAdapter = {
    includeDocumentStyles: false,
    toHtml: ({ createUrl }) =>
      `<section data-viewer-print-page-index="1"><img src="${createUrl(blobOf(png, 'image/png'))}"></section>`,
    printStyle: async ({ mode }) => `.${mode}{}`,
  }
  const box = { left: 1, top: 2, width: 3, height: 4 }
  const mask = { regions: [{ ...box, pageIndex: 1 }, box] }
  const { root, release } = await buildPaxelRenderedDomDocument(requestOf('', { mode: 'print', adapter, mask }))
  expect(root.querySelector('[data-viewer-print-style]')!.textContent).toBe('.print{}')
  expect(root.querySelector('section')!.firstElementChild!.className).toContain('viewer-export-print-mask--page')
  expect(root.querySelectorAll('.viewer-export-print-mask-block')).toHaveLength(2)
  const { src } = root.querySelector('img')!
  expect(src).toMatch(/^blob:/)
  expect(revoke).not.toHaveBeenCalled()
  release()
  expect(revoke).toHaveBeenCalledWith(src)
})

test('long documents are cleaned piece by piece, in their order', async () => {
  const page = (number: number) => `<section><p onclick="a()">${number}</p>${'<i>.</i>'.repeat(400)}</section>`
  const pages = Array.from({ length: 40 }, (_, index) => page(index))
  // A form has to stay behind, but not what it holds.
  const html = `<div>${pages.slice(0, 38).join('')}</div><form>${pages.slice(38).join('')}</form>`
  const file = await exportOf(`${html}<svg>${'<g onclick="a()"></g>'.repeat(5000)}</svg>`)
  const texts = [...contentOf(file).querySelectorAll('p')].map(paragraph => paragraph.outerHTML)
  expect(texts).toEqual(pages.map((_, index) => `<p>${index}</p>`))
  expect(contentOf(file).querySelectorAll('svg > g:not([onclick])')).toHaveLength(5000)
})

test('a document that goes away meanwhile gives no copy', async () => {
  const adapter = {
    toHtml() {
      source.remove()
      return ''
    },
  }
  await expect(exportOf('a', { adapter })).rejects.toThrow('There is no rendered preview content to export.')
})
