// Runs before anything is installed, so it uses nothing but Node itself.
import { execFileSync, spawnSync } from 'node:child_process'
import { existsSync, statSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { findChromium } from './chromium.mjs'

export const repository = fileURLToPath(new URL('..', import.meta.url))

/** @param {string} file */
const changedAt = file => (existsSync(`${repository}/${file}`) ? statSync(`${repository}/${file}`).mtimeMs : 0)

/** Installs the packages that the lock file names, unless they are there. */
export const installPackages = () => {
  if (changedAt('node_modules/.package-lock.json') >= changedAt('package-lock.json')) return
  console.log('Installing packages …')
  execFileSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], {
    cwd: repository,
    stdio: 'inherit',
    shell: process.platform === 'win32',
  })
}

/** Answers the path of Chromium, installed through the system's package manager where there is none yet. */
export const installChromium = () => {
  const found = findChromium()
  if (found) return found
  const asRoot = process.getuid?.() === 0 ? [] : ['sudo', '-n']
  /** @param {string[]} words */
  const run = (...words) =>
    spawnSync([...asRoot, ...words][0], [...asRoot, ...words].slice(1), { stdio: 'inherit' }).status === 0
  if (process.platform === 'linux' && existsSync('/usr/bin/apt-get')) {
    console.log('Installing Chromium for the page tests …')
    run('apt-get', 'update') && run('apt-get', 'install', '-y', '--no-install-recommends', 'chromium')
  }
  const installed = findChromium()
  if (installed) return installed
  throw new Error('The page tests need Chromium. Install it, or name its program in the environment variable CHROMIUM.')
}
