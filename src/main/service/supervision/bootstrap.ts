import { ensureBackendInstalled } from './backend-install.ts'
import { bringUp } from './coming-up.ts'
import { ensureServiceRuns } from './supervision.ts'

/** Installs what is new in this build, and makes sure that the local service is running. */
export function bootstrapBackend(): Promise<void> {
  return bringUp(async () => {
    await ensureBackendInstalled()
    await ensureServiceRuns()
  })
}
