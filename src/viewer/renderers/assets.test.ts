import { expect, test } from 'vitest'
import { rendererAssetManifest } from './asset-manifest'
import { resolveAssetBase, resolveDocxWorkerUrl, resolvePdfAssetUrls } from './assets'

/** As much of a document as the search for the asset base reads. */
const pageWith = (baseURI: string, scripts: [src: string, type?: string][], hasBase = false) =>
  ({
    baseURI,
    // Answers the same for any selector; the code under test asks only for `base[href]` here.
    querySelector: () => (hasBase ? {} : null),
    querySelectorAll: () => scripts.map(([src, type = '']) => ({ type, getAttribute: () => src })),
  }) as unknown as Document

const page = 'https://app.example/office/index.html?name=a'
/**
 * Relative on purpose: it resolves against the page to `/office/assets/index-Bx.js`.
 */
const entry: [string, string] = ['./assets/index-Bx.js', 'module']

// In the first row `/office/` wins with 36.2501: 8 for the path shared with the page, 12.0001 for
// same origin, module, entry name and order, and 16.25 for lying above the page. In the last row
// `src` marks a development script, which suggests nothing, so the page's own address stays.
test.each([
  ['the host page', pageWith(page, [['./compatibility.js'], entry]), 'https://app.example/office/'],
  [
    'a page with static/js',
    pageWith('https://a.example/app/index.html', [['/app/static/js/main.x.js']]),
    'https://a.example/app/',
  ],
  ['a page with a base element', pageWith('https://b.example/x', [entry], true), 'https://b.example/x'],
  ['a page without scripts', pageWith(page, []), page],
  ['a development page', pageWith('https://a.example/', [['/src/main.ts', 'module']]), 'https://a.example/'],
])('the assets of %s lie where its scripts tell', (_name, document, base) => {
  expect(resolveAssetBase(document)).toBe(base)
})

test('options override asset addresses; only a default worker address carries the version', () => {
  const base = 'https://app.example/office/'
  expect(resolveDocxWorkerUrl(undefined, base)).toBe(`${base}vendor/docx/docx.worker.js?paxel-docx=0.3.39`)
  expect(resolveDocxWorkerUrl({ workerUrl: '/w.js' }, base)).toBe('https://app.example/w.js')
  // `cdn/pdf` gets a closing slash before it serves as a base; without one, URL resolution would
  // drop `pdf`. The absolute address of the maps ignores that base.
  const urls = resolvePdfAssetUrls({ assetBaseUrl: 'cdn/pdf', cMapUrl: 'https://c.example/maps/' }, base)
  expect([urls.workerUrl, urls.cMapUrl]).toEqual([
    `${base}cdn/pdf/vendor/pdf/pdf.worker.mjs`,
    'https://c.example/maps/',
  ])
})

test('the manifest lists every asset once, under its own renderer', () => {
  const assets = rendererAssetManifest.flatMap(({ rendererId, assets }) =>
    assets.map(asset => ({ ...asset, matches: asset.rendererId === rendererId })),
  )
  expect([rendererAssetManifest.length, assets.length, new Set(assets.map(({ id }) => id)).size]).toEqual([
    27, 117, 117,
  ])
  expect(assets.filter(({ matches }) => !matches)).toEqual([])
  // The optional ones are four `cad-legacy-` files, two for DOCX and one each for PPTX,
  // spreadsheets and `data-asset`.
  expect(assets.filter(({ required }) => !required)).toHaveLength(9)
})
