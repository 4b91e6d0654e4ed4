// Journeys go through the built application, so it is built before them when a source has changed.

import { execFileSync } from 'node:child_process'
import { join } from 'node:path'

export function setup(): void {
  // The test runner's own mode would make another build than users get.
  const { NODE_ENV: _, VITEST: __, ...env } = process.env
  execFileSync(process.execPath, [join(import.meta.dirname, '..', 'scripts', 'build.ts')], {
    env,
    stdio: 'inherit',
  })
}
