// Remembers how far the user has come in setting up Google Workspace, separately for each account.

import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { errMsg } from '../../shared/text.ts'
import { text } from '../../shared/untrusted.ts'
import { changeSettings, readSetting } from '../foundation/settings.ts'
import { stateFile } from '../foundation/state-file.ts'
import { gwsConfigDir, makePrivateFolder, readMeta } from './google-account.ts'

/** What the user has done and entered in the setup so far. No field is fixed here. */
export type GoogleSetupProgress = Record<string, unknown>

const progressPath = () => join(gwsConfigDir(), 'setup-progress.json')

const progress = stateFile<GoogleSetupProgress>(progressPath, (stored) => stored, 0o600)

export function getGoogleSetup(): GoogleSetupProgress {
  return existsSync(progressPath()) ? progress.read() : takeOverOldProgress()
}

export function setGoogleSetup(patch: GoogleSetupProgress): GoogleSetupProgress {
  const merged = { ...getGoogleSetup(), ...patch }
  save(merged)
  return merged
}

export function resetGoogleSetup(): void {
  save({})
}

function save(setup: GoogleSetupProgress): boolean {
  try {
    makePrivateFolder(gwsConfigDir())
    progress.write(setup)
    return true
  } catch (error) {
    console.warn(`[settings] google setup progress not saved: ${errMsg(error)}`)
    return false
  }
}

/**
 * Takes over the progress that earlier versions stored in the settings of the machine, if it belongs to the same Google
 * account.
 */
function takeOverOldProgress(): GoogleSetupProgress {
  const old = readSetting('google').setup
  if (Object.keys(old).length === 0) return {}
  const email = emailOf(old)
  const kept = email && email === emailOf(readMeta()) ? old : {}
  if (save(kept)) forgetOldProgress()
  return kept
}

function emailOf(account: { email?: unknown }): string {
  return text(account.email).trim().toLowerCase()
}

function forgetOldProgress(): void {
  try {
    changeSettings({ google: { setup: {} } })
  } catch {
    // The old progress may stay there, since the account's own file counts from now on.
  }
}
