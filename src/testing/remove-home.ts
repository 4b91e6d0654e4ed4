import { rmSync } from 'node:fs'

/** Programs that were started there may still be writing, and would make it fail. */
export function removeHome(home: string): void {
  rmSync(home, { recursive: true, force: true, maxRetries: 10 })
}
