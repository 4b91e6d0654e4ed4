import { installService } from './install-service.ts'
import { runServiceStart } from './service-start.ts'
import { ensureServiceRuns } from './supervision.ts'

/** Installs what is new in this build, and makes sure that the local service is running. */
export function installAndStartService(): Promise<void> {
  return runServiceStart(async () => {
    await installService()
    await ensureServiceRuns()
  })
}
