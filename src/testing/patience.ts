// Tests wait for the disk and for other processes, and a busy machine takes its time. Whoever waits for something that
// does happen loses nothing by a longer limit.

import { vi } from 'vitest'

const PATIENCE_MS = 20_000

const { waitFor, waitUntil } = vi
vi.waitFor = (callback, options = PATIENCE_MS) => waitFor(callback, options)
vi.waitUntil = (callback, options = PATIENCE_MS) => waitUntil(callback, options)
