// The view "Admin", where the admins of a team manage its members, its invites, and the team itself.

import { useLayoutEffect, useRef } from 'react'
import { showSettings } from '../../app/show-settings.ts'
import { takeFocus } from '../../ui/behaviour/keep-focus.ts'
import { useLanguage } from '../../ui/language.ts'
import { LinkButton } from '../../ui/link-button.tsx'
import { TeamProblem } from '../team-problem.tsx'
import { TEAM_WORDS } from '../team-words.ts'
import { useTeam } from '../use-team.ts'
import { InviteCard } from './invite-card.tsx'
import { MembersCard } from './members-card.tsx'
import { RenameOrLeaveCard } from './rename-or-leave-card.tsx'

const TEXTS = {
  en: {
    title: 'Admin',
    subtitle: 'The members and invites of your team.',
    // Adds the "@" itself, so the domain is passed without one.
    canJoin: (domain: string) => `anyone @${domain} can join`,
    noTeam: "You're not in a team.",
    noAdmin: 'Only a team admin can see this page.',
    settings: 'Settings → Team',
  },
  zh: {
    title: '团队管理',
    subtitle: '你的团队的成员和邀请。',
    canJoin: (domain: string) => `@${domain} 邮箱的人可直接加入`,
    noTeam: '你不在任何团队中。',
    noAdmin: '只有团队管理员可以看到这个页面。',
    settings: '设置 → 团队',
  },
}

/**
 * Decides from `view` and `problem` what stands below the heading. With neither, the page says
 * that it is checking. With a view, the role of `view.me` chooses between the three cards and a
 * sentence with a link to the team settings. A problem doesn't hide a view that is already there:
 * both can be on the page at once.
 */
export function Admin() {
  const language = useLanguage()
  const texts = TEXTS[language]
  const words = TEAM_WORDS[language]
  const { view, problem } = useTeam()
  // The div with this ref is rendered in each of the states, so the effect below may rely on
  // `current` not being null. Its `tabIndex` of -1 lets code focus it without making it a stop for
  // the Tab key.
  const scroller = useRef<HTMLDivElement>(null)
  // After creating a team, the user comes here from the field with its name, which is gone.
  useLayoutEffect(() => takeFocus(scroller.current!), [])

  // Undefined both while there is no view yet and when the user has no team, so the code below
  // checks `view` as well to tell the two apart.
  const team = view?.team
  // Stays undefined without a team, and then the general subtitle is shown. The count comes from
  // `members_count`, or else from the length of the member list: with no `members_count` and 3
  // listed members, it is 3. A team without a domain leaves an empty entry here, which
  // `filter(Boolean)` drops so that no lone " · " appears.
  const facts = team && [
    words.members(team.members_count ?? view.members?.length ?? 0),
    team.auto_join_domain && texts.canJoin(team.auto_join_domain),
  ]
  return (
    <div ref={scroller} tabIndex={-1} className="h-full overflow-y-auto outline-none">
      <div className="mx-auto max-w-176 px-8 pt-7 pb-12 max-sm:px-4">
        <h1 className="line-clamp-3 text-2xl font-semibold wrap-anywhere text-ink">
          {team?.name ?? texts.title}
        </h1>
        <p className="mt-1 text-muted">{facts ? facts.filter(Boolean).join(' · ') : texts.subtitle}</p>
        <div className="mt-6 flex flex-col gap-4">
          {problem && <TeamProblem problem={problem} />}
          {!view && !problem && (
            <p role="status" className="text-muted">
              {words.checking}
            </p>
          )}
          {team && view.me?.role === 'admin' && (
            <>
              <MembersCard view={view} />
              <InviteCard view={view} />
              <RenameOrLeaveCard team={team} />
            </>
          )}
          {view && view.me?.role !== 'admin' && (
            <p className="text-ink">
              {team ? texts.noAdmin : texts.noTeam}{' '}
              <LinkButton onClick={() => showSettings('settings-team')}>{texts.settings}</LinkButton>
            </p>
          )}
        </div>
      </div>
    </div>
  )
}
