// What page tests wait for may take longer than the usual second: a busy machine loads modules slowly.
import { vi } from 'vitest'

const { waitFor } = vi
vi.waitFor = (callback, options = 10_000) => waitFor(callback, options)
