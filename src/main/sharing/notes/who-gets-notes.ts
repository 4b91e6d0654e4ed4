// Decides which invitees of a meeting can get its notes.

import type { InterfaceLanguage } from '../../../shared/interface-language.ts'
import type { Invitee } from '../../../shared/meetings/invitees.ts'

interface InviteeSplit {
  /** The invitees who can get the notes, each address once. */
  eligible: Invitee[]
  /** The invitees who don't get the notes, with the reason, as in "Lotus (a room)". */
  skipped: string[]
  /** The invitees who declined. The user can still choose to send them the notes. */
  declined: Invitee[]
}

const SKIPPED = {
  en: { you: 'you', room: ' (a room)', declined: ' (declined)', noEmail: ' (no email)' },
  zh: { you: '你自己', room: '（会议室）', declined: '（已拒绝）', noEmail: '（没有邮箱）' },
}

export function splitInvitees(
  invitees: Invitee[],
  ownAddress = '',
  language: InterfaceLanguage = 'en',
): InviteeSplit {
  const why = SKIPPED[language]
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
      if (!split.skipped.includes(why.you)) split.skipped.push(why.you)
    } else if (resource) {
      split.skipped.push(label + why.room)
    } else if (declined) {
      split.skipped.push(label + why.declined)
      take(invitee, split.declined)
    } else if (!email) {
      split.skipped.push(label + why.noEmail)
    } else {
      take(invitee, split.eligible)
    }
  }
  return split
}
