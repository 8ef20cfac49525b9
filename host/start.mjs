// npm start [-- FILE]: opens a document in the viewer page, as the host app would.
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { installPackages, repository } from './prepare.mjs'
import { documentOf, startHost } from './server.mjs'

/** @param {string} sentence @returns {never} */
const refuse = sentence => {
  console.error(sentence)
  process.exit(1)
}

// npm runs this in the repository, and tells where the reader stands.
const file = resolve(process.env.INIT_CWD ?? '', process.argv[2] ?? join(repository, 'host/welcome.docx'))
const found = statSync(file, { throwIfNoEntry: false })
if (!found?.isFile()) refuse(found ? `${file} is a folder, and only a file can be shown` : `There is no file ${file}`)
installPackages()

// Each start has a web root of its own, so that several can run side by side.
const root = mkdtempSync(join(tmpdir(), 'paxel-start-'))
process.on('exit', () => rmSync(root, { recursive: true, force: true }))
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => process.exit())

const port = Number(process.env.PORT) || undefined
const host = await startHost({ root, document: documentOf(file), port }).catch(error => {
  if (error.code !== 'EADDRINUSE') throw error
  return refuse(`Port ${port} is taken; choose another one in the environment variable PORT`)
})
const { buildWebRoot } = await import('../build/build.mjs')
await buildWebRoot(root)
const address = host.viewerAddress(process.env.LANG?.startsWith('zh') ? 'zh-CN' : 'en-US')
console.log(`${file} is shown at\n${address}`)

const hasDesktop = process.platform !== 'linux' || process.env.DISPLAY || process.env.WAYLAND_DISPLAY
if (hasDesktop && process.stdout.isTTY) {
  const [command, ...words] =
    process.platform === 'darwin'
      ? ['open']
      : process.platform === 'win32'
        ? ['cmd', '/c', 'start', '""']
        : ['xdg-open']
  // Without such a program the printed address is enough.
  spawn(command, [...words, address], { stdio: 'ignore', detached: true }).on('error', () => {})
}
