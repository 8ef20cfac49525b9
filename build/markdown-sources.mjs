import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { version as viteVersion } from 'vite'

/** The package archive that the formula page's files come from. Installing leaves none to take the checksum of. */
const katexArchive = {
  version: '0.19.4',
  sha256: '7f8e10ce07b7eaf55bbe41e2e10e936fccbd153b936215c6cbf8b58f3ac4e9e7',
}

/** @param {string} file */
const sha256 = file => createHash('sha256').update(readFileSync(file)).digest('hex')

/**
 * @param {string} repository
 * @param {string} name
 * @returns {string}
 */
const installedVersion = (repository, name) =>
  JSON.parse(readFileSync(join(repository, 'node_modules', name, 'package.json'), 'utf8')).version

/**
 * @param {string} folder
 * @param {Record<string, string | number | boolean>} properties
 */
const writeProperties = (folder, properties) => {
  const lines = Object.entries(properties).map(([key, value]) => `${key}=${value}\n`)
  writeFileSync(join(folder, 'sources.properties'), lines.join(''))
}

/**
 * Notes beside the two markdown pages where their libraries come from, for whoever ships the web root.
 * @param {string} out
 * @param {string} repository
 * @param {string} target the oldest web view that the scripts are built for
 */
export const writeMarkdownSources = (out, repository, target) => {
  const math = join(out, 'vantor/markdown/math')
  const mermaid = join(out, 'vantor/markdown/mermaid')
  const katexVersion = installedVersion(repository, 'katex')
  if (katexVersion !== katexArchive.version) {
    throw new Error(`build/markdown-sources.mjs lacks the checksum of the archive katex-${katexVersion}.tgz`)
  }
  const fonts = readdirSync(join(math, 'fonts')).sort()
  writeProperties(math, {
    'engine.coordinate': `katex@${katexVersion}`,
    'engine.artifact': `katex-${katexVersion}.tgz`,
    'engine.package.sha256': katexArchive.sha256,
    'fonts.ios.commit': '',
    'fonts.count': fonts.length,
    ...Object.fromEntries(fonts.map(name => [`font.${name}.sha256`, sha256(join(math, 'fonts', name))])),
  })
  const source = 'node_modules/mermaid/dist/mermaid.min.js'
  writeProperties(mermaid, {
    'engine.version': installedVersion(repository, 'mermaid'),
    'engine.ios.commit': '',
    'engine.source.path': source,
    'engine.source.sha256': sha256(join(repository, source)),
    'engine.output.sha256': sha256(join(mermaid, 'mermaid.min.js')),
    'compiler.name': 'vite',
    'compiler.version': viteVersion,
    'compiler.target': target,
    'compiler.module': 'iife',
    'compiler.removeComments': true,
    'runtime.minimumValidatedWebView': '83.0.4103.101-pending-device-retest',
  })
}
