// Builds the application before the journeys if a source file has changed, since they test the built application.

import { execFileSync } from 'node:child_process'
import { join } from 'node:path'

export function setup(): void {
  // Without these two variables, the build is the same as the one that users get.
  const { NODE_ENV: _, VITEST: __, ...env } = process.env
  execFileSync(process.execPath, [join(import.meta.dirname, '..', 'scripts', 'build.ts')], {
    env,
    stdio: 'inherit',
  })
}
