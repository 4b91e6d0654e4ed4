/*
 * Lists what the user shares and lets them end a share after a question. The records are loaded on
 * mount and again on Retry, and a failed load replaces the whole section with a message. Ending a
 * share first revokes it in the core and then takes it out of the local list, so no reload is
 * needed. One id says which row is asking, so two rows never ask at once.
 */
import { useCallback, useEffect, useState } from 'react'
import type { ShareRecord } from '../../src/shared/contract/share.ts'
import { calendarDateIn } from '../../src/shared/dates/day-labels.ts'
import { showFailure } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { Button } from '../ui/button.tsx'
import { ConfirmQuestion } from '../ui/confirm-row.tsx'
import { useLanguage } from '../ui/language.ts'
import { LinkButton } from '../ui/link-button.tsx'
import { SettingRow } from '../ui/setting-row.tsx'

/**
 * How many shares are visible at first. With 7 of them, the list shows five rows and then "Show
 * all 7".
 */
const SHOWN = 5

const TEXTS = {
  en: {
    title: 'What others have from you',
    more: 'Also pages and meetings that you have deleted since.',
    stop: 'Stop sharing',
    // Names the share in the button's accessible label as well as in the question.
    ask: (title: string) => `Stop sharing “${title}”`,
    links: 'The links that people have got stop working.',
    emails: 'The emails that they got stay with them.',
    confirm: 'Yes, stop',
    keep: 'Keep',
    failed: "Couldn't stop sharing right now",
    all: (count: number) => `Show all ${count}`,
    unknown: "Couldn't load what you share.",
    retry: 'Retry',
  },
  zh: {
    title: '别人从你这里收到的内容',
    more: '也包括你后来删除的页面和会议。',
    stop: '停止分享',
    ask: (title: string) => `停止分享「${title}」`,
    links: '对方收到的链接将失效。',
    emails: '对方已收到的邮件会保留。',
    confirm: '停止分享',
    keep: '保留',
    failed: '暂时无法停止分享',
    all: (count: number) => `显示全部 ${count} 项`,
    unknown: '分享列表加载失败。',
    retry: '重试',
  },
}

/** Lists everything that the user shares. Here they can also stop sharing pages and meetings that they have deleted. */
export function SharedList() {
  const language = useLanguage()
  const texts = TEXTS[language]
  // Also empty before the first answer, so the section stays hidden while it loads.
  const [shares, setShares] = useState<ShareRecord[]>([])
  const [hasFailed, setFailed] = useState(false)
  const [hasAll, setAll] = useState(false)
  const [askedAbout, setAskedAbout] = useState<string | null>(null)
  // The empty dependency list keeps this function the same between renders. A new one each time
  // would make the effect below load after every render.
  const load = useCallback(async () => {
    const known = await ombrel.share.list().catch(() => null)
    // A failed request has become null. An empty array is truthy and counts as success, and a
    // successful retry clears the failure.
    setFailed(!known)
    if (known) setShares(known)
  }, [])
  // `void` makes the effect return undefined. React would take a returned promise for a cleanup
  // function.
  useEffect(() => void load(), [load])
  // The hooks all stand above this early return, because React needs the same hooks in each
  // render.
  if (hasFailed) {
    return (
      <p role="alert" className="py-3 text-sm text-muted">
        {texts.unknown} <LinkButton onClick={load}>{texts.retry}</LinkButton>
      </p>
    )
  }
  // The section also disappears once the last share has been ended.
  if (shares.length === 0) return null

  // Empty parts are filtered out, so a share without recipients shows the date alone, with no " ·
  // " before it.
  const peopleAndDay = ({ recipients, updatedAt }: ShareRecord) =>
    [recipients.join(', '), calendarDateIn(language, updatedAt)].filter(Boolean).join(' · ')

  // Resolves to whether the share has ended. A failure is shown here and becomes false, so the
  // promise doesn't reject.
  async function end({ id }: ShareRecord): Promise<boolean> {
    try {
      await ombrel.share.revoke(id)
      // Reached after the core has revoked the share, so a refused one keeps its row. The filter
      // works on the present list, and two shares ended at nearly the same time both stay away.
      setShares((present) => present.filter((share) => share.id !== id))
      return true
    } catch (error) {
      showFailure(error, texts.failed)
      return false
    }
  }

  return (
    <section aria-label={texts.title} className="py-3">
      <h3 className="font-medium text-ink">{texts.title}</h3>
      <p className="mt-0.5 text-sm text-muted">{texts.more}</p>
      {/* biome-ignore lint/a11y/noRedundantRoles: without bullets it is no list for Safari */}
      <ul role="list" className="divide-y divide-line">
        {shares.slice(0, hasAll ? undefined : SHOWN).map((share) => (
          <li key={share.id}>
            <SettingRow
              title={share.title}
              subtitle={
                <span role={askedAbout === share.id ? 'status' : undefined}>
                  {askedAbout === share.id
                    ? share.notesEmail
                      ? texts.emails
                      : texts.links
                    : peopleAndDay(share)}
                </span>
              }
            >
              {askedAbout === share.id ? (
                <ConfirmQuestion
                  ask={texts.ask(share.title)}
                  shortAsk={texts.stop}
                  confirm={texts.confirm}
                  keep={texts.keep}
                  onConfirm={() => end(share)}
                  onClose={() => setAskedAbout(null)}
                />
              ) : (
                <Button size="sm" aria-label={texts.ask(share.title)} onClick={() => setAskedAbout(share.id)}>
                  {texts.stop}
                </Button>
              )}
            </SettingRow>
          </li>
        ))}
      </ul>
      {!hasAll && shares.length > SHOWN && (
        <LinkButton onClick={() => setAll(true)}>{texts.all(shares.length)}</LinkButton>
      )}
    </section>
  )
}
