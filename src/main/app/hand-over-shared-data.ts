// Earlier versions kept the settings, the vocabulary and what pages remember for all accounts of the machine together. At
// the first start after them it all goes to the account that used it.

import { existsSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { record } from '../../shared/untrusted.ts'
import { activeSpace, LOCAL_SPACE, spaceDir } from '../account/account-space.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { foldersIn } from '../foundation/read-folder.ts'
import { handOverSettings, type Settings } from '../foundation/settings-file.ts'
import { handOverVocabulary } from '../knowledge/vocabulary.ts'

const RETRY_MS = 60_000

export function handOverSharedData(): void {
  try {
    const heir = handOverSettings(appointHeir, botOf)
    handOverVocabulary((meetings) => {
      const owners = foldersIn(dataPath('users')).filter((space) => hasOneOf(space, meetings))
      return (owners.length > 0 ? owners : [heir]).map(botOf)
    })
  } catch (error) {
    console.error('[account] what all accounts shared is not handed over yet:', error)
    // At the next start somebody else may be signed in, who would get it.
    setTimeout(handOverSharedData, RETRY_MS).unref()
  }
}

function appointHeir(shared: Settings) {
  const accounts = foldersIn(dataPath('users')).filter((space) => space !== LOCAL_SPACE)
  const active = activeSpace()
  return {
    // Whoever has signed out will want it back, and it is not for the next new account.
    heir: active === LOCAL_SPACE ? (latestOf(accounts) ?? active) : active,
    ...(accounts.length < 2 ? { pageStorage: '' } : ofNobody(shared)),
  }
}

/**
 * Once several people may have used the machine, nobody can tell whose the texts are that wait in pages, whose name
 * stands here and who has agreed. Nobody is to go on under the name of another: the account has one, too.
 */
function ofNobody({ whoIsSpeaking }: Settings) {
  return {
    shareSenderName: undefined,
    whoIsSpeaking: { ...record(whoIsSpeaking), selfName: undefined },
    consentAcknowledged: undefined,
  }
}

const hasOneOf = (space: string, meetings: string[]) =>
  meetings.some((id) => existsSync(join(spaceDir(space), 'data', 'note-taking', id)))

function latestOf(accounts: string[]): string | undefined {
  const usedAt = (space: string) => statSync(botOf(space), { throwIfNoEntry: false })?.mtimeMs ?? 0
  return accounts.sort((one, other) => usedAt(other) - usedAt(one))[0]
}

/** Where an account keeps its settings. */
function botOf(space: string): string {
  return space === activeSpace() ? dataPath('bot') : join(spaceDir(space), 'bot')
}
