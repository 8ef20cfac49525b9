// Times the codecs: node bench/codecs.mjs
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { deflateSync } from 'node:zlib'
import { unzlibSync } from 'fflate'
import { build } from 'vite'

const repository = fileURLToPath(new URL('..', import.meta.url))
const out = join(repository, '.cache/bench-codecs')
const entry = Object.fromEntries(['inflate'].map(name => [name, join(repository, `src/codecs/core/${name}.ts`)]))
await build({
  configFile: false,
  logLevel: 'warn',
  build: { outDir: out, minify: false, lib: { entry, formats: ['es'] } },
})
/** @param {string} name */
const load = name => import(pathToFileURL(join(out, `${name}.js`)).href)

/**
 * The best of several runs, in milliseconds.
 * @param {() => unknown} run
 */
const time = run => {
  let best = Number.POSITIVE_INFINITY
  for (let turn = 0; turn < 5; turn++) {
    const start = performance.now()
    run()
    best = Math.min(best, performance.now() - start)
  }
  return best
}

/** @param {string} what @param {number} milliseconds */
const report = (what, milliseconds) => console.log(`${what.padEnd(52)} ${milliseconds.toFixed(1).padStart(8)} ms`)

const words = 'the picture of an old document holds lines and text in many sizes'.split(' ')
let seed = 1
const random = () => (seed = (seed * 48271) % 2147483647) / 2147483647
const plain = Buffer.alloc(100 * 1024 * 1024)
for (let at = 0; at < plain.length; ) {
  at += plain.write(`${words[Math.floor(random() * words.length)]} ${Math.floor(random() * 1000)} `, at)
}
const packed = deflateSync(plain)
const { inflateZlib } = await load('inflate')
report(
  'inflate 100 MB of text',
  time(() => inflateZlib(packed, plain.length)),
)
report(
  '  the same by fflate',
  time(() => unzlibSync(packed, { out: new Uint8Array(plain.length) })),
)

rmSync(out, { recursive: true })
