// The calendar event that a meeting was, with the people whom it invited.

import { join } from 'node:path'
import type { Invitee } from '../../shared/invitees.ts'
import { list, record, text, trimmed } from '../../shared/untrusted.ts'
import { readJson } from '../foundation/read-text.ts'

/** Without a title and invitees when nothing is known of an event. */
export function readInvite(folder: string): { title: string; invitees: Invitee[] } {
  const { title, invitees } = record(readJson(join(folder, 'invite.json')))
  return { title: text(title), invitees: list(invitees).map(record).map(asInvitee) }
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
