// Writes the web root that the host app ships: node build/build.mjs [FOLDER], by default dist/.
import { cpSync, mkdirSync, rmSync } from 'node:fs'
import { basename, dirname, join, resolve } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { build } from 'vite'
import { copies, scripts } from './web-root.mjs'

const repository = fileURLToPath(new URL('..', import.meta.url))

/** The oldest web view that the pages serve. */
const target = 'chrome83'

/** @type {import('vite').InlineConfig} */
const common = { configFile: false, logLevel: 'warn', publicDir: false }

/** @param {string} out */
const buildViewerPage = out =>
  build({
    ...common,
    root: join(repository, 'office'),
    base: './',
    build: {
      target,
      outDir: join(out, 'office'),
      emptyOutDir: false,
      assetsInlineLimit: 0,
      modulePreload: { polyfill: false },
    },
  })

/**
 * @param {string} out
 * @param {{ from: string, to: string, global?: string }} script
 */
const buildScript = (out, { from, to, global }) =>
  build({
    ...common,
    root: repository,
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      target,
      outDir: join(out, dirname(to)),
      emptyOutDir: false,
      lib: { entry: join(repository, from), formats: ['iife'], name: global ?? 'paxel', fileName: () => basename(to) },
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
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  await buildWebRoot(resolve(process.argv[2] ?? join(repository, 'dist')))
}
