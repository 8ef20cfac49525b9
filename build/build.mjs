// Writes the web root that the host app ships: node build/build.mjs [FOLDER], by default dist/.
import { cpSync, mkdirSync, rmSync } from 'node:fs'
import { basename, dirname, join, resolve } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { build } from 'vite'
import { installPackages } from '../host/prepare.mjs'
import { writeAssetReport } from './asset-report.mjs'
import { writeMarkdownSources } from './markdown-sources.mjs'
import { scriptsAtOnce, sharedFiles } from './page-scripts.mjs'
import { pdfKitStyle } from './pdf-kit-style.mjs'
import { copies, scripts } from './web-root.mjs'

const repository = fileURLToPath(new URL('..', import.meta.url))

/** The oldest web view that the pages serve. */
const target = 'chrome83'

/** In kB. The pages come from the device itself, and the kits in them are as large as they are. */
const chunkSizeWarningLimit = 10_000

/** @type {import('vite').InlineConfig} */
const common = { configFile: false, logLevel: 'warn', publicDir: false }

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
      rolldownOptions: { checks: { emptyImportMeta: false }, output: { minify: true } },
      lib: {
        entry: join(repository, from),
        // Workers have their global scope to themselves. Within a function, their scripts take twice as long to compile.
        formats: [/\.(?:mjs|worker\.js)$/.test(to) ? 'es' : 'iife'],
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
