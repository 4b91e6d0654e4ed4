// Who of a meeting's invitees can get its notes.

import type { Invitee } from '../../../shared/meetings/invitees.ts'

interface InviteeSplit {
  /** Each address once. */
  eligible: Invitee[]
  /** Who is left out and why, as in "Lotus (a room)". */
  skipped: string[]
  /** They declined, but could still get the notes. */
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
