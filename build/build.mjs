// Writes the web root that the host app ships: node build/build.mjs [FOLDER], by default dist/.
import { cpSync, mkdirSync, rmSync } from 'node:fs'
import { basename, dirname, join, resolve } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { build } from 'vite'
import { installPackages } from '../host/prepare.mjs'
import { writeAssetReport } from './asset-report.mjs'
import { writeMarkdownSources } from './markdown-sources.mjs'
import { pdfKitStyle } from './pdf-kit-style.mjs'
import { copies, scripts } from './web-root.mjs'

const repository = fileURLToPath(new URL('..', import.meta.url))

/** The module with which the viewer begins. */
const documentOpener = join(repository, 'src/shell/host/open-document.ts')

/** The oldest web view that the pages serve. */
const target = 'chrome83'

/** In kB. The pages come from the device itself, and the kits in them are as large as they are. */
const chunkSizeWarningLimit = 10_000

/** @type {import('vite').InlineConfig} */
const common = { configFile: false, logLevel: 'warn', publicDir: false, plugins: [pdfKitStyle] }

/**
 * Lets the page ask for its scripts at once. One with a policy fetches them one by one, as it comes to them: the module
 * waits for the whole page anyway, so its tag goes before the classic script's. What the module loads as it begins is
 * already on its way then.
 * @type {import('vite').Plugin}
 */
const scriptsAtOnce = {
  name: 'scripts-at-once',
  transformIndexHtml: {
    order: 'post',
    handler(html, { bundle = {} }) {
      const chunks = Object.values(bundle).filter(file => file.type === 'chunk')
      const begun = chunks.find(chunk => chunk.isEntry)?.fileName
      const viewer = chunks.find(chunk => chunk.moduleIds.includes(documentOpener))
      if (!viewer) throw new Error('The page can’t find the script that opens documents.')
      const ahead = new Set([viewer.fileName])
      for (const name of ahead) {
        for (const imported of chunks.find(chunk => chunk.fileName === name)?.imports ?? []) {
          if (imported !== begun) ahead.add(imported)
        }
      }
      const links = [...ahead].map(name => `\n    <link rel="modulepreload" crossorigin href="./${name}">`).join('')
      const [classic = ''] = /\s*<script\s+src="[^"]*"><\/script>/.exec(html) ?? []
      return html.replace(classic, '').replace(/(?=\s*<\/head>)/, classic + links)
    },
  },
}

const docxViews = ['docx-view', 'docx-converter'].map(name => join(repository, `src/word/view/${name}.ts`))

/**
 * Puts what Word needs for every document of today into one file.
 * @type {import('rolldown').CodeSplittingNameFunction}
 */
const docxName = (id, graph) => {
  const modules = new Set(docxViews)
  for (const name of modules) {
    for (const imported of graph.getModuleInfo(name)?.importedIds ?? []) {
      if (imported.includes('/src/word/')) modules.add(imported)
    }
  }
  return modules.has(id) ? 'word' : null
}

/**
 * Every file that the page asks for passes through the host app, so there are few of them for each document. None of these
 * holds what only some readers ask for.
 */
const sharedFiles = [
  { name: 'start', tags: [/** @type {const} */ ('$initial')], priority: 3 },
  { name: docxName, debugName: 'word', priority: 2, includeDependenciesRecursively: false },
  {
    name: 'viewer',
    test: /src\/(?:shell|locales|viewer(?!\/(?:output|sanitizer|image)))\//,
    minShareCount: 2,
    priority: 1,
    includeDependenciesRecursively: false,
  },
]

/** @param {string} out */
const buildViewerPage = out =>
  build({
    ...common,
    plugins: [scriptsAtOnce, pdfKitStyle],
    root: join(repository, 'office'),
    base: './',
    build: {
      target,
      outDir: join(out, 'office'),
      emptyOutDir: false,
      chunkSizeWarningLimit,
      assetsInlineLimit: 0,
      modulePreload: { polyfill: false },
      rolldownOptions: {
        // What loads late in general may well come along with a file that is needed at once.
        checks: { ineffectiveDynamicImport: false },
        output: { codeSplitting: { groups: sharedFiles } },
      },
    },
  })

/**
 * Builds a script into one file below a folder.
 * @param {string} out
 * @param {import('./web-root.mjs').Script} script
 */
export const buildScript = (out, { from, to, global, apart = {} }) =>
  build({
    ...common,
    plugins: [
      pdfKitStyle,
      {
        name: 'apart',
        enforce: 'pre',
        resolveId: source => (source in apart ? { id: apart[source], external: true } : null),
      },
    ],
    root: repository,
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      target,
      outDir: join(out, dirname(to)),
      emptyOutDir: false,
      chunkSizeWarningLimit,
      // The PDF kit asks for it only where it runs in Node.
      rolldownOptions: { checks: { emptyImportMeta: false } },
      lib: {
        entry: join(repository, from),
        formats: [to.endsWith('.mjs') ? 'es' : 'iife'],
        name: global ?? 'paxel',
        fileName: () => basename(to),
      },
    },
  })

/**
 * Builds the whole web root into a folder, which is emptied first.
 * @param {string} out
 */
export const buildWebRoot = async out => {
  rmSync(out, { recursive: true, force: true })
  await Promise.all([buildViewerPage(out), ...scripts.map(script => buildScript(out, script))])
  for (const { from, to } of copies) {
    mkdirSync(join(out, dirname(to)), { recursive: true })
    cpSync(join(repository, from), join(out, to), { recursive: true })
  }
  await writeAssetReport(out, repository)
  writeMarkdownSources(out, repository, target)
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  installPackages()
  await buildWebRoot(resolve(process.argv[2] ?? join(repository, 'dist')))
}
