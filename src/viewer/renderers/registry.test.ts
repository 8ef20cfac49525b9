/*
 * Checks the registry and the package installation on top of it, partly with the real catalogue
 * and partly with small made-up definitions. The first tests cover lookup and registration, the
 * later ones how packages are unwrapped and how enhancers take extensions. Failures are checked
 * through `mergeEnhancements`, which must leave the registry it is given as it was.
 */
import { expect, test, vi } from 'vitest'
import type { RendererDefinition, RendererPackage } from '../contract'
import { findDefinitionByExtension, findDefinitionById, rendererDefinitions } from './catalogue'
import { flattenRendererPlugins, installRendererPlugins, mergeEnhancements } from './packages'
import { createRendererRegistry, findRendererDefinition } from './registry'

const definition = (id: string, extensions: string[], more: Partial<RendererDefinition> = {}): RendererDefinition => ({
  id,
  label: id,
  category: 'office',
  extensions,
  ...more,
})

test('the whole catalogue registers, every extension once', () => {
  const registry = createRendererRegistry(rendererDefinitions)
  // Both numbers have to follow the catalogue when it gains or loses an entry. An extension listed
  // by two renderers would already throw while the registry is created.
  expect([registry.list().length, registry.listExtensions().length]).toEqual([47, 275])
  expect(['mpeg', 'xps', 'psd', ' .DOCX'].map(extension => findDefinitionByExtension(extension)?.id)).toEqual([
    'audio',
    'cad',
    'data-asset',
    'office-word-openxml',
  ])
})

test('a definition registered again keeps its place and frees what it dropped', () => {
  const registry = createRendererRegistry([definition('a', ['.DOCX ', 'x']), definition('b', ['y'])])
  // Without "x" in the new list, its old ownership has to go, or the lookup would still lead to
  // "a".
  registry.register(definition('a', ['docx']))
  expect(registry.list().map(({ id }) => id)).toEqual(['a', 'b'])
  expect([registry.getByExtension('Docx')?.id, registry.hasExtension('x')]).toEqual(['a', false])
  expect(() => registry.register(definition('c', ['y']))).toThrow(
    'File extension "y" is already registered by renderer "b".',
  )
})

test('file-name patterns win over extensions', () => {
  const registry = createRendererRegistry([
    definition('gz', ['gz']),
    definition('make', ['mk'], { filenamePatterns: ['makefile'] }),
    definition('tar', ['tar'], { filenamePatterns: ['*.tar.gz'] }),
  ])
  const find = (filename: string) => findRendererDefinition(registry, { filename })?.id
  // "a.TAR.GZ" also ends in an extension that "gz" owns, yet the pattern is tried first.
  // "src/Makefile" is matched by its last part in lower case.
  expect(['src/Makefile', 'a.TAR.GZ', 'a.gz', 'a'].map(find)).toEqual(['make', 'tar', 'gz', undefined])
})

const install = (registry: ReturnType<typeof createRendererRegistry>, definitions: RendererDefinition[]) => {
  const plugin: RendererPackage = { id: 'p', label: 'p', definitions, handlers: [] }
  // The package is wrapped in two arrays and a holder, so each installation also goes through the
  // unwrapping.
  return installRendererPlugins({
    registry,
    plugins: flattenRendererPlugins([[{ renderers: plugin }]]),
    registerHandler: vi.fn(),
  })
}

test('only packages can be installed', () => {
  // A bare name and an object with neither `renderers` nor `definitions` both reach the final
  // throw.
  const wrong = ['@paxel/renderer-word', { wordRendererPackage: {} }] as unknown as RendererPackage[]
  for (const input of wrong) expect(() => flattenRendererPlugins(input)).toThrow('`renderers` takes packages')
})

test('an enhancer takes extensions over, and can be installed again', async () => {
  const registry = createRendererRegistry(rendererDefinitions)
  const enhancer = findDefinitionById('photoshop-design')!
  // In the second round "data-asset" no longer lists "psd"; the claim passes because the enhancer
  // itself holds it.
  for (let round = 0; round < 2; round++) await install(registry, [enhancer])
  expect(registry.getByExtension('psd')?.id).toBe('photoshop-design')
  expect(registry.getById('data-asset')?.extensions).not.toContain('psd')
})

/**
 * A valid claim on "o", of which each row spoils one part. An explicit undefined in `more`
 * overrides the default too.
 */
const enhancing = (more: Partial<RendererDefinition>) =>
  definition('new', ['n'], { enhancesRendererId: 'owner', enhancesExtensions: ['o'], ...more })

// The first row declares no enhancement, so it passes validation and fails only in the trial
// registration.
test.each([
  [definition('new', ['o']), 'File extension "o" is already registered by renderer "owner".'],
  [enhancing({ enhancesExtensions: undefined }), 'must declare both enhancesRendererId and enhancesExtensions.'],
  [enhancing({ enhancesRendererId: ' ' }), 'Renderer "new" enhancement owner must not be empty.'],
  [enhancing({ enhancesExtensions: [] }), 'enhancement extensions must not be empty.'],
  [enhancing({ enhancesRendererId: 'new' }), 'cannot enhance its own definition.'],
  [enhancing({ extensions: ['o'] }), 'must not own and enhance extension "o" simultaneously.'],
  [enhancing({ enhancesRendererId: 'nobody' }), 'Renderer "new" enhances unknown renderer "nobody".'],
  [enhancing({ enhancesExtensions: ['z'] }), 'because renderer "owner" does not own it.'],
  [enhancing({ enhancesExtensions: ['taken'] }), 'is claimed by both "first" and "new".'],
])('a conflicting package fails and changes nothing (%#)', (conflicting, message) => {
  // "first" lists "taken" in both places, as a merged enhancer does, so it counts as holding that
  // claim from "owner".
  const registry = createRendererRegistry([
    definition('owner', ['o']),
    definition('first', ['f', 'taken'], { enhancesRendererId: 'owner', enhancesExtensions: ['taken'] }),
  ])
  const before = registry.list()
  expect(() => mergeEnhancements(registry, [conflicting])).toThrow(message)
  expect(registry.list()).toEqual(before)
})
