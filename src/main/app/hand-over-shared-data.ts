// Puts what earlier versions have stored where it belongs now. The first ones kept one set of settings, vocabulary and
// page texts for all accounts of the machine: all that is personal goes to the account that has used it. Later ones kept
// all settings with the accounts: those of the machine come back.

import { existsSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { record } from '../../shared/untrusted.ts'
import { activeSpace, ownerOf } from '../account/account-space.ts'
import { spaceDir } from '../account/space-links.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { foldersIn } from '../foundation/read-folder.ts'
import {
  changeSettings,
  gatherSettings,
  handOverSettings,
  readSetting,
  type StoredSettings,
} from '../foundation/settings.ts'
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

/**
 * Gives the machine the settings that an earlier version kept with its accounts. Must run before a space is opened,
 * since what was chosen after a log-out doesn't come home with the account's other data.
 */
export function gatherSharedSettings(): void {
  try {
    const active = activeSpace()
    const ofUser = [...new Set([active, lastAccount() ?? active])]
    const ofOthers = foldersIn(dataPath('users')).filter((space) => !ofUser.includes(space))
    gatherSettings(ofUser.map(settingsFolderOf), ofOthers.map(settingsFolderOf))
    // An earlier version that is started again gives the heir what holds for everybody here. So that isn't the space from
    // before the first sign-in.
    const account = lastAccount()
    if (account && ownerOf(readSetting('heir')) === null) changeSettings({ heir: account })
  } catch (error) {
    console.error('[account] the settings of this machine are not gathered yet:', error)
    setTimeout(gatherSharedSettings, RETRY_MS).unref()
  }
}

const accountsHere = () => foldersIn(dataPath('users')).filter((space) => ownerOf(space) === space)

/** Returns the account that is signed in or, while nobody is, the one that was used last. */
function lastAccount(): string | undefined {
  return ownerOf(activeSpace()) ?? latestOf(accountsHere())
}

function appointHeir(shared: StoredSettings) {
  return {
    // While nobody is signed in, the data must not wait for the next new account, which would get it.
    heir: lastAccount() ?? activeSpace(),
    // This machine is new, and the meetings here, if any, come from another one, where the present rule has long held.
    ...(!shared.onboarded && { actionPickSince: 1 }),
    ...(accountsHere().length < 2 ? { pageStorage: '' } : withoutPerson(shared)),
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

/** Returns the folder in which an account keeps its settings. A restored data folder may lack the links to it. */
function settingsFolderOf(space: string): string {
  const linked = dataPath('bot')
  return space === activeSpace() && existsSync(linked) ? linked : join(spaceDir(space), 'bot')
}
