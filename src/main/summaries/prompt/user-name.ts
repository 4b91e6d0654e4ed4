// Finds out what the user is called in a meeting. A summary in which people have their names can be forwarded; one that
// says "you" can't.

import { onlyText } from '../../../shared/untrusted.ts'
import { readSetting } from '../../foundation/settings.ts'
import { accountDisplayName } from '../../gateway/gateway.ts'
import { readInvite } from '../../meetings/invite.ts'
import { folderForId } from '../../meetings/meeting-folders.ts'
import { shownSelfNames } from '../../meetings/speakers/shown-names.ts'

const NAME_CHARS = 80

/** Returns the names that the user's lines may have in the transcript, the likeliest first. */
export async function ownNames(id: string): Promise<string[]> {
  const { selfName } = readSetting('whoIsSpeaking')
  const names = [...shownOwnNames(id), cleanName(selfName), cleanName(await accountDisplayName())]
  return names.filter((name) => name)
}

/** Returns the names that the meeting application showed while the user was speaking. */
function shownOwnNames(id: string): string[] {
  return shownSelfNames(folderForId(id))
    .map(cleanName)
    .filter((name) => name)
}

/** Returns the name of the user for the summary, or an empty text. `seen` are names to fall back on. */
export function userNameFor(id: string, seen: string[]): string {
  const { selfName } = readSetting('whoIsSpeaking')
  const chosen = [readSetting('shareSenderName'), selfName, nameInInvite(id)].map(cleanName)
  return [...chosen, ...seen].find((name) => name) ?? ''
}

function nameInInvite(id: string): string {
  const own = readInvite(folderForId(id)).invitees.filter(({ self }) => self)
  return own.map(({ name }) => cleanName(name)).find((name) => name) ?? ''
}

/** Cleans a name for prompts, where it stands between quotation marks and on one line. */
function cleanName(name: unknown): string {
  return (onlyText(name) ?? '')
    .replace(/[\s"“”「」]+/g, ' ')
    .trim()
    .slice(0, NAME_CHARS)
}
