// Names that are alike: whether two of them mean one person, and who else is called so.

import { displaySpeaker } from '../../../shared/meetings/display-speaker.ts'
import { readText } from '../../foundation/read-text.ts'
import { areTwoPeople, peopleNamedLike } from '../../knowledge/entity-page.ts'
import { hasSameLetters, isSpellingFix } from '../../knowledge/name-spelling.ts'
import { readInvite } from '../invite.ts'
import { folderForId, readSession } from '../meeting-folders.ts'
import { parseTranscript, transcriptPath } from '../transcript.ts'
import { applySpeakerNames } from './speaker-names.ts'

/** Surely so: two people who were taken for one can't be told apart again. Many a Sara works with a Sarah. */
export async function isOnePerson(id: string, heard: string, name: string): Promise<boolean> {
  const areBothOn = (guests: string[]) => guests.includes(heard) && guests.includes(name)
  if (guestLists(id).some(areBothOn)) return false
  if (hasSameLetters(heard, name)) return true
  return isSpellingFix(heard, name) && !(await areTwoPeople(heard, name))
}

/** The names of other people in which a name occurs, as "Tom" does in "Tom Lee" and "王明" in "王明华". */
export function longerNames(id: string, name: string): string[] {
  const folder = folderForId(id)
  const segments = applySpeakerNames(folder, parseTranscript(readText(transcriptPath(folder))))
  const people = [...segments.map(displaySpeaker), ...guestLists(id).flat(), ...peopleNamedLike(name)]
  return [...new Set(people)].filter((other) => other !== name && other.includes(name))
}

/** Who was at a meeting, and who was invited. One person may be spelt differently in the two, but not within one. */
function guestLists(id: string): string[][] {
  const folder = folderForId(id)
  return [readSession(folder)?.participants ?? [], readInvite(folder).invitees.map(({ name }) => name)]
}
