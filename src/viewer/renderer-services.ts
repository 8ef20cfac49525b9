/*
 * Gives renderers two services of the viewer around them: showing a document inside their own, and
 * saving a snapshot of it. The outer call takes what holds for the whole viewer; the function it
 * returns is called with a check that tells whether one document is still the shown one. Options
 * are read anew at each use, since they can change while something is awaited.
 */
import type { NestedRenderOptions, OperationName, RenderContext, ViewerOptions } from './contract'
import type { createViewer } from './controller'
import { isOperationPermitted } from './operations'
import { saveBlobAs } from './output/download'
import type { RendererRegistry } from './renderers/registry'

interface ServiceSettings {
  /** Makes the viewers of documents within documents. */
  createViewer: typeof createViewer
  getOptions(): ViewerOptions
  getRegistry(): RendererRegistry
  renderPurpose: string
  guard(operation: OperationName): boolean | Promise<boolean>
}

/** What renderers may ask of the viewer that shows their document. */
export const createRendererServices = (settings: ServiceSettings) => {
  const { getOptions, getRegistry, renderPurpose, guard } = settings

  const renderNestedBuffer = async (
    buffer: ArrayBuffer,
    extension: string,
    target: HTMLElement,
    nested: NestedRenderOptions = {},
  ): Promise<{ $el: HTMLElement; destroy(): Promise<void> } | undefined> => {
    // The fixed options come after the spread, so they also win over those a renderer passes. The
    // registry is the viewer's own, and no renderers or presets are added to it.
    const viewer = settings.createViewer(target, {
      registry: getRegistry(),
      options: {
        ...(nested.options ?? getOptions()),
        autoRenderers: false,
        rendererMode: 'extend',
        renderers: undefined,
        preset: undefined,
        presets: undefined,
      },
      signal: nested.signal,
      renderPurpose: nested.renderPurpose ?? renderPurpose,
    })
    try {
      const filename = nested.filename ?? `attachment.${extension || 'bin'}`
      await viewer.load({ buffer, filename, type: extension }, { signal: nested.signal })
    } catch (error) {
      // The caller gets no handle when loading fails, so the nested viewer has to be ended here.
      await viewer.destroy('replace')
      throw error
    }
    // Loading can finish although the signal was aborted meanwhile; the answer is then undefined,
    // not an error.
    if (nested.signal?.aborted) {
      await viewer.destroy('replace')
      return undefined
    }
    return { $el: target, destroy: () => viewer.destroy() }
  }

  const downloadSnapshot = async (
    make: Parameters<RenderContext['requestSnapshotDownload']>[0],
    isCurrent: () => boolean,
  ) => {
    // Asked before the guard, after it and after the snapshot is made, because document and
    // toolbar may change during either wait.
    const isAllowed = () =>
      isCurrent() &&
      isOperationPermitted(getOptions().toolbar, 'download') &&
      isOperationPermitted(getOptions().toolbar, 'export-html')
    if (!isAllowed() || !(await guard('download')) || !isAllowed()) return false
    const { watermark } = getOptions()
    // Compared as text, so a change within the same object is noticed too, and a snapshot with an
    // outdated watermark isn't saved.
    const before = JSON.stringify(watermark)
    const { blob, filename } = await make(
      watermark && typeof watermark === 'object' ? Object.freeze({ ...watermark }) : watermark,
    )
    if (!isAllowed() || JSON.stringify(getOptions().watermark) !== before) return false
    saveBlobAs(blob, filename)
    return true
  }

  return (isCurrent: () => boolean) => ({
    renderPurpose,
    renderNestedBuffer,
    requestSnapshotDownload: (make: Parameters<RenderContext['requestSnapshotDownload']>[0]) =>
      downloadSnapshot(make, isCurrent),
  })
}
