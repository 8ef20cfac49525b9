// The host app in small: serves the web root, one document and the endpoints through which app and page talk.
import { createReadStream, existsSync } from 'node:fs'
import { stat } from 'node:fs/promises'
import { createServer } from 'node:http'
import { basename, extname, join, normalize } from 'node:path'
import { fileURLToPath } from 'node:url'

/** @type {Record<string, string>} */
const contentTypes = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.mjs': 'text/javascript',
  '.css': 'text/css',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
  '.wasm': 'application/wasm',
  '.pdf': 'application/pdf',
  '.docx': 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
}

/** @param {string} file */
const contentType = file => contentTypes[extname(file).toLowerCase()] ?? 'application/octet-stream'

/**
 * @typedef {object} HostedDocument
 * @property {string} name the file name, which the page gets in its address
 * @property {string} [file] where its bytes lie
 * @property {Uint8Array} [bytes] its bytes, when they lie nowhere
 *
 * @typedef {object} ReadingState the answer of /document/reading-state
 * @property {string} documentId
 * @property {string} session
 * @property {unknown} [initialState]
 *
 * @typedef {object} HostOptions
 * @property {string} root the web root that the build wrote
 * @property {HostedDocument} [document] without one, its address answers 404
 * @property {ReadingState} [readingState] the kept reading position; without one the host keeps none
 * @property {string} [searchSession] without one the page searches by itself
 * @property {boolean} [acceptsUpdates] false: the host refuses reading positions
 * @property {number} [port]
 */

/**
 * Starts a host. Its options may be changed while it runs; `requests` lists what the page asked for.
 * @param {HostOptions} options
 */
export const startHost = async options => {
  /** @type {URL[]} */
  const requests = []

  /**
   * @param {import('node:http').ServerResponse} response
   * @param {string} file
   */
  const sendFile = async (response, file, type = contentType(file)) => {
    const found = await stat(file).catch(() => undefined)
    if (!found?.isFile()) return response.writeHead(404).end()
    response.writeHead(200, { 'content-type': type, 'content-length': found.size })
    createReadStream(file).pipe(response)
  }

  /**
   * @param {import('node:http').ServerResponse} response
   * @param {unknown} [value]
   */
  const sendJson = (response, value) =>
    value === undefined
      ? response.writeHead(404).end()
      : response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify(value))

  const server = createServer((request, response) => {
    // A path that begins with two slashes would be taken for a host.
    const url = new URL(`http://host${request.url?.startsWith('/') ? request.url : '/'}`)
    requests.push(url)
    // The app serves its pages in the same way: to read, and nothing else.
    if (request.method !== 'GET' && request.method !== 'HEAD') {
      return response.writeHead(405, { allow: 'GET, HEAD' }).end()
    }
    const { document } = options
    switch (url.pathname) {
      case '/document/content':
        if (document?.file) return sendFile(response, document.file, contentType(document.name))
        if (!document?.bytes) return response.writeHead(404).end()
        return response.writeHead(200, { 'content-type': contentType(document.name) }).end(document.bytes)
      case '/document/reading-state':
        return sendJson(response, options.readingState)
      case '/document/reading-state/update':
        return sendJson(response, { accepted: options.acceptsUpdates !== false })
      case '/document/pdf-search':
        return sendJson(response, options.searchSession && { session: options.searchSession })
      case '/document/pdf-search/result':
        return response.writeHead(200).end()
    }
    let path = ''
    try {
      path = decodeURIComponent(url.pathname)
    } catch {
      return response.writeHead(400).end()
    }
    // A URL path begins with a slash and normalising it takes out every "..", so nothing outside the root is reached.
    sendFile(response, join(options.root, normalize(path.endsWith('/') ? `${path}index.html` : path)))
  })
  await new Promise((resolve, reject) => {
    server.once('error', reject)
    server.listen(options.port ?? 0, '127.0.0.1', () => resolve(undefined))
  })
  const address = /** @type {import('node:net').AddressInfo} */ (server.address())
  const origin = `http://127.0.0.1:${address.port}`

  return {
    origin,
    options,
    requests,
    /** The address at which the app opens the viewer page for the current document. */
    viewerAddress(locale = 'en-US') {
      const name = options.document?.name
      const query = new URLSearchParams(name === undefined ? { locale } : { name, locale })
      return `${origin}/office/index.html?${query}`
    },
    close: () =>
      new Promise(resolve => {
        server.close(resolve)
        server.closeAllConnections()
      }),
  }
}

/**
 * The document that a file on this machine holds.
 * @param {string} file
 * @returns {HostedDocument}
 */
export const documentOf = file => ({ name: basename(file), file })

/** The web root that `npm run build` writes. Throws where there is none yet. */
export const builtSite = () => {
  const root = fileURLToPath(new URL('../dist', import.meta.url))
  if (!existsSync(root)) throw new Error('There is no built site yet: npm run build')
  return root
}
