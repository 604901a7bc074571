import { vi } from 'vitest'

/** A busy machine takes its time: what a test waits for may come later than within the usual second. */
const PATIENCE = 25_000

const { waitFor, waitUntil } = vi
vi.waitFor = (callback, options = PATIENCE) => waitFor(callback, options)
vi.waitUntil = (callback, options = PATIENCE) => waitUntil(callback, options)
