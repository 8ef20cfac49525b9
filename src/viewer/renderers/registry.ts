import type { RendererDefinition } from '../contract'
import { baseFileName, extensionOf, normalizeExtension } from '../source/source'

/** A copy of a definition with its extensions in plain form. */
export const normalizeRendererDefinition = (definition: RendererDefinition): RendererDefinition => ({
  ...definition,
  extensions: definition.extensions.map(normalizeExtension),
  ...(definition.enhancesExtensions && {
    enhancesExtensions: definition.enhancesExtensions.map(normalizeExtension),
  }),
})

/** Holds definitions by id, in the order in which ids first came, and knows which one owns an extension. */
export const createRendererRegistry = (definitions: readonly RendererDefinition[] = []) => {
  const byId = new Map<string, RendererDefinition>()
  const owners = new Map<string, string>()

  const release = (id: string) => {
    for (const [extension, owner] of owners) if (owner === id) owners.delete(extension)
  }
  const getByExtension = (extension: string) => byId.get(owners.get(normalizeExtension(extension)) ?? '')

  const registry = {
    /** Replaces a definition of the same id in place. Throws when another one owns an extension of it. */
    register(definition: RendererDefinition) {
      const normalized = normalizeRendererDefinition(definition)
      release(definition.id)
      byId.set(definition.id, normalized)
      for (const extension of normalized.extensions) {
        const owner = owners.get(extension)
        if (owner !== undefined && owner !== definition.id) {
          throw new Error(`File extension "${extension}" is already registered by renderer "${owner}".`)
        }
        owners.set(extension, definition.id)
      }
    },
    unregister(id: string) {
      release(id)
      return byId.delete(id)
    },
    getById: (id: string) => byId.get(id),
    getByExtension,
    hasExtension: (extension: string) => getByExtension(extension) !== undefined,
    list: () => [...byId.values()],
    listExtensions: () => [...owners.keys()].sort(),
  }
  for (const definition of definitions) registry.register(definition)
  return registry
}

export type RendererRegistry = ReturnType<typeof createRendererRegistry>

const matchesPattern = (name: string) => (pattern: string) => {
  const wanted = pattern.trim().toLowerCase()
  return wanted !== '' && (wanted.startsWith('*.') ? name.endsWith(wanted.slice(1)) : name === wanted)
}

/** The definition that opens a file: by file-name pattern, then by the given extension or that of the name. */
export const findRendererDefinition = (
  registry: Pick<RendererRegistry, 'list' | 'getByExtension'>,
  { filename = '', extension = '' }: { filename?: string; extension?: string },
) => {
  const name = filename && baseFileName(filename, '').toLowerCase()
  const named = name && registry.list().find(definition => definition.filenamePatterns?.some(matchesPattern(name)))
  if (named) return named
  const type = normalizeExtension(extension) || extensionOf(filename)
  return type ? registry.getByExtension(type) : undefined
}
