/*
 * Renders the question with which a user leaves their team, worded as closing it when they are its
 * only member. Confirming loads the team again and compares what leaving means now with what the
 * question said. Only if both agree does the request go out through `run`, which reports a
 * refusal. Success brings a toast and, from the settings or the admin view, the team card.
 */
import type { TeamView } from '../../src/shared/contract/team.ts'
import { showActionToast } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { ConfirmRow } from '../ui/confirm-row.tsx'
import { useLanguage } from '../ui/language.ts'
import { refreshTeam, useBusy } from './change-team.ts'
import { useKnownTeam } from './known-team.ts'
import { showTeamCard } from './show-team-card.ts'
import type { Run } from './use-refusal.ts'

const TEXTS = {
  en: {
    leave: {
      ask: 'Leave the team…',
      consequence: (name: string) => `You lose your place in ${name}. Your files stay.`,
      confirm: 'Yes, leave',
      done: (name: string) => `You left ${name}.`,
      since: (name: string) => `Somebody has joined ${name}. It goes on when you leave.`,
    },
    close: {
      ask: 'Close the team…',
      consequence: (name: string) => `This closes ${name}. Your files stay.`,
      confirm: 'Yes, close it',
      done: (name: string) => `${name} is closed.`,
      since: (name: string) => `Everybody else has left ${name}. It closes when you leave.`,
    },
    keep: 'Stay',
  },
  zh: {
    leave: {
      ask: '退出团队…',
      consequence: (name: string) => `你将不再是 ${name} 的成员。你的文件会保留。`,
      confirm: '确定退出',
      done: (name: string) => `你已退出 ${name}。`,
      since: (name: string) => `有人加入了 ${name}。你退出后，团队会继续存在。`,
    },
    close: {
      ask: '解散团队…',
      consequence: (name: string) => `${name} 将被解散。你的文件会保留。`,
      confirm: '确定解散',
      done: (name: string) => `${name} 已解散。`,
      since: (name: string) => `其他人都已离开 ${name}。你退出后，团队就会解散。`,
    },
    keep: '留下',
  },
}

type Team = NonNullable<TeamView['team']>

/** When the last member leaves a team, it is closed. */
const leavingMeans = (team: Team) => (team.members_count === 1 ? 'close' : 'leave')

export function LeaveRow({ team, run }: { team: Team; run: Run }) {
  const texts = TEXTS[useLanguage()]
  const meaning = leavingMeans(team)
  const { ask, consequence, confirm, done } = texts[meaning]
  const isBusy = useBusy()

  async function leave(): Promise<boolean> {
    // Others may have left or joined since the team was loaded. The user has only agreed to what the question said.
    await refreshTeam()
    // Read from the store, because `team` still holds what was rendered when the user confirmed.
    // If the reload fails for want of a connection, the store keeps the old team and the request
    // is still tried.
    const now = useKnownTeam.getState().view?.team
    if (!now) return true
    // With two members the question was about leaving. If the other one has gone meanwhile, the
    // count is 1 and leaving would close the team, so nothing is sent and a toast explains the new
    // meaning.
    if (leavingMeans(now) !== meaning) {
      showActionToast(texts[leavingMeans(now)].since(now.name), 'warning')
      return true
    }
    if (!(await run(ombrel.team.leave()))) return false
    // `run` has loaded the team again by now, so the name comes from the props: the store may have
    // no team left.
    showActionToast(done(team.name))
    showTeamCard()
    return true
  }

  return (
    <ConfirmRow
      // An open question closes when leaving comes to mean something else.
      key={meaning}
      ask={ask}
      consequence={consequence(team.name)}
      confirm={confirm}
      keep={texts.keep}
      disabled={isBusy}
      onConfirm={leave}
    />
  )
}
