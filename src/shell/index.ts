export { type MountConfig, mountViewer, type ShellState, type ViewerHandle, type ViewerProps } from './mount'
