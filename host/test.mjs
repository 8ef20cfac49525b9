// npm test: installs what the tests need, then checks types, style, the build and every test.
import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { installChromium, installPackages, repository } from './prepare.mjs'

installPackages()
process.env.CHROMIUM = installChromium()

/**
 * @param {string} program a program of an installed package
 * @param {string[]} words
 */
const run = (program, ...words) => {
  console.log(`\n> ${program} ${words.join(' ')}`)
  const { status, error } = spawnSync('npx', ['--no-install', program, ...words], {
    cwd: repository,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  })
  if (error) throw error
  return status === 0
}

const results = mkdtempSync(join(tmpdir(), 'paxel-test-'))
const report = join(results, 'report.json')
const steps = [
  () => run('tsc', '--noEmit'),
  () => run('biome', 'check', '--error-on-warnings'),
  () => run('vitest', 'run', '--reporter=default', '--reporter=json', `--outputFile=${report}`),
]
const { buildWebRoot } = await import('../build/build.mjs')
await buildWebRoot(join(repository, 'dist'))
const passed = steps.map(step => step()).every(Boolean)
try {
  const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'))
  console.log(`${numPassedTests} passed, ${numFailedTests} failed`)
} finally {
  rmSync(results, { recursive: true })
}
process.exit(passed ? 0 : 1)
