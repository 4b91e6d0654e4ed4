// Decides which invitees of a meeting can get its notes.

import type { Invitee } from '../../../shared/meetings/invitees.ts'

interface InviteeSplit {
  /** The invitees who can get the notes, each address once. */
  eligible: Invitee[]
  /** The invitees who don't get the notes, with the reason, as in "Lotus (a room)". */
  skipped: string[]
  /** The invitees who declined. The user can still choose to send them the notes. */
  declined: Invitee[]
}

export function splitInvitees(invitees: Invitee[], ownAddress = ''): InviteeSplit {
  const own = ownAddress.trim().toLowerCase()
  const split: InviteeSplit = { eligible: [], skipped: [], declined: [] }
  const taken = new Set<string>()
  const take = (invitee: Invitee, into: Invitee[]) => {
    const address = invitee.email?.toLowerCase()
    if (!address || taken.has(address)) return
    taken.add(address)
    into.push(invitee)
  }
  for (const invitee of invitees) {
    const { name, email, self, resource, declined } = invitee
    const label = name || email || ''
    if (self || (own && email?.toLowerCase() === own)) {
      if (!split.skipped.includes('you')) split.skipped.push('you')
    } else if (resource) {
      split.skipped.push(`${label} (a room)`)
    } else if (declined) {
      split.skipped.push(`${label} (declined)`)
      take(invitee, split.declined)
    } else if (!email) {
      split.skipped.push(`${label} (no email)`)
    } else {
      take(invitee, split.eligible)
    }
  }
  return split
}
