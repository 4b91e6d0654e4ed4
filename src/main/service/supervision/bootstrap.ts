import { ensureBackendInstalled } from './backend-install.ts'
import { runServiceStart } from './service-start.ts'
import { ensureServiceRuns } from './supervision.ts'

/** Installs what is new in this build, and makes sure that the local service is running. */
export function bootstrapBackend(): Promise<void> {
  return runServiceStart(async () => {
    await ensureBackendInstalled()
    await ensureServiceRuns()
  })
}
