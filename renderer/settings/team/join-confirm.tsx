// Shows to which team an invite link belongs, and asks the user before they join it.

import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { TeamOffer, TeamResult } from '../../../src/shared/contract/team.ts'
import { takeAnswer } from '../../app/late-answers.ts'
import { useApp } from '../../app/store.ts'
import { showActionToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { useBusy } from '../../team/change-team.ts'
import { resultOf } from '../../team/known-team.ts'
import { showTeamCard } from '../../team/show-team-card.ts'
import { TEAM_WORDS } from '../../team/team-words.ts'
import { useRefusal } from '../../team/use-refusal.ts'
import { takeFocus } from '../../ui/behaviour/keep-focus.ts'
import { Button } from '../../ui/button.tsx'
import { useLanguage } from '../../ui/language.ts'

const TEXTS = {
  en: {
    checking: 'Checking the invite…',
    leaveFirst: "You're already in a team — leave it first to accept another invite.",
    question: (name: ReactNode) => <>Join {name}?</>,
    unnamed: 'the team',
    asAdmin: 'you would be an admin',
    seen: "The team's admins will see your email address. Of your meetings and notes, the team sees only what you share.",
    joining: 'Joining…',
    notNow: 'Not now',
    again: 'Try again',
    ok: 'OK',
  },
  zh: {
    checking: '正在查看邀请…',
    leaveFirst: '你已经在一个团队里了——先退出，才能接受别的邀请。',
    question: (name: ReactNode) => <>加入 {name}？</>,
    unnamed: '团队',
    asAdmin: '你会成为管理员',
    seen: '团队的管理员会看到你的邮箱地址。你的会议和笔记，只有分享了团队才看得到。',
    joining: '正在加入…',
    notNow: '暂不加入',
    again: '重试',
    ok: '好',
  },
}

interface JoinConfirmProps {
  /** The token of the invite, or the whole link that contains it. */
  token: string
  /** The user is already in a team. */
  isInTeam: boolean
}

export function JoinConfirm(props: JoinConfirmProps) {
  const place = useRef<HTMLDivElement>(null)
  // While the invite is being checked, there is no button here, and without this the focus would go to the next card.
  useLayoutEffect(() => takeFocus(place.current!), [])
  return (
    <div ref={place} tabIndex={-1} className="outline-none">
      <Question {...props} />
    </div>
  )
}

function Question({ token, isInTeam }: JoinConfirmProps) {
  const language = useLanguage()
  const texts = TEXTS[language]
  const words = TEAM_WORDS[language]
  const isBusy = useBusy()
  const [refusal, run] = useRefusal()
  const [offer, look] = useOffer(token)

  function dismiss() {
    // The user may have opened another invite link meanwhile, which must stay.
    const { pendingJoinToken, setPendingJoinToken } = useApp.getState()
    if (pendingJoinToken === token) setPendingJoinToken(null)
  }

  async function join() {
    const joined = await run(ombrel.team.join(token))
    if (!joined) return
    showActionToast(words.joined(joined.team?.name))
    dismiss()
    showTeamCard()
  }

  if (!offer) {
    return (
      <p role="status" className="py-3 text-muted">
        {texts.checking}
      </p>
    )
  }
  if (!offer.ok) {
    const isInTheWay = isInTeam && offer.code === 'already_in_team'
    return (
      <div className="flex flex-wrap items-center justify-between gap-3 py-3">
        <p role="alert" className="min-w-0 text-ink">
          {isInTheWay ? texts.leaveFirst : offer.error}
        </p>
        {/* Only a refusal has a code. Without a connection the invite may still be good, so the user can try again. */}
        {offer.code ? (
          <Button onClick={dismiss}>{texts.ok}</Button>
        ) : (
          <div className="flex gap-2">
            <Button variant="primary" onClick={look}>
              {texts.again}
            </Button>
            <Button onClick={dismiss}>{texts.notNow}</Button>
          </div>
        )}
      </div>
    )
  }

  const { team, role } = offer.value
  const name = team?.name ?? texts.unnamed
  const facts = [
    team?.members_count !== undefined && words.members(team.members_count),
    role === 'admin' && texts.asAdmin,
  ]
  return (
    <div className="py-3">
      <p className="line-clamp-3 text-lg wrap-anywhere text-ink">{texts.question(<strong>{name}</strong>)}</p>
      <p className="text-muted">{facts.filter(Boolean).join(' · ')}</p>
      <p className="mt-2 text-muted">{texts.seen}</p>
      <div className="mt-3 flex flex-wrap gap-2">
        <Button variant="primary" busy={isBusy} onClick={() => void join()}>
          {isBusy ? texts.joining : words.join(name)}
        </Button>
        <Button disabled={isBusy} onClick={dismiss}>
          {texts.notNow}
        </Button>
      </div>
      {refusal && (
        <p role="alert" className="mt-2 text-danger">
          {refusal}
        </p>
      )}
    </div>
  )
}

/** Loads the team of an invite; null while it loads. `look` tries again. */
function useOffer(token: string): [TeamResult<TeamOffer> | null, look: () => void] {
  const [offer, setOffer] = useState<TeamResult<TeamOffer> | null>(null)
  const [tries, setTries] = useState(1)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each try asks again
  useEffect(() => {
    setOffer(null)
    return takeAnswer(resultOf(ombrel.team.peek(token)), setOffer)
  }, [token, tries])
  return [offer, () => setTries(tries + 1)]
}
