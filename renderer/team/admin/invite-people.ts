// Finds the addresses in a typed text, sends invites to them, and tells the user which ones failed.

import type { SentInvites } from '../../../src/shared/contract/team.ts'
import { mailboxesIn } from '../../../src/shared/mail-addresses.ts'
import { isEmailAddress } from '../../../src/shared/meetings/invitees.ts'
import { showActionToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'
import { changeOrShowError } from '../change-team.ts'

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

/** Also understands what people copy from their mail program: "Ann Lee <ann@example.com>; …". */
export function addressesIn(text: string): { addresses: string[]; mistyped: string[] } {
  const pieces = [...new Set(mailboxesIn(text).map(({ name, address }) => address || name))]
  return {
    addresses: pieces.filter(isEmailAddress),
    mistyped: pieces.filter((piece) => piece.includes('@') && !isEmailAddress(piece)),
  }
}

/** Returns false if the whole request failed. A toast tells about single invites that could not be sent. */
export async function invitePeople(emails: string[]): Promise<boolean> {
  const answer = await changeOrShowError(ombrel.team.invite(emails))
  if (answer) showOutcome(answer, TEXTS[languageNow()].sent)
  return answer !== null
}

export async function inviteAgain(email: string): Promise<void> {
  const answer = await changeOrShowError(ombrel.team.invite([email]))
  if (answer) showOutcome({ sent: [email], ...answer }, () => TEXTS[languageNow()].again(email))
}

/** Shows sent and failed invites in one toast, because a second toast would replace the first. */
function showOutcome({ sent = [], failed = [] }: SentInvites, words: (sent: string[]) => string): void {
  const problems = failed.map(({ email, reason }) => `${email}: ${reason}`).join(' · ')
  const text = [sent.length > 0 && words(sent), problems].filter(Boolean).join(' ')
  if (text) showActionToast(text, problems ? 'error' : 'success')
}
