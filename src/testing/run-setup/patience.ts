// Makes `vi.waitFor` and `vi.waitUntil` wait longer than by default, since the disk and other processes can be slow on a busy
// machine. Tests that pass don't take longer for it.

import { vi } from 'vitest'

const PATIENCE_MS = 20_000

const { waitFor, waitUntil } = vi
vi.waitFor = (callback, options = PATIENCE_MS) => waitFor(callback, options)
vi.waitUntil = (callback, options = PATIENCE_MS) => waitUntil(callback, options)
