/*
 * Passes markup through the sanitizer in a real document and compares the HTML that comes out.
 * Foreign markup goes through a policy for links and resources, which starts out empty here; page
 * markup takes a path without one.
 */
import { expect, test } from 'vitest'
import { documentSanitizer, sanitizeDocPageHtml, sanitizeForeignHtmlToString } from '.'

/**
 * The markup is its own fallback: if nothing could clean it, it would come back as escaped text
 * and the comparisons would fail.
 */
const clean = (markup: string, policy = {}) => sanitizeForeignHtmlToString(document, markup, policy)
const png = 'data:image/png;base64,AAAA'

test('foreign markup keeps its looks and what lies in the document', () => {
  const kept = [
    '<p style="color: red" class="note">a<b>b</b></p>',
    `<img src="${png}">`,
    '<img src="blob:https://a.example/1">',
    '<a href="#a">a</a>',
    '<svg><rect fill="url(#shade)"></rect></svg>',
  ]
  for (const markup of kept) expect(clean(markup)).toBe(markup)
})

test('foreign markup runs nothing and loads nothing', () => {
  expect(clean('<p ONCLICK="alert(1)">a</p><script>alert(1)</script><style>p{}</style>')).toBe('<p>a</p>')
  // A removed form leaves its input behind, while the iframe goes completely.
  expect(clean('<form action="/x"><input formaction="/y"></form><iframe srcdoc="a"></iframe>')).toBe('<input>')
  // The addresses are numbered so that a failure shows which one got through.
  const loading =
    '<img src="https://a.example/1" srcset="https://a.example/2 2x"><table background="https://a.example/3"></table>' +
    '<video poster="https://a.example/4"></video><p style="background:url(https://a.example/5)">a</p>' +
    '<svg><image href="https://a.example/6"></image><filter><feImage href="https://a.example/7"></feImage></filter>' +
    '<rect filter="url(https://a.example/8#f)"></rect></svg><a href="https://a.example/9">a</a>'
  expect(clean(loading)).not.toContain('a.example')
  // Allowing links doesn't allow resources: of the nine addresses just the ninth, a link, remains.
  expect(clean(loading, { externalLinkPolicy: 'allow' }).match(/a\.example\/\d/g)).toEqual(['a.example/9'])
})

test('links open where they should', () => {
  const allow = { externalLinkPolicy: 'allow' }
  expect(clean('<a href="#a" target="_blank">a</a>', allow)).toBe('<a href="#a">a</a>')
  expect(clean('<a href="https://a.example" target="_BLANK">a</a>', allow)).toContain('rel="noopener noreferrer"')
})

test('page markup keeps its links and loses what runs', () => {
  // This path doesn't apply the link policy, so a link to '#b' keeps the target that foreign
  // markup would lose.
  const fragment = sanitizeDocPageHtml('<p class="a"><a href="#b" target="_blank" onclick="c()">d</a></p>', window)
  const holder = document.createElement('div')
  holder.append(fragment)
  expect(holder.innerHTML).toBe('<p class="a"><a href="#b" target="_blank">d</a></p>')
})

// Hooks and settings belong to an instance, so a shared one would carry them from one caller to
// another.
test('every call makes a sanitizer of its own', () => {
  expect(documentSanitizer(window)).not.toBe(documentSanitizer(window))
})
