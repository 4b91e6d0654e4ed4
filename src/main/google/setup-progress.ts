// Remembers how far the user has come in setting up Google Workspace, separately for each account.

import { existsSync, mkdirSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { errMsg } from '../../shared/text.ts'
import { record, text } from '../../shared/untrusted.ts'
import { activeSpace } from '../account/account-space.ts'
import { spaceDir } from '../account/space-links.ts'
import { changeGroup, getSetting } from '../foundation/settings-file.ts'
import { stateFile } from '../foundation/state-file.ts'

/** What the user has done and entered in the setup so far. No field is fixed here. */
export type GoogleSetupProgress = Record<string, unknown>

const googlePath = (name: string) => join(spaceDir(activeSpace()), 'gws', name)
const progressPath = () => googlePath('setup-progress.json')

const progress = stateFile<GoogleSetupProgress>(progressPath, (stored) => stored, 0o600)
/** The Google account that is in use. Another program, the Google tool, writes this file. */
const googleAccount = stateFile(
  () => googlePath('ombrel.json'),
  (stored) => stored,
)

export function getGoogleSetup(): GoogleSetupProgress {
  return existsSync(progressPath()) ? progress.read() : takeOverOldProgress()
}

export function setGoogleSetup(patch: GoogleSetupProgress): GoogleSetupProgress {
  const merged = { ...getGoogleSetup(), ...patch }
  save(merged)
  return merged
}

/** @awaited */
export function resetGoogleSetup(): void {
  save({})
}

function save(setup: GoogleSetupProgress): boolean {
  try {
    mkdirSync(dirname(progressPath()), { recursive: true, mode: 0o700 })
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
  const old = record(record(getSetting('google')).setup)
  if (Object.keys(old).length === 0) return {}
  const email = emailOf(old)
  const kept = email && email === emailOf(googleAccount.read()) ? old : {}
  if (save(kept)) forgetOldProgress()
  return kept
}

function emailOf(account: Record<string, unknown>): string {
  return text(account.email).trim().toLowerCase()
}

function forgetOldProgress(): void {
  try {
    changeGroup('google', { setup: {} })
  } catch {
    // The old progress may stay there, since the account's own file counts from now on.
  }
}
