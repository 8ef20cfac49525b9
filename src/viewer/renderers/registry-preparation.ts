/*
 * Builds the renderer registry from a viewer's options and installs packages into it. `prepare`
 * compares a key of the present options with the last one and starts an installation only when
 * they differ. An installation picks a base registry, gathers packages from the store, the presets
 * and `renderers`, in that order, and puts wrapped handlers into the definitions. The `registry`
 * getter gives the newest base even while its packages are still going in, so callers that need
 * them await `prepare` first.
 */
import type { ViewerOptions } from '../contract'
import { createDefaultRendererBundle } from './builtin'
import { wrapRenderHandler } from './dispatch'
import {
  autoRendererPresetStore,
  flattenRendererPlugins,
  installRendererPlugins,
  namesPreset,
  resolvePresetInputs,
} from './packages'
import { createRendererRegistry, type RendererRegistry } from './registry'

/**
 * An explicit setting wins; without one, presets are installed unless the mode is "replace".
 */
const installsPresets = ({ autoRenderers, rendererMode }: ViewerOptions) => {
  const enabled = typeof autoRenderers === 'object' ? autoRenderers.enabled : autoRenderers
  return enabled ?? rendererMode !== 'replace'
}

/** Keeps the registry that a viewer's options ask for, and builds it anew only when they change. */
export const createRegistryPreparation = (
  getOptions: () => ViewerOptions,
  getGiven: () => RendererRegistry | undefined,
) => {
  const createBase = () => {
    const { rendererMode, builtinRenderers } = getOptions()
    if (rendererMode === 'replace') return createRendererRegistry()
    return getGiven() ?? createDefaultRendererBundle({ builtinRenderers }).registry
  }
  // Values are compared by identity, so a new array with the same packages counts as a change. The
  // store's version matters only where the options depend on the store.
  const keyOf = (options: ViewerOptions) => {
    const { rendererMode, builtinRenderers, renderers, preset, presets } = options
    const auto = installsPresets(options)
    const followsStore = auto || namesPreset(preset) || namesPreset(presets)
    const storeVersion = followsStore ? autoRendererPresetStore().version : 0
    return [rendererMode, builtinRenderers, renderers, preset, presets, auto, storeVersion]
  }

  let registry = createBase()
  let key: unknown[] = []
  let prepared = Promise.resolve()

  const install = async () => {
    const options = getOptions()
    const base = (registry = createBase())
    const plugins = flattenRendererPlugins([
      ...(installsPresets(options) ? [...autoRendererPresetStore().presets.values()].map(({ input }) => input) : []),
      ...resolvePresetInputs(options.preset),
      ...resolvePresetInputs(options.presets),
      options.renderers,
    ])
    if (!plugins.length) return
    await installRendererPlugins({
      registry: base,
      plugins,
      registerHandler({ rendererId, handler }) {
        const definition = base.getById(rendererId)
        // A handler without a registered definition is passed over.
        if (!definition) return
        const allowUrlSource = definition.sourceAccess === 'stream-preferred'
        base.register({ ...definition, load: wrapRenderHandler({ handler, rendererId, allowUrlSource }) })
      },
    })
  }

  return {
    get registry() {
      return registry
    },
    /** Resolves when the registry stands; the same options fail with the same error until they change. */
    prepare() {
      const wanted = keyOf(getOptions())
      if (wanted.length !== key.length || wanted.some((value, index) => value !== key[index])) {
        key = wanted
        // The key is set before the work ends, so calls made meanwhile share one promise.
        prepared = install()
      }
      return prepared
    },
  }
}
