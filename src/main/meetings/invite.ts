// The calendar event that a meeting was, with the people whom it invited.

import { join } from 'node:path'
import type { Invitee } from '../../shared/invitees.ts'
import { list, record, text, trimmed } from '../../shared/untrusted.ts'
import { writeJsonAtomicSync } from '../foundation/atomic-write.ts'
import { readJson } from '../foundation/read-text.ts'
import { existingFolder } from './meeting-folders.ts'

interface Invite {
  /** In the calendar that it came from. */
  eventId?: string
  title: string
  startISO: string
  invitees: Invitee[]
}

/** Throws for a meeting that is gone. */
export function storeInvite(id: string, invite: Invite): void {
  writeJsonAtomicSync(fileIn(existingFolder(id)), invite)
}

/** Without a title and invitees when nothing is known of an event. */
export function readInvite(folder: string): Pick<Invite, 'title' | 'invitees'> {
  const { title, invitees } = record(readJson(fileIn(folder)))
  return { title: text(title), invitees: list(invitees).map(record).map(asInvitee) }
}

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
