// Who the user is in a meeting. Minutes that call people by their names can be forwarded; "you" can't.

import { onlyText } from '../../../shared/untrusted.ts'
import { getSelfName, getShareSenderName } from '../../foundation/settings.ts'
import { accountDisplayName } from '../../gateway/gateway.ts'
import { readInvite } from '../../meetings/invite.ts'
import { folderForId } from '../../meetings/meeting-folders.ts'
import { shownSelfNames } from '../../meetings/speakers/shown-names.ts'

const NAME_CHARS = 80

/** The names under which the user may head lines of the transcript, the likeliest first. */
export async function ownNames(id: string): Promise<string[]> {
  const names = [...sidecarSelfNames(id), cleanName(getSelfName()), cleanName(await accountDisplayName())]
  return names.filter((name) => name)
}

/** The names that the meeting application showed while the user spoke. */
function sidecarSelfNames(id: string): string[] {
  return shownSelfNames(folderForId(id))
    .map(cleanName)
    .filter((name) => name)
}

/** How the minutes call the user, or empty; `seen` are names to fall back on. */
export function userNameFor(id: string, seen: string[]): string {
  const chosen = [getShareSenderName(), getSelfName(), nameInInvite(id)].map(cleanName)
  return [...chosen, ...seen].find((name) => name) ?? ''
}

function nameInInvite(id: string): string {
  const own = readInvite(folderForId(id)).invitees.filter(({ self }) => self)
  return own.map(({ name }) => cleanName(name)).find((name) => name) ?? ''
}

/** A name goes into prompts between quotation marks, on one line. */
function cleanName(name: unknown): string {
  return (onlyText(name) ?? '')
    .replace(/[\s"“”「」]+/g, ' ')
    .trim()
    .slice(0, NAME_CHARS)
}
