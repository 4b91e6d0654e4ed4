// Earlier versions kept one set of settings, vocabulary and page texts for all accounts of the machine. The first start
// of a later version gives all of it to the account that has used it.

import { existsSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { record } from '../../shared/untrusted.ts'
import { activeSpace, ownerOf } from '../account/account-space.ts'
import { spaceDir } from '../account/space-links.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { foldersIn } from '../foundation/read-folder.ts'
import { handOverSettings, type StoredSettings } from '../foundation/settings.ts'
import { handOverVocabulary } from '../knowledge/vocabulary.ts'

const RETRY_MS = 60_000

export function handOverSharedData(): void {
  try {
    const heir = handOverSettings(appointHeir, settingsFolderOf)
    handOverVocabulary((meetings) => {
      const owners = foldersIn(dataPath('users')).filter((space) => hasOneOf(space, meetings))
      return (owners.length > 0 ? owners : [heir]).map(settingsFolderOf)
    })
  } catch (error) {
    console.error('[account] what all accounts shared is not handed over yet:', error)
    // Tried again soon, since somebody else may be signed in at the next start and would get this data.
    setTimeout(handOverSharedData, RETRY_MS).unref()
  }
}

function appointHeir(shared: StoredSettings) {
  const accounts = foldersIn(dataPath('users')).filter((space) => ownerOf(space) === space)
  const active = activeSpace()
  return {
    // While nobody is signed in, the data goes to the account that was used last. Otherwise the next new account would
    // get it.
    heir: ownerOf(active) ?? latestOf(accounts) ?? active,
    // This machine is new, and the meetings here, if any, come from another one, where the present rule has long held.
    ...(Object.keys(shared).every((key) => key === 'accountSwitchNotice') && { actionPickSince: 1 }),
    ...(accounts.length < 2 ? { pageStorage: '' } : withoutPerson(shared)),
  }
}

/**
 * Returns changes that remove the names and the consent from the settings. When several people may have used the
 * machine, it isn't known whose they are, and nobody should appear under the name of another.
 */
function withoutPerson({ whoIsSpeaking }: StoredSettings) {
  return {
    shareSenderName: undefined,
    whoIsSpeaking: { ...record(whoIsSpeaking), selfName: undefined },
    consentAcknowledged: undefined,
  }
}

const hasOneOf = (space: string, meetings: string[]) =>
  meetings.some((id) => existsSync(join(spaceDir(space), 'data', 'note-taking', id)))

function latestOf(accounts: string[]): string | undefined {
  const usedAt = (space: string) => statSync(settingsFolderOf(space), { throwIfNoEntry: false })?.mtimeMs ?? 0
  return accounts.sort((one, other) => usedAt(other) - usedAt(one))[0]
}

/** Returns the folder in which an account keeps its settings. */
function settingsFolderOf(space: string): string {
  return space === activeSpace() ? dataPath('bot') : join(spaceDir(space), 'bot')
}
