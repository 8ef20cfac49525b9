// How the viewer page gets its scripts: in few files, and early.
import { fileURLToPath } from 'node:url'

/** The module with which the viewer begins. */
const documentOpener = fileURLToPath(new URL('../src/shell/host/show-document.ts', import.meta.url))

/**
 * Lets the page ask for its scripts at once. One with a policy fetches them one by one, as it comes to them: the module
 * waits for the whole page anyway, so its tag goes before the classic script's. What the module loads as it begins is
 * already on its way then.
 * @type {import('vite').Plugin}
 */
export const scriptsAtOnce = {
  name: 'scripts-at-once',
  transformIndexHtml: {
    order: 'post',
    handler(html, { bundle = {} }) {
      const chunks = Object.values(bundle).filter(file => file.type === 'chunk')
      const begun = chunks.find(chunk => chunk.isEntry)?.fileName
      const viewer = chunks.find(chunk => chunk.moduleIds.includes(documentOpener))
      if (!viewer) throw new Error('The page can’t find the script that opens documents.')
      const ahead = new Set([viewer.fileName])
      for (const name of ahead) {
        for (const imported of chunks.find(chunk => chunk.fileName === name)?.imports ?? []) {
          if (imported !== begun) ahead.add(imported)
        }
      }
      const links = [...ahead].map(name => `\n    <link rel="modulepreload" crossorigin href="./${name}">`).join('')
      const [classic = ''] = /\s*<script\s+src="[^"]*"><\/script>/.exec(html) ?? []
      return html.replace(classic, '').replace(/(?=\s*<\/head>)/, classic + links)
    },
  },
}

const docxViews = ['docx-view', 'docx-converter'].map(name =>
  fileURLToPath(new URL(`../src/word/view/${name}.ts`, import.meta.url)),
)

/**
 * Puts what Word needs for every document of today into one file.
 * @type {import('rolldown').CodeSplittingNameFunction}
 */
const docxName = (id, graph) => {
  const modules = new Set(docxViews)
  for (const name of modules) {
    for (const imported of graph.getModuleInfo(name)?.importedIds ?? []) {
      if (imported.includes('/src/word/')) modules.add(imported)
    }
  }
  return modules.has(id) ? 'word' : null
}

/**
 * Every file that the page asks for passes through the host app, so there are few of them for each document. None of these
 * holds what only some readers ask for.
 */
export const sharedFiles = [
  { name: 'start', tags: [/** @type {const} */ ('$initial')], priority: 3 },
  { name: docxName, debugName: 'word', priority: 2, includeDependenciesRecursively: false },
  {
    name: 'viewer',
    test: /src\/(?:shell|locales|viewer(?!\/(?:output|sanitizer|image)))\//,
    minShareCount: 2,
    priority: 1,
    includeDependenciesRecursively: false,
  },
]
