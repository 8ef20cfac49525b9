// npm start [-- FILE]: opens a document in the viewer page, as the host app would.
import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { installPackages, repository } from './prepare.mjs'
import { documentOf, startHost } from './server.mjs'

const file = resolve(process.argv[2] ?? join(repository, 'host/welcome.docx'))
if (!existsSync(file)) {
  console.error(`There is no file ${file}`)
  process.exit(1)
}
installPackages()
const root = join(repository, 'dist')
const { buildWebRoot } = await import('../build/build.mjs')
await buildWebRoot(root)

const host = await startHost({ root, document: documentOf(file), port: Number(process.env.PORT) || undefined })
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
