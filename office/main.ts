import { startViewerPage } from '../src/shell/host'

dispatchEvent(new Event('viewer-page-start'))
startViewerPage()
