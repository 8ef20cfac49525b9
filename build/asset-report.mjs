import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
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

/**
 * Lists beside the viewer page which of its renderers' files were built, for whoever ships the web root.
 * @param {string} out
 * @param {string} repository
 */
export const writeAssetReport = async (out, repository) => {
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
    .filter(({ to }) => existsSync(join(out, 'office', to)))
  const report = { schemaVersion: 1, generatedBy: 'paxel-build', rendererIds, assets }
  writeFileSync(join(out, 'office/korvel-viewer-assets.json'), `${JSON.stringify(report, null, 2)}\n`)
}
