// Compares similar names: whether two of them belong to one person, and which other people have a longer name that
// contains this one.

import { displaySpeaker } from '../../../shared/meetings/display-speaker.ts'
import { readText } from '../../foundation/read-text.ts'
import { hasSameLetters, isSpellingFix } from '../../knowledge/name-spelling.ts'
import { areTwoPeople, peopleNamedLike } from '../../knowledge/people-and-projects/entity-page.ts'
import { readInvite } from '../invite.ts'
import { folderForId, readSession } from '../meeting-folders.ts'
import { parseTranscript, transcriptPath } from '../transcript.ts'
import { applySpeakerNames } from './speaker-names.ts'

/**
 * Whether two names surely belong to one person. This must be certain, since two people who were taken for one can't be
 * separated again, and a Sara may well work with a Sarah.
 */
export async function isOnePerson(id: string, heard: string, name: string): Promise<boolean> {
  if (guestLists(id).some((guests) => areTwoOf(guests, heard, name))) return false
  if (hasSameLetters(heard, name)) return true
  return isSpellingFix(heard, name) && !(await areTwoPeople(heard, name))
}

/** Whether two guests have these names. A list has full names, where a speaker is often called by the first name alone. */
function areTwoOf(guests: string[], name: string, other: string): boolean {
  const [one, two] = [name, other].map((called) =>
    guests.find((guest) => `${guest} `.startsWith(`${called} `)),
  )
  return one !== undefined && two !== undefined && one !== two
}

/** Returns the names of other people that contain this name, as "Tom Lee" contains "Tom" and "王明华" contains "王明". */
export function longerNames(id: string, name: string): string[] {
  const folder = folderForId(id)
  const segments = applySpeakerNames(folder, parseTranscript(readText(transcriptPath(folder))))
  const people = [...segments.map(displaySpeaker), ...guestLists(id).flat(), ...peopleNamedLike(name)]
  return [...new Set(people)].filter((other) => other !== name && other.includes(name))
}

/**
 * Returns two lists: who was at a meeting, and who was invited. One person may be spelt differently in the two lists,
 * but not within one.
 */
function guestLists(id: string): string[][] {
  const folder = folderForId(id)
  return [readSession(folder)?.participants ?? [], readInvite(folder).invitees.map(({ name }) => name)]
}
