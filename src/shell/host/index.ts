export { startViewerPage } from './start'
