// The calendar event that a meeting was, with the people whom it invited.

import { join } from 'node:path'
import type { Invitee } from '../../shared/meetings/invitees.ts'
import { flag, list, record, text, trimmed } from '../../shared/untrusted.ts'
import { writeJsonAtomicSync } from '../foundation/atomic-write.ts'
import { readJson } from '../foundation/read-text.ts'
import { existingFolder } from './meeting-folders.ts'

interface Invite {
  /** In the calendar that it came from. */
  eventId?: string
  title: string
  startISO: string
  /** The recording was called like the event from the beginning. Else it may only have taken place at the same time. */
  isTitled: boolean
  invitees: Invitee[]
}

/** Throws for a meeting that is gone. */
export function storeInvite(id: string, invite: Invite): void {
  writeJsonAtomicSync(fileIn(existingFolder(id)), invite)
}

/** Without a title and invitees when nothing is known of an event. */
export function readInvite(folder: string): Pick<Invite, 'title' | 'isTitled' | 'invitees'> {
  const { title, isTitled, invitees } = record(readJson(fileIn(folder)))
  return {
    title: text(title),
    isTitled: flag(isTitled),
    invitees: list(invitees).map(record).map(asInvitee),
  }
}

/**
 * The invitees who surely were meant by this meeting: all when it has the event's title, else those who were `present`. The
 * others were perhaps in another meeting at that time.
 */
export function expectedOf(
  { isTitled, invitees }: Pick<Invite, 'isTitled' | 'invitees'>,
  present: () => string[],
): Invitee[] {
  if (isTitled) return invitees
  const names = [...new Set(present())]
  const there = new Set(names.flatMap((name) => inviteeCalled(name, invitees) ?? []))
  return invitees.filter((invitee) => there.has(invitee))
}

/** An application may show "Ann" for Ann Lee, who then has to be the only Ann. */
function inviteeCalled(name: string, invitees: Invitee[]): Invitee | undefined {
  const shown = wordsOf(name)
  const alike = invitees.filter((invitee) => {
    const words = wordsOf(invitee.name || invitee.email?.replace(/@.*/, '') || '')
    const [fewer, more] = words.length < shown.length ? [words, shown] : [shown, words]
    return fewer.length > 0 && fewer.every((word) => more.includes(word))
  })
  return alike.length === 1
    ? alike[0]
    : alike.find((invitee) => wordsOf(invitee.name).length === shown.length)
}

const wordsOf = (name: string): string[] => name.toLowerCase().match(/[\p{L}\p{M}\p{N}]+/gu) ?? []

function fileIn(folder: string): string {
  return join(folder, 'invite.json')
}

function asInvitee({ name, email, self, resource, declined }: Record<string, unknown>): Invitee {
  return {
    name: trimmed(name),
    ...(trimmed(email) && { email: trimmed(email) }),
    ...(self === true && { self }),
    ...(resource === true && { resource }),
    ...(declined === true && { declined }),
  }
}
