import { existsSync, readdirSync, writeFileSync } from 'node:fs'
import { basename, dirname, join, parse } from 'node:path'
import { runnerImport } from 'vite'

/** The families whose files the page carries. */
const rendererIds = [
  'office-word-openxml',
  'office-word-binary',
  'open-document',
  'spreadsheet-openxml',
  'spreadsheet-dbf',
  'office-presentation-binary',
  'office-presentation',
  'pdf',
]

/** They serve the documents of all office renderers. */
const fonts = { rendererId: 'office-word-openxml', id: 'office-fonts', to: 'vendor/fonts', copied: true }

/**
 * What the files of a renderer load from their own folder: scripts that few documents need, and pictures.
 * @param {string} page
 * @param {{ rendererId: string, to: string }[]} assets
 */
const companionsOf = (page, assets) => {
  const known = new Set(assets.map(({ to }) => to))
  const folders = new Map(assets.map(({ rendererId, to }) => [dirname(to), rendererId]))
  return [...folders].flatMap(([folder, rendererId]) =>
    readdirSync(join(page, folder))
      .map(name => ({ name, to: `${folder}/${name}` }))
      .filter(({ to }) => !known.has(to))
      .map(({ name, to }) => {
        const id = `${basename(folder)}-${parse(name).name.replace('.', '-')}`
        return { rendererId, id, to, copied: true }
      }),
  )
}

/**
 * Lists beside the viewer page which of its renderers' files were built, for whoever ships the web root.
 * @param {string} out
 * @param {string} repository
 */
export const writeAssetReport = async (out, repository) => {
  const page = join(out, 'office')
  /** @type {{ module: typeof import('../src/viewer/renderers/asset-manifest') }} */
  const { module } = await runnerImport(join(repository, 'src/viewer/renderers/asset-manifest.ts'), {
    configFile: false,
  })
  const assets = module.rendererAssetManifest
    .filter(({ rendererId }) => rendererIds.includes(rendererId))
    .flatMap(set => set.assets)
    .map(({ rendererId, id, defaultPath }) => ({
      rendererId,
      id,
      to: defaultPath.replace(/\/$/, ''),
      copied: true,
      ...(id === 'pdf-cjk-font-fallback' && { required: true }),
    }))
    .filter(({ to }) => existsSync(join(page, to)))
  const report = {
    schemaVersion: 1,
    generatedBy: 'paxel-build',
    rendererIds,
    assets: [...assets, ...companionsOf(page, assets), fonts],
  }
  writeFileSync(join(page, 'korvel-viewer-assets.json'), `${JSON.stringify(report, null, 2)}\n`)
}
