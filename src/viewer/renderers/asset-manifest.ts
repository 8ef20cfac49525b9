/*
 * Builds, once as the module loads, the table of extra files that renderers need beside their
 * code, such as workers, WebAssembly, fonts and licences. Rows are either written out and passed
 * to `set`, derived from bare names by `supplied`, or put together by `design`, which adds licence
 * rows and hands everything on to `supplied`. All three ways end in `set`, which fills in defaults
 * and freezes the result. Several written-out rows take their path from `defaultAssetPaths`, which
 * the URL resolvers also read, so the manifest and the resolvers agree on those places.
 */
import { defaultAssetPaths as paths } from './asset-paths'

/**
 * A row only describes a file; nothing here fetches it. `findCopiedAsset` picks a row by renderer
 * and id and then demands that the `relativePath` in a report equals `defaultPath` to the letter,
 * so a changed path also changes which reports are accepted.
 */
export interface RendererAsset {
  /**
   * Must stay unique across the whole manifest, not just within one renderer; the test of the
   * manifest counts on it.
   */
  id: string
  rendererId: string
  kind: 'worker' | 'script' | 'wasm' | 'wasm-directory' | 'directory' | 'license' | 'metadata'
  target: 'public'
  /**
   * `set` makes this true unless the row says otherwise, so an optional file has to be marked.
   */
  required: boolean
  /** Relative to the asset base; folders end with a slash. */
  defaultPath: string
  /**
   * Only `design` sets this here, on licence rows, because those files go by another name in the
   * package than under `vendor/`.
   */
  packagePath?: string
  /** The viewer option that overrides the address. */
  optionPath?: string
  description: string
}

export interface RendererAssetSet {
  rendererId: string
  assets: readonly RendererAsset[]
}

/**
 * The four picked fields must be given; the others may be left out because `set` supplies the
 * renderer, the target and `required`.
 */
type Row = Pick<RendererAsset, 'id' | 'kind' | 'defaultPath' | 'description'> & Partial<RendererAsset>

/**
 * The row is spread last, so its own values win over the defaults: `required: false` in a row
 * survives. The rows and their list are frozen because all callers share the same objects.
 */
const set = (rendererId: string, rows: Row[]): RendererAssetSet => ({
  rendererId,
  assets: Object.freeze(
    rows.map(row => Object.freeze({ rendererId, target: 'public' as const, required: true, ...row })),
  ),
})

/**
 * The first matching pattern decides, so the catch-all must stay last. It turns names without a
 * telling ending into scripts: `chm-wasm-module` does not end in `-wasm` and becomes a `.js` file.
 * The licence pattern also matches in the middle of a name, so `postscript-design-license-cc0`
 * becomes a `.txt` file of kind `license`.
 */
const kindsByEnding: [RegExp, RendererAsset['kind'], string][] = [
  [/-(licen[cs]es?|notices?|provenance)(-|$)/, 'license', '.txt'],
  [/-wasm-directory$/, 'wasm-directory', '/'],
  [/-wasm$/, 'wasm', '.wasm'],
  [/-(offline|font)-assets$/, 'directory', '/'],
  [/-worker$/, 'worker', '.js'],
  [/./, 'script', '.js'],
]

/** Assets of a renderer that other packages supply: their place and kind follow from their names. */
const supplied = (rendererId: string, folder: string, ids: string, more: (id: string) => Partial<Row> = () => ({})) =>
  set(
    rendererId,
    ids.split(' ').map(id => {
      // The catch-all pattern matches any id of at least one character, which is what the `!`
      // relies on. Two spaces in a row in `ids` would give an empty id that matches nothing, and
      // the destructuring would throw while the module loads. Lists joined from several strings
      // therefore keep exactly one space at each seam.
      const [, kind, ending] = kindsByEnding.find(([pattern]) => pattern.test(id))!
      // For example, `chm-worker` in the folder `chm` becomes `vendor/chm/chm-worker.js`.
      const defaultPath = `vendor/${folder}/${id}${ending}`
      // What `more` returns comes last and so replaces derived values, while the description keeps
      // the kind that the name gave.
      return { id, kind, defaultPath, description: `A ${kind} file of the ${rendererId} renderer.`, ...more(id) }
    }),
  )

/**
 * A library named in a call of `design` needs a row here: its file name goes unchecked into both
 * the default path and the package path.
 */
const noticeFiles: Record<string, string> = {
  xmldom: 'xmldom-MIT.txt',
  saxes: 'saxes-ISC.txt',
  xmlchars: 'xmlchars-MIT.txt',
  'ag-psd': 'ag-psd-MIT.txt',
  'base64-js': 'base64-js-MIT.txt',
  pako: 'pako-MIT.txt',
  'webtoon-psd': 'webtoon-psd-MIT.txt',
}

/** Design renderers: first the common notices, then those of the libraries inside, then files of their own. */
const design = (rendererId: string, libraries: string, own: string) => {
  // The two paths differ on purpose: the first is the place below the asset base, the second the
  // place inside the package.
  const notice = (file: string, packagePath: string): Partial<Row> => ({
    kind: 'license',
    defaultPath: `vendor/design/${file}`,
    packagePath: `@paxel/renderer-design/${packagePath}`,
  })
  // Keyed by full asset id, so that the callback below can find the overrides again. The order of
  // insertion becomes the order of the rows.
  const special: Record<string, Partial<Row>> = {
    [`${rendererId}-third-party-notices`]: notice('THIRD_PARTY_NOTICES.md', 'third-party-notices'),
  }
  // Splitting an empty string gives one empty name; the filter drops it, so a renderer without
  // libraries gets the common notices alone.
  for (const library of libraries.split(' ').filter(Boolean)) {
    const file = noticeFiles[library]
    special[`${rendererId}-${library}-license`] = notice(`LICENSE.${file}`, `licenses/${file}`)
  }
  // Several renderers list this same worker under ids of their own, so one option moves it for all
  // of them.
  const container = { defaultPath: 'vendor/design/adobe-container.worker.js', optionPath: 'design.containerWorkerUrl' }
  // The ids are joined again because `supplied` takes one string. Notices get their paths from
  // `special`, container workers share one address, and other ids keep the path derived from their
  // name, such as `vendor/design/photoshop-design-worker.js`.
  return supplied(rendererId, 'design', [...Object.keys(special), ...own.split(' ')].join(' '), id =>
    id.endsWith('-container-worker') ? container : (special[id] ?? {}),
  )
}

/**
 * Shared by the renderers that use the container worker; `design` turns each name into a licence
 * row.
 */
const containerLibraries = 'xmldom saxes xmlchars'
/**
 * Replaces the derived path, so the three renderers point to one worker file although their asset
 * ids differ.
 */
const iwork = () => ({ defaultPath: 'vendor/iwork/iwork.worker.js', optionPath: 'iwork.workerUrl' })

/** Which files each renderer needs beside its code, and where they lie unless an option says otherwise. */
export const rendererAssetManifest: readonly RendererAssetSet[] = Object.freeze([
  supplied('chm', 'chm', 'chm-worker chm-wasm-module chm-wasm'),
  supplied(
    'model',
    'model',
    'model-occt-worker model-occt-runtime model-occt-wasm model-occt-license model-occt-import-license',
  ),
  supplied('drawing', 'drawing', 'drawio-viewer-script drawio-offline-assets'),
  set('pdf', [
    {
      id: 'pdf-worker',
      kind: 'worker',
      defaultPath: paths.pdfWorker,
      optionPath: 'pdf.workerUrl',
      description: 'Module worker of the PDF kit.',
    },
    {
      id: 'pdf-cmaps',
      kind: 'directory',
      defaultPath: paths.pdfCMaps,
      optionPath: 'pdf.cMapUrl',
      description: 'Packed character maps for CJK and embedded text.',
    },
    {
      id: 'pdf-wasm',
      kind: 'wasm-directory',
      defaultPath: paths.pdfWasm,
      optionPath: 'pdf.wasmUrl',
      description: 'Image decoders of the PDF kit.',
    },
    {
      id: 'pdf-standard-fonts',
      kind: 'directory',
      defaultPath: paths.pdfStandardFonts,
      optionPath: 'pdf.standardFontDataUrl',
      description: 'Data of the standard base fonts.',
    },
    {
      id: 'pdf-cjk-font-fallback',
      kind: 'directory',
      defaultPath: paths.pdfCjkFonts,
      optionPath: 'pdf.cjkFontFallbackPath',
      description: 'Shards of a variable sans-serif font for CJK text whose font is not embedded.',
    },
  ]),
  supplied('archive', 'archive', 'libarchive-worker libarchive-wasm'),
  supplied(
    'cad',
    'cad',
    'cad-wasm-directory cad-dwg-worker cad-dwf-wasm cad-libredwg-script cad-libredwg-wasm cad-license cad-notice ' +
      'cad-compat-0-8-0-wasm-directory cad-compat-0-8-0-dwg-worker cad-compat-0-8-0-dwf-wasm ' +
      'cad-compat-0-8-0-libredwg-script cad-compat-0-8-0-libredwg-wasm ' +
      'cad-legacy-dwg-worker cad-legacy-dwf-wasm cad-legacy-libredwg-script cad-legacy-libredwg-wasm',
    id => ({ required: !id.startsWith('cad-legacy-') }),
  ),
  set('office-word-openxml', [
    {
      id: 'docx-worker',
      kind: 'worker',
      required: false,
      defaultPath: paths.docxWorker,
      optionPath: 'docx.workerUrl',
      description: 'Parses DOCX packages off the page thread.',
    },
    {
      id: 'docx-jszip',
      kind: 'script',
      required: false,
      defaultPath: paths.docxZip,
      optionPath: 'docx.workerJsZipUrl',
      description: 'ZIP reader that the DOCX worker loads.',
    },
  ]),
  set('office-presentation-binary', [
    {
      id: 'ppt-module',
      kind: 'script',
      defaultPath: 'vendor/ppt/dist/slidor.js',
      optionPath: 'presentation.pptModuleUrl',
      description: 'Runtime module of the binary PowerPoint renderer.',
    },
    {
      id: 'ppt-worker',
      kind: 'worker',
      defaultPath: paths.pptWorker,
      optionPath: 'presentation.pptWorkerUrl',
      description: 'Parses presentations off the page thread; layout and drawing stay on it.',
    },
    {
      id: 'ppt-runtime-dist',
      kind: 'directory',
      defaultPath: 'vendor/ppt/dist',
      description: 'Compiled files of the runtime.',
    },
    {
      id: 'ppt-runtime-manifest',
      kind: 'metadata',
      defaultPath: 'vendor/ppt/dist/manifest.json',
      description: 'Integrity and edition record of the runtime.',
    },
    {
      id: 'ppt-runtime-package',
      kind: 'metadata',
      defaultPath: 'vendor/ppt/package.json',
      description: 'Package identity of the runtime.',
    },
    {
      id: 'ppt-runtime-readme',
      kind: 'metadata',
      defaultPath: 'vendor/ppt/README.md',
      description: 'Usage and format limits of the runtime.',
    },
    {
      id: 'ppt-runtime-license',
      kind: 'license',
      defaultPath: 'vendor/ppt/LICENSE',
      description: 'Licence of the runtime.',
    },
    {
      id: 'ppt-runtime-notice',
      kind: 'license',
      defaultPath: 'vendor/ppt/NOTICE.md',
      description: 'Notices of the runtime.',
    },
  ]),
  set('office-presentation', [
    {
      id: 'pptx-worker',
      kind: 'worker',
      required: false,
      defaultPath: paths.pptxWorker,
      optionPath: 'presentation.workerUrl',
      description: 'Parses PPTX packages off the page thread.',
    },
  ]),
  set('spreadsheet-openxml', [
    {
      id: 'spreadsheet-worker',
      kind: 'worker',
      required: false,
      defaultPath: paths.spreadsheetWorker,
      optionPath: 'spreadsheet.workerUrl',
      description: 'Parses workbooks off the page thread.',
    },
  ]),
  supplied('apple-pages', 'iwork', 'apple-pages-iwork-worker', iwork),
  supplied('apple-numbers', 'iwork', 'apple-numbers-iwork-worker', iwork),
  supplied('apple-keynote', 'iwork', 'apple-keynote-iwork-worker', iwork),
  supplied('office-hangul', 'hangul', 'hangul-worker'),
  supplied(
    'office-wordperfect',
    'wordperfect',
    'wordperfect-worker wordperfect-libwpd-wasm wordperfect-libwpd-module wordperfect-third-party-notices ' +
      'wordperfect-native-licenses',
  ),
  supplied(
    'typst',
    'typst',
    'typst-native-third-party-licenses typst-compiler-wasm typst-renderer-wasm typst-font-assets',
  ),
  design('illustrator-pdf-design', '', 'illustrator-pgf-license illustrator-pgf-worker illustrator-zstd-license'),
  design('photoshop-design', 'ag-psd base64-js pako webtoon-psd', 'photoshop-design-worker'),
  design('photoshop-resource-design', 'ag-psd base64-js pako', 'photoshop-resource-worker'),
  design('adobe-palette-design', containerLibraries, 'adobe-palette-container-worker'),
  design('indesign-exchange-design', containerLibraries, 'indesign-exchange-container-worker'),
  design('adobe-animate-xfl-design', containerLibraries, 'adobe-animate-xfl-container-worker'),
  design('adobe-xd-design', containerLibraries, 'adobe-xd-container-worker'),
  design('indesign-native-design', containerLibraries, 'indesign-native-container-worker'),
  design(
    'postscript-design',
    '',
    'postscript-design-worker postscript-design-wasm postscript-design-license-stet-apache ' +
      'postscript-design-license-stet-mit postscript-design-license-urw-ofl ' +
      'postscript-design-license-cmyk-provenance postscript-design-license-cc0 ' +
      'postscript-design-license-native-dependencies postscript-design-license-carlito-ofl ' +
      'postscript-design-license-tinos-ofl postscript-design-license-cousine-ofl ' +
      'postscript-design-license-noto-symbols-ofl',
  ),
  design(
    'indesign-idml-design',
    '',
    'indesign-idml-native-third-party-licenses indesign-idml-worker indesign-idml-wasm indesign-idml-license',
  ),
  supplied('data-asset', 'data', 'data-sql-wasm', () => ({ required: false })),
])

/**
 * Gives undefined for a renderer without a row, which may simply mean that it needs no extra
 * files.
 */
export const findRendererAssets = (rendererId: string) =>
  rendererAssetManifest.find(assets => assets.rendererId === rendererId)
