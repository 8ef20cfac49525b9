// An embedding page that permits everything, for the tests of what leaves the viewer.
import { mountViewer } from '../src/shell'
import { wordRendererPackage } from '../src/word/package'

const viewer = mountViewer(document.getElementById('viewer')!, {
  url: '/document/content',
  filename: new URLSearchParams(location.search).get('name') ?? '',
  options: { renderers: wordRendererPackage, locale: 'en-US' },
  onStateChange({ ready }) {
    if (ready) document.title = 'office-ready'
  },
})
Object.assign(window, { viewer })
