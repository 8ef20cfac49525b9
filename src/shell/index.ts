export { type MountConfig, mountViewer, type ViewerHandle, type ViewerProps } from './mount'
export type { ShellState } from './state'
