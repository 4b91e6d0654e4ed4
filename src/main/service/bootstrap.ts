import { ensureBackendInstalled } from './backend-install.ts'
import { ensureDaemonRunning } from './supervision.ts'

/** Installs what is new in this build and makes sure that the local service runs. */
export async function bootstrapBackend(): Promise<void> {
  await ensureBackendInstalled()
  await ensureDaemonRunning()
}
