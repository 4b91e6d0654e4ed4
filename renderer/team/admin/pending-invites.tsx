/*
 * Lists the invites that nobody has accepted yet, each with buttons to send it again or to revoke
 * it. Revoking asks first, and which row is asking is decided by the parent through `asked` and
 * `onAsk`, so this component keeps no state of its own. Sending again goes through `inviteAgain`,
 * which shows a toast, and revoking through `changeOrShowError`.
 */
import type { PendingInvite } from '../../../src/shared/contract/team.ts'
import { calendarDateIn } from '../../../src/shared/dates/day-labels.ts'
import { hasExpired } from '../../../src/shared/has-expired.ts'
import { ombrel } from '../../ombrel.ts'
import { Button } from '../../ui/button.tsx'
import { ConfirmQuestion } from '../../ui/confirm-row.tsx'
import { useLanguage } from '../../ui/language.ts'
import { SettingRow } from '../../ui/setting-row.tsx'
import { changeOrShowError, useBusy } from '../change-team.ts'
import { inviteAgain } from './invite-people.ts'

const TEXTS = {
  en: {
    title: 'Invited, not yet joined',
    expires: (date: string) => `expires ${date}`,
    // Takes the same argument as `expires`, because the row picks one of the two by key and calls
    // it with the date. Expired invites stay in the list and keep both buttons.
    expired: (date: string) => `expired ${date} — the link no longer works`,
    again: 'Send again',
    againTo: (email: string) => `Send again to ${email}`,
    revoke: 'Revoke',
    // Serves as the question and as the accessible name of the button, whose visible text is the
    // same in each row.
    revokeWhose: (email: string) => `Revoke the invite of ${email}`,
    consequence: 'The link in the email stops working.',
    keep: 'Keep',
  },
  zh: {
    title: '已邀请，尚未加入',
    expires: (date: string) => `${date}到期`,
    expired: (date: string) => `已于${date}过期——链接已失效`,
    again: '再次发送',
    againTo: (email: string) => `再次发送给 ${email}`,
    revoke: '撤回',
    revokeWhose: (email: string) => `撤回给 ${email} 的邀请`,
    consequence: '邮件中的链接将失效。',
    keep: '保留',
  },
}

interface PendingInvitesProps {
  invites: PendingInvite[]
  /** The id of the invite that the user is asked whether to revoke. */
  asked: string | null
  /**
   * An id opens the question for that invite, and null closes it.
   */
  onAsk: (id: string | null) => void
}

/**
 * `asked` may also hold the id of a member, since the parent uses one state for both lists. No
 * invite matches then, and the rows show their normal buttons. An invite without `expires_at` has
 * no subtitle until its question is open.
 */
export function PendingInvites({ invites, asked, onAsk }: PendingInvitesProps) {
  const language = useLanguage()
  const texts = TEXTS[language]
  // One flag for all rows: while a change is running, none of the invites can be sent again or
  // revoked.
  const isBusy = useBusy()

  // The id goes along as `gone`, the same key that the removal of a member uses, to say what the
  // list should look like if the request succeeds.
  async function revoke(id: string): Promise<boolean> {
    await changeOrShowError(ombrel.team.revokeInvite(id), { gone: id })
    // True even after a refusal, so the question closes either way. The answer is awaited first,
    // so it doesn't close before the outcome is known.
    return true
  }

  return (
    <section aria-label={texts.title} className="pt-3">
      <h3 className="text-sm font-medium text-muted">{texts.title}</h3>
      <ul className="divide-y divide-line">
        {invites.map(({ id, email, expires_at }) => (
          <li key={id} tabIndex={-1} className="rounded-sm">
            <SettingRow
              title={email}
              subtitle={
                asked === id ? (
                  <span role="status">{texts.consequence}</span>
                ) : (
                  expires_at &&
                  texts[hasExpired(expires_at) ? 'expired' : 'expires'](calendarDateIn(language, expires_at))
                )
              }
            >
              {asked === id ? (
                <ConfirmQuestion
                  ask={texts.revokeWhose(email)}
                  shortAsk={texts.revoke}
                  confirm={texts.revoke}
                  keep={texts.keep}
                  disabled={isBusy}
                  onConfirm={() => revoke(id)}
                  onClose={() => onAsk(null)}
                />
              ) : (
                <>
                  <Button
                    aria-label={texts.againTo(email)}
                    disabled={isBusy}
                    onClick={() => void inviteAgain(email)}
                  >
                    {texts.again}
                  </Button>
                  <Button
                    variant="danger"
                    aria-label={texts.revokeWhose(email)}
                    disabled={isBusy}
                    onClick={() => onAsk(id)}
                  >
                    {texts.revoke}
                  </Button>
                </>
              )}
            </SettingRow>
          </li>
        ))}
      </ul>
    </section>
  )
}
