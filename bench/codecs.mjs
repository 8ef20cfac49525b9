// Times the codecs, and the reader of old presentations: node bench/codecs.mjs
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { deflateSync } from 'node:zlib'
import { unzlibSync } from 'fflate'
import { build } from 'vite'
import { oldDeck } from './cases/ppt.mjs'

const repository = fileURLToPath(new URL('..', import.meta.url))
const out = join(repository, '.cache/bench-codecs')
/**
 * Maps the last piece of each path to its source, so that load('vector') finds what was built from
 * src/codecs/pictures/metafiles/vector.ts.
 */
const entry = Object.fromEntries(
  ['codecs/binary/inflate', 'codecs/pictures/metafiles/vector', 'ppt/model/parser'].map(path => [
    path.split('/').pop(),
    join(repository, `src/${path}.ts`),
  ]),
)
// Must be done before load is called, which imports the modules written here.
await build({
  configFile: false,
  logLevel: 'warn',
  build: { outDir: out, minify: false, lib: { entry, formats: ['es'] } },
})
/** @param {string} name */
const load = name => import(pathToFileURL(join(out, `${name}.js`)).href)

/**
 * The best run of at least three and two seconds, in milliseconds.
 * @param {() => unknown} run
 */
const time = run => {
  let best = Number.POSITIVE_INFINITY
  const begin = performance.now()
  // Goes on until both limits are met: a run of 5 ms is repeated about 400 times, one of 3 seconds
  // runs three times. The minimum counts, because other work on the machine can only make a run
  // slower.
  for (let turn = 0; turn < 3 || performance.now() - begin < 2000; turn++) {
    const start = performance.now()
    run()
    best = Math.min(best, performance.now() - start)
  }
  return best
}

/** @param {string} what @param {number} milliseconds */
const report = (what, milliseconds) => console.log(`${what.padEnd(52)} ${milliseconds.toFixed(1).padStart(8)} ms`)

const words = 'the picture of an old document holds lines and text in many sizes'.split(' ')
/**
 * Divided by its modulus, the state gives fractions above 0 and below 1, so an index made from one
 * stays within words. The fixed start gives the same text and metafile in each run.
 */
let seed = 1
const random = () => (seed = (seed * 48271) % 2147483647) / 2147483647
const plain = Buffer.alloc(100 * 1024 * 1024)
// write returns how many bytes it stored and cuts what doesn't fit, so the position ends exactly
// at the length of the buffer.
for (let at = 0; at < plain.length; ) {
  at += plain.write(`${words[Math.floor(random() * words.length)]} ${Math.floor(random() * 1000)} `, at)
}
const packed = deflateSync(plain)
const { inflateZlib } = await load('inflate')
report(
  'inflate 100 MB of text',
  time(() => inflateZlib(packed, plain.length)),
)
// The output array is made within the timed run, so its allocation counts.
report(
  '  the same by fflate',
  time(() => unzlibSync(packed, { out: new Uint8Array(plain.length) })),
)

/** @param {number} type @param {number[]} values */
const record = (type, ...values) => Buffer.from(Uint32Array.of(type, 8 + values.length * 4, ...values).buffer)
/** @param {number} count */
const values = count => Array.from({ length: count }, () => Math.floor(random() * 1000))
/**
 * A record holds its type, its size in bytes and its values, so record(17, 8) takes 12 bytes.
 * After two opening records, 2500 rounds of four make the 10,000.
 */
const metafile = Buffer.concat([
  record(1, 0, 0, 1000, 1000, ...values(18)),
  record(17, 8),
  ...Array.from({ length: 10_000 / 4 }, () => [
    record(27, ...values(2)),
    record(54, ...values(2)),
    record(3, 0, 0, 0, 0, 8, ...values(16)),
    record(84, 0, 0, 0, 0, 1, 0, 0, ...values(2), 8, 92, 0x100, 60, ...values(8), ...new Array(4).fill(0x410042)),
  ]).flat(),
])
const { convertMetafileToSvg } = await load('vector')
report(
  'convert a metafile of 10,000 records',
  time(() => convertMetafileToSvg('image/emf', metafile)),
)

const { parsePpt } = await load('parser')
/**
 * Made outside the timed function, so that only the reading is measured.
 */
const slides = oldDeck(200, 130)
report(
  'read an old presentation of 200 slides, 10 MB',
  time(() => parsePpt(slides)),
)

rmSync(out, { recursive: true })
