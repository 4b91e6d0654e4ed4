import { beforeEach } from 'vitest'
import { type Desktop, useDesktop } from '../platform/desktop.ts'

type Parts = { [P in keyof Desktop]?: Partial<Desktop[P]> }

/** For tests that need little of a desktop: what is not given does not exist. */
export function useBareDesktop(parts: Parts = {}): void {
  beforeEach(() => useDesktop({ application: { version: '1.2.3' }, ...parts } as Desktop))
}
