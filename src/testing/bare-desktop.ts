import { beforeEach } from 'vitest'
import { type Desktop, useDesktop } from '../platform/desktop.ts'

type Parts = { [P in keyof Desktop]?: Partial<Desktop[P]> }

/** Sets a desktop that has only the given parts, for tests that need no others. */
export function useBareDesktop(parts: Parts = {}): void {
  beforeEach(() => useDesktop({ application: { version: '1.2.3', locale: () => 'en' }, ...parts } as Desktop))
}
