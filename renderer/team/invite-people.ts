// Invitations by e-mail: whom a typed text names, and what became of them.

import type { SentInvites } from '../../src/shared/contract/settings.ts'
import { isEmailAddress } from '../../src/shared/meetings/invitees.ts'
import { languageNow } from '../app/interface-language.ts'
import { showActionToast } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { changeOrSay } from './change-team.ts'

const TEXTS = {
  en: {
    sent: (emails: string[]) =>
      emails.length === 1 ? `Invite sent to ${emails[0]}.` : `${emails.length} invites sent.`,
    again: (email: string) => `Invite sent again to ${email}.`,
  },
  zh: {
    sent: (emails: string[]) =>
      emails.length === 1 ? `已向 ${emails[0]} 发出邀请。` : `已发出 ${emails.length} 份邀请。`,
    again: (email: string) => `已再次向 ${email} 发出邀请。`,
  },
}

/** People paste what their mail program gives them: "Ann Lee <ann@example.com>; …". */
export function addressesIn(text: string): { addresses: string[]; mistyped: string[] } {
  const pieces = [...new Set(text.toLowerCase().split(/[\s,;<>，；、]+/))]
  return {
    addresses: pieces.filter(isEmailAddress),
    mistyped: pieces.filter((piece) => piece.includes('@') && !isEmailAddress(piece)),
  }
}

/** Answers whether the invitations were taken; those that could not be sent are told. */
export async function invitePeople(emails: string[]): Promise<boolean> {
  const answer = await changeOrSay(ombrel.team.invite(emails))
  if (answer) tell(answer, TEXTS[languageNow()].sent)
  return answer !== null
}

export async function inviteAgain(email: string): Promise<void> {
  const answer = await changeOrSay(ombrel.team.invite([email]))
  if (answer) tell({ sent: [email], ...answer }, () => TEXTS[languageNow()].again(email))
}

/** In one toast, because the next one would take its place. */
function tell({ sent = [], failed = [] }: SentInvites, words: (sent: string[]) => string): void {
  const problems = failed.map(({ email, reason }) => `${email}: ${reason}`).join(' · ')
  const text = [sent.length > 0 && words(sent), problems].filter(Boolean).join(' ')
  if (text) showActionToast(text, problems ? 'error' : 'success')
}
