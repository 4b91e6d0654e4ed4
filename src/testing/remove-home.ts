import { rmSync } from 'node:fs'

/** Deletes the home folder of a test. It tries several times, since programs that the test has started may still write to it. */
export function removeHome(home: string): void {
  rmSync(home, { recursive: true, force: true, maxRetries: 10 })
}
