import { VERSION } from '../model/parser'

/** What this library is, for programs that choose one. */
export const getPptPackageManifest = () =>
  Object.freeze({
    kind: 'slidor-package-manifest/1',
    product: 'Korvel PPT Viewer',
    format: 'PowerPoint 97-2003 (.ppt)',
    packageName: '@paxel/ppt',
    packageVersion: VERSION,
    renderer: 'svg-canvas',
    watermarkRequired: false,
    wasmRequired: false,
    workerFile: 'worker.mjs',
    sourceRepositoryPrivate: true,
  })
