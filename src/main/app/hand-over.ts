// Earlier versions kept the settings, the vocabulary and what pages remember for all accounts of the machine together. At
// the first start after them it all goes to the account that used it.

import { statSync } from 'node:fs'
import { join } from 'node:path'
import { activeSpace, LOCAL_SPACE, spaceDir } from '../account/account-space.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { foldersIn } from '../foundation/read-folder.ts'
import { handOverSettings } from '../foundation/settings-file.ts'
import { handOverVocabulary } from '../knowledge/vocabulary.ts'

const RETRY_MS = 60_000

export function handOverSharedData(): void {
  try {
    handOverVocabulary(botOf(handOverSettings(appointHeir, botOf)))
  } catch (error) {
    console.error('[account] what all accounts shared is not handed over yet:', error)
    // At the next start somebody else may be signed in, who would get it.
    setTimeout(handOverSharedData, RETRY_MS).unref()
  }
}

function appointHeir() {
  const accounts = foldersIn(dataPath('users')).filter((space) => space !== LOCAL_SPACE)
  const active = activeSpace()
  return {
    // Whoever has signed out will want it back, and it is not for the next new account.
    heir: active === LOCAL_SPACE ? (latestOf(accounts) ?? active) : active,
    // Of texts that wait in pages nobody can tell whose they are, once several have typed there.
    ...(accounts.length < 2 && { pageStorage: '' }),
  }
}

function latestOf(accounts: string[]): string | undefined {
  const usedAt = (space: string) => statSync(botOf(space), { throwIfNoEntry: false })?.mtimeMs ?? 0
  return accounts.sort((one, other) => usedAt(other) - usedAt(one))[0]
}

/** Where an account keeps its settings. */
function botOf(space: string): string {
  return space === activeSpace() ? dataPath('bot') : join(spaceDir(space), 'bot')
}
