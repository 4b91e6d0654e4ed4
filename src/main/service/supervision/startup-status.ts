import type { StartupStatus } from '../../../shared/contract/startup.ts'
import { errMsg } from '../../../shared/text.ts'

let status: StartupStatus = { complete: false }

export function getStartupStatus(): StartupStatus {
  return { ...status }
}

/** To be called when the start-up has ended. Pages then leave their loading screen, even after a failure. */
export function finishStartup(error?: unknown): StartupStatus {
  const message = error === undefined || error === null ? '' : errMsg(error)
  status = message ? { complete: true, error: message } : { complete: true }
  return getStartupStatus()
}
