import { type Invitee, userHasNotAnswered } from '../../../shared/meetings/invitees.ts'
import type { Invite } from '../invite.ts'
import { correctedNames } from './speaker-names.ts'

/**
 * Returns the invitees who surely belong to this meeting: all of them if it has the title of the event, or else those
 * who were `present`. The others may have been in another meeting at that time. An invitation that the user has not answered may come
 * from anybody, and list a stranger under the name of somebody who was there.
 */
export function expectedInvitees(
  { isTitled, invitees }: Pick<Invite, 'isTitled' | 'invitees'>,
  present: () => string[],
): Invitee[] {
  if (isTitled) return invitees
  if (userHasNotAnswered(invitees)) return []
  const names = [...new Set(present())]
  // The calendar still has the name that the user has corrected for somebody who was there.
  const corrected = correctedNames(invitees.map(({ name }) => name))
  const called = corrected.map((name, at) => ({ ...invitees[at]!, name }))
  const there = names.map((name) => inviteeCalled(name, invitees) ?? inviteeCalled(name, called))
  return invitees.filter((invitee, at) => there.includes(invitee) || there.includes(called[at]))
}

/**
 * Finds the invitee with this name. A meeting application may show "Ann" for Ann Lee, but that is clear only if there
 * is no other Ann.
 */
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
