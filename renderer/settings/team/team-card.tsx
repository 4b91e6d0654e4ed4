// The card "Team" in the settings: the user's team, or how to get into one. Admins manage their team in the view "Admin".

import type { ReactNode } from 'react'
import type { TeamView } from '../../../src/shared/contract/team.ts'
import { SettingsCard } from '../../app/settings-card.tsx'
import { useApp } from '../../app/store.ts'
import { LeaveRow } from '../../team/leave-row.tsx'
import { TeamProblem } from '../../team/team-problem.tsx'
import { TEAM_WORDS } from '../../team/team-words.ts'
import { useRefusal } from '../../team/use-refusal.ts'
import { useTeam } from '../../team/use-team.ts'
import { Chip } from '../../ui/chip.tsx'
import { useLanguage } from '../../ui/language.ts'
import { LinkButton } from '../../ui/link-button.tsx'
import { SettingRow } from '../../ui/setting-row.tsx'
import { JoinConfirm } from './join-confirm.tsx'
import { NoTeam } from './no-team.tsx'

const TEXTS = {
  en: {
    title: 'Team',
    intro:
      'Teammates sign in with their own accounts. They see only those of your meetings and notes that you share.',
    signedOut: 'Sign in to set up a team.',
    keptInvite: 'Your invite is kept until you do.',
    managed: (tab: ReactNode) => <>Members and invites are managed on the {tab}.</>,
    adminTab: 'Admin tab',
    // Without known admins the dash goes too: an empty string gives "To add people, ask an
    // admin.", and `a, b` gives "To add people, ask an admin — a, b."
    askAdmin: (admins: string) => `To add people, ask an admin${admins && ` — ${admins}`}.`,
    more: (count: number) => ` and ${count} more`,
  },
  zh: {
    title: '团队',
    intro: '每位成员用自己的账号登录。你的会议和笔记，只有分享了他们才看得到。',
    signedOut: '登录后可以设置团队。',
    keptInvite: '在那之前，你的邀请会保留。',
    managed: (tab: ReactNode) => <>成员和邀请都在{tab}里。</>,
    adminTab: '「团队管理」页',
    askAdmin: (admins: string) => `想添加成员，请联系管理员${admins && `：${admins}`}。`,
    more: (count: number) => `，另有 ${count} 位`,
  },
}

export function TeamCard() {
  const { title, intro } = TEXTS[useLanguage()]
  return (
    <SettingsCard title={title} intro={intro} place="settings-team">
      <Content />
    </SettingsCard>
  )
}

/**
 * Decides what the card shows, in a fixed order: first whether the user is signed in, then whether
 * the team view has loaded, then whether an invite is waiting. A signed-out user with an invite is
 * told that it is kept, and it's looked up only once the first two are settled.
 */
function Content() {
  const language = useLanguage()
  const texts = TEXTS[language]
  const token = useApp((app) => app.pendingJoinToken)
  const { isSignedIn, view, problem } = useTeam()

  if (!isSignedIn) {
    return (
      <p className="py-3 text-muted">
        {texts.signedOut} {token && texts.keptInvite}
      </p>
    )
  }
  // A problem replaces the checking line only while there is no view. Once there is one, the
  // problem is added below it, so what is already known stays on the screen.
  if (!view) {
    if (problem) return <TeamProblem problem={problem} />
    return (
      <p role="status" className="py-3 text-muted">
        {TEAM_WORDS[language].checking}
      </p>
    )
  }
  // A waiting invite hides both the user's own team and `NoTeam` until the token is cleared. The
  // `key` gives each token a fresh `JoinConfirm`. Without it, the first render for a second link
  // could still show the team of the first one, with a button that joins by the new token.
  return (
    <>
      {token && <JoinConfirm key={token} token={token} isInTeam={Boolean(view.team)} />}
      {!token && (view.team ? <OwnTeam view={view} team={view.team} /> : <NoTeam view={view} />)}
      {problem && <TeamProblem problem={problem} />}
    </>
  )
}

/**
 * Shows admins the way to the admin view, and other members whom to ask and how to leave. Only
 * `LeaveRow` uses `run`, so the refusal line below belongs to leaving.
 */
function OwnTeam({ view, team }: { view: TeamView; team: NonNullable<TeamView['team']> }) {
  const language = useLanguage()
  const texts = TEXTS[language]
  const words = TEAM_WORDS[language]
  const [refusal, run] = useRefusal()
  // A missing `me` counts as a member, as does a role other than admin.
  const isAdmin = view.me?.role === 'admin'
  // The list may be absent. Its length is only the fallback for `members_count`, and a count of 0
  // is kept.
  const { members = [] } = view
  return (
    <>
      <SettingRow title={team.name} subtitle={words.members(team.members_count ?? members.length)}>
        <Chip>{words.roles[isAdmin ? 'admin' : 'member']}</Chip>
      </SettingRow>
      {isAdmin ? (
        <p className="py-3 text-muted">
          {texts.managed(
            <LinkButton onClick={() => useApp.getState().setView('admin')}>{texts.adminTab}</LinkButton>,
          )}
        </p>
      ) : (
        <>
          <p className="py-3 wrap-anywhere text-muted">{texts.askAdmin(adminsOf(members, texts.more))}</p>
          <div className="py-3">
            <LeaveRow team={team} run={run} />
          </div>
        </>
      )}
      {refusal && (
        <p role="alert" className="py-3 text-danger">
          {refusal}
        </p>
      )}
    </>
  )
}

const NAMED_ADMINS = 3

/**
 * Names at most `NAMED_ADMINS` admins by email and counts the rest: admins a to e give "a, b, c
 * and 2 more", exactly three give "a, b, c". Admins without an email are removed first, so they
 * are neither named nor counted. If none remain the result is empty, which `askAdmin` expects.
 */
function adminsOf(members: NonNullable<TeamView['members']>, more: (count: number) => string): string {
  const admins = members.filter(({ role, email }) => role === 'admin' && email).map(({ email }) => email)
  const named = admins.slice(0, NAMED_ADMINS).join(', ')
  return admins.length > NAMED_ADMINS ? named + more(admins.length - NAMED_ADMINS) : named
}
