import type { StartupStatus } from '../../../shared/contract/system.ts'
import { errMsg } from '../../../shared/text.ts'

let status: StartupStatus = { complete: false }

export function getStartupStatus(): StartupStatus {
  return { ...status }
}

/** Pages leave their loading screen now, whether or not the start-up failed. */
export function finishStartup(error?: unknown): StartupStatus {
  const message = error === undefined || error === null ? '' : errMsg(error)
  status = message ? { complete: true, error: message } : { complete: true }
  return getStartupStatus()
}
