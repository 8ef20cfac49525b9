// Renderer packages: how they are found, how a definition takes over extensions of another, and how they are installed.

import type {
  PresetInput,
  RendererDefinition,
  RendererHandlerEntry,
  RendererInput,
  RendererPackage,
  RendererRegistryView,
} from '../contract'
import { createRendererRegistry, normalizeRendererDefinition, type RendererRegistry } from './registry'

/**
 * One extension that `enhancerId` takes from `ownerId`. The registry stores no claims as such;
 * they are read back from its definitions whenever they are needed.
 */
interface EnhancementClaim {
  enhancerId: string
  ownerId: string
  extension: string
}

const claimKey = (ownerId: string, extension: string) => `${ownerId}\n${extension}`

/**
 * A merged enhancer lists a taken extension both in `extensions` and in `enhancesExtensions`. Only
 * where the registry also names it as the holder does the claim still stand.
 */
const claimsHeldBy = (registry: RendererRegistry) =>
  registry
    .list()
    .flatMap(({ id, enhancesRendererId: ownerId, enhancesExtensions = [], extensions }) =>
      enhancesExtensions
        .filter(extension => extensions.includes(extension) && registry.getByExtension(extension)?.id === id)
        .map((extension): EnhancementClaim => ({ enhancerId: id, ownerId: ownerId ?? '', extension })),
    )

/** Checks which extensions definitions want to take over from others. Throws when a claim can't hold. */
export const validateEnhancements = (registry: RendererRegistry, definitions: readonly RendererDefinition[]) => {
  // Registry lookups work on normalized extensions, so the definitions are normalized before
  // anything is compared.
  const normalizedDefinitions = definitions.map(normalizeRendererDefinition)
  // Starting from the claims already held lets a newcomer collide with an enhancer from an earlier
  // installation, not just with one of the same batch.
  const claims = new Map(claimsHeldBy(registry).map(claim => [claimKey(claim.ownerId, claim.extension), claim]))

  for (const { id, extensions, enhancesRendererId, enhancesExtensions } of normalizedDefinitions) {
    const refuse = (reason: string) => {
      throw new Error(`Renderer "${id}" ${reason}`)
    }
    if ((enhancesRendererId === undefined) !== (enhancesExtensions === undefined)) {
      refuse('enhancement must declare both enhancesRendererId and enhancesExtensions.')
    }
    // Leaves out definitions that enhance nothing; one that declares only half of the pair has
    // already thrown.
    if (enhancesRendererId === undefined || !enhancesExtensions) continue
    const ownerId = enhancesRendererId.trim()
    if (!ownerId) refuse('enhancement owner must not be empty.')
    if (!enhancesExtensions.length) refuse('enhancement extensions must not be empty.')
    if (ownerId === id) refuse('cannot enhance its own definition.')
    for (const extension of enhancesExtensions) {
      if (!extension) refuse('enhancement extension must not be empty.')
      if (extensions.includes(extension)) {
        refuse(`must not own and enhance extension "${extension}" simultaneously.`)
      }
      const earlier = claims.get(claimKey(ownerId, extension))
      // The same id may claim again, so that an enhancer can be installed twice or replaced by a
      // newer definition.
      if (earlier && earlier.enhancerId !== id) {
        throw new Error(
          `Renderer enhancement collision: extension "${extension}" from "${ownerId}" is claimed by both ` +
            `"${earlier.enhancerId}" and "${id}".`,
        )
      }
      claims.set(claimKey(ownerId, extension), { enhancerId: id, ownerId, extension })
    }
  }

  // Owners are looked up only after the loop, so an enhancer may stand before its owner in the
  // list. A definition in the batch counts before a registered one of the same id.
  for (const { enhancerId, ownerId, extension } of claims.values()) {
    const owner = normalizedDefinitions.find(({ id }) => id === ownerId) ?? registry.getById(ownerId)
    if (!owner) throw new Error(`Renderer "${enhancerId}" enhances unknown renderer "${ownerId}".`)
    // Once taken, an extension is gone from its owner's list. The claim then still holds because
    // the registry gives the extension to the enhancer, which is what lets a second installation
    // pass.
    if (!owner.extensions.includes(extension) && registry.getByExtension(extension)?.id !== enhancerId) {
      throw new Error(
        `Renderer "${enhancerId}" cannot enhance extension "${extension}" because renderer "${ownerId}" does not own it.`,
      )
    }
  }
  return { claims: [...claims.values()], normalizedDefinitions }
}

/** The definitions to register, in this order, so that owners let go before enhancers take. Changes no registry. */
export const mergeEnhancements = (registry: RendererRegistry, definitions: readonly RendererDefinition[]) => {
  const { claims, normalizedDefinitions } = validateEnhancements(registry, definitions)
  // With an owner of ["o", "p"] and an enhancer of ["n"] that claims "o", the owner becomes ["p"]
  // and the enhancer ["n", "o"]. The set keeps an enhancer that already lists "o" from listing it
  // twice.
  const reshape = (definition: RendererDefinition): RendererDefinition => {
    const claimed = claims.filter(claim => claim.ownerId === definition.id).map(claim => claim.extension)
    const extensions = new Set([...definition.extensions, ...(definition.enhancesExtensions ?? [])])
    return { ...definition, extensions: [...extensions].filter(extension => !claimed.includes(extension)) }
  }
  const isNew = (id: string) => normalizedDefinitions.some(definition => definition.id === id)
  // Owners known only to the registry must be registered again with their shortened lists. The
  // lookup can't miss, because validation has thrown for any unknown owner.
  const outsideOwners = [...new Set(claims.map(claim => claim.ownerId))]
    .filter(id => !isNew(id))
    .map(id => registry.getById(id)!)
  // `register` throws while another id still owns an extension, so an enhancer that came before
  // its owner would fail.
  const merged = [
    ...outsideOwners,
    ...normalizedDefinitions.filter(definition => !definition.enhancesRendererId),
    ...normalizedDefinitions.filter(definition => definition.enhancesRendererId),
  ].map(reshape)

  // `register` frees and replaces a definition before it can throw, so a conflict would leave the
  // real registry half changed. The copy meets it first.
  const trial = createRendererRegistry(registry.list())
  for (const definition of merged) trial.register(definition)
  return { definitions: merged }
}

const registerMerged = (registry: RendererRegistry, definitions: readonly RendererDefinition[]) => {
  for (const definition of mergeEnhancements(registry, definitions).definitions) registry.register(definition)
}

/** What a package's `install` sees of a registry. */
export const pluginRegistryView = (registry: RendererRegistry): RendererRegistryView => ({
  ...registry,
  // Sends a definition through the same merge, so an enhancer registered from `install` follows
  // the same rules. The spread copies work on the original registry, as its methods share state by
  // closure and not through `this`.
  register: definition => registerMerged(registry, [definition]),
})

interface Installation {
  registry: RendererRegistry
  plugins: readonly RendererPackage[]
  registerHandler(entry: RendererHandlerEntry): void
}

/** Installs packages together, so that one may take over extensions of another. */
export const installRendererPlugins = async ({ registry, plugins, registerHandler }: Installation) => {
  // All definitions go in as one batch before the first handler, so a handler can find its
  // definition and an enhancer its owner, whatever the order of the packages.
  registerMerged(
    registry,
    plugins.flatMap(plugin => plugin.definitions),
  )
  for (const plugin of plugins) {
    plugin.handlers.forEach(registerHandler)
    // Packages are finished one after another. When one rejects, those after it get no handlers,
    // though their definitions are registered already.
    await plugin.install?.({ registry: pluginRegistryView(registry), registerHandler })
  }
  return registry
}

/**
 * Nothing gives an empty list, and arrays and `{ renderers }` holders are opened to any depth:
 * `[[{ renderers: p }]]` becomes `[p]`. A package is known by its `definitions`.
 */
export const flattenRendererPlugins = (input: RendererInput): RendererPackage[] => {
  if (!input) return []
  if (Array.isArray(input)) return input.flatMap(flattenRendererPlugins)
  if (typeof input === 'object' && 'renderers' in input) return flattenRendererPlugins(input.renderers)
  if (typeof input === 'object' && 'definitions' in input) return [input]
  throw new TypeError('`renderers` takes packages, such as `wordRendererPackage` from src/word/package.ts.')
}

interface AutoRendererPresetStore {
  version: number
  presets: Map<string, { input: RendererInput; packageName?: string; id?: string }>
}

const storeKey = '__korvel_paxel_auto_renderer_presets__'

/** Presets that packages on the page offer by themselves; `version` rises with every change. */
export const autoRendererPresetStore = (): AutoRendererPresetStore => {
  // The store lives on the global object, so separately loaded scripts reach the same one.
  const page = globalThis as unknown as Record<typeof storeKey, AutoRendererPresetStore | undefined>
  return (page[storeKey] ??= { version: 0, presets: new Map() })
}

const findPreset = (name: string) => {
  const { presets } = autoRendererPresetStore()
  const full = name.startsWith('@paxel/preset-') ? name : `@paxel/preset-${name}`
  return presets.get(name) ?? [...presets.values()].find(({ packageName, id }) => packageName === full || id === full)
}

/**
 * An unknown name gives no input and no error, since its preset may be added to the store later.
 */
export const resolvePresetInputs = (preset: PresetInput): RendererInput[] => {
  if (!preset) return []
  if (typeof preset === 'string') {
    const found = findPreset(preset)
    return found ? [found.input] : []
  }
  return Array.isArray(preset) ? preset.flatMap(resolvePresetInputs) : [preset as RendererInput]
}

/** Whether a preset is given by name, so that what it stands for may still change. */
export const namesPreset = (preset: PresetInput): boolean =>
  typeof preset === 'string' || (Array.isArray(preset) && preset.some(namesPreset))
