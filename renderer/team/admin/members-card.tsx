/*
 * Shows the members of the team one page at a time, with a search, and lets an admin change roles
 * and remove people. The view and the current search yield a page, and the change in progress is
 * laid over it before the rows and the count are drawn. Typing and turning pages go through
 * functions of the member pages, which hold that state outside the card. Rows send their changes
 * through `changeOrShowError` with the expected result. The pending invites appear below the rows
 * and share with them the one question that can be open.
 */
import { useEffect, useState } from 'react'
import type { TeamMember, TeamView } from '../../../src/shared/contract/team.ts'
import { calendarDateIn } from '../../../src/shared/dates/day-labels.ts'
import { SettingsCard } from '../../app/settings-card.tsx'
import { useApp } from '../../app/store.ts'
import { ombrel } from '../../ombrel.ts'
import { Button } from '../../ui/button.tsx'
import { Chip } from '../../ui/chip.tsx'
import { ConfirmQuestion } from '../../ui/confirm-row.tsx'
import { SearchField } from '../../ui/fields/search-field.tsx'
import { Select } from '../../ui/fields/select.tsx'
import { useLanguage } from '../../ui/language.ts'
import { LinkButton } from '../../ui/link-button.tsx'
import { SettingRow } from '../../ui/setting-row.tsx'
import { changeOrShowError, membersWithChange, useBusy, useChange } from '../change-team.ts'
import {
  pageOf,
  readMembers,
  searchMembers,
  showFirstPage,
  turnPage,
  useMemberSearch,
} from '../member-pages.ts'
import { TEAM_WORDS } from '../team-words.ts'
import { memberCount } from './member-count.ts'
import { PendingInvites } from './pending-invites.tsx'

const TEXTS = {
  en: {
    title: 'Members',
    search: 'Search members',
    example: 'Search by email…',
    failed: "Couldn't load the members.",
    again: 'Try again',
    previous: 'Previous',
    next: 'Next',
    unnamed: 'Someone',
    you: 'you',
    joined: (date: string) => `Joined ${date}`,
    stepDown: 'To step down, ask another admin to change your role.',
    roleOf: (email: string) => `Role of ${email}`,
    ask: 'Remove…',
    consequence: 'They leave the team. Their files stay.',
    remove: 'Remove',
    // Also the accessible name of the button, as its visible "Remove…" is the same in each row.
    removeWhom: (email: string) => `Remove ${email}…`,
    keep: 'Keep',
  },
  zh: {
    title: '成员',
    search: '搜索成员',
    example: '按邮箱搜索…',
    failed: '没能读取成员。',
    again: '重试',
    previous: '上一页',
    next: '下一页',
    unnamed: '某位成员',
    you: '你',
    joined: (date: string) => `${date}加入`,
    stepDown: '如不想再担任管理员，请让另一位管理员更改你的角色。',
    roleOf: (email: string) => `${email} 的角色`,
    ask: '移除…',
    consequence: '对方将离开团队，其文件会保留。',
    remove: '移除',
    removeWhom: (email: string) => `移除 ${email}…`,
    keep: '保留',
  },
}

/**
 * Holds the id being asked about for members and invites together, so opening a question in one
 * row closes the one in another.
 */
export function MembersCard({ view }: { view: TeamView }) {
  const language = useLanguage()
  const texts = TEXTS[language]
  const sought = useMemberSearch()
  // The result that a row passed along with its request, so that the list can show it before the
  // answer is there.
  const expected = useChange((change) => change.expected)
  /** The id of the member or the invite that the user is asked whether to remove. */
  const [asked, setAsked] = useState<string | null>(null)
  // The effect returns `showFirstPage` as its cleanup and doesn't call it, so it runs when the
  // card goes away, not when it appears. The search lives outside this component and would
  // otherwise outlast it.
  useEffect(() => showFirstPage, [])

  const page = pageOf(view, sought)
  const members = membersWithChange(page.members, expected)
  // Takes the rows that the expected change hides off the total too. With 45 members and one of
  // the 20 on this page being removed, 19 rows remain and the total is 45 - (20 - 19) = 44. A
  // changed role hides no row and leaves the total alone.
  const total = page.total - (page.members.length - members.length)
  // Pending invites aren't part of the search or the pages, so they are shown only on the first
  // page of the full list. A search of nothing but spaces counts as none.
  const isEverybody = !sought.typed.trim() && sought.offset === 0
  return (
    <SettingsCard title={texts.title}>
      <div className="flex flex-wrap items-center gap-3 py-3">
        <SearchField
          label={texts.search}
          placeholder={texts.example}
          value={sought.typed}
          onChange={searchMembers}
          className="w-60"
        />
        <p role="status" className="text-sm text-muted">
          {sought.hasFailed ? (
            <>
              {texts.failed} <LinkButton onClick={() => void readMembers()}>{texts.again}</LinkButton>
            </>
          ) : (
            memberCount({ ...page, members, total }, language)
          )}
        </p>
        {(sought.offset > 0 || page.hasMore) && (
          <div className="ml-auto flex gap-2">
            <Button disabled={page.isLoading || sought.offset === 0} onClick={() => turnPage(-1)}>
              {texts.previous}
            </Button>
            <Button disabled={page.isLoading || !page.hasMore} onClick={() => turnPage(1)}>
              {texts.next}
            </Button>
          </div>
        )}
      </div>
      {members.length > 0 && (
        <ul className="divide-y divide-line">
          {members.map((member) => (
            <MemberRow
              key={member.user_id}
              member={member}
              isAlone={view.team?.members_count === 1}
              isAsking={asked === member.user_id}
              onAsk={(isAsking) => setAsked(isAsking ? member.user_id : null)}
            />
          ))}
        </ul>
      )}
      {isEverybody && !!view.pending?.length && (
        <PendingInvites invites={view.pending} asked={asked} onAsk={setAsked} />
      )}
    </SettingsCard>
  )
}

interface MemberRowProps {
  member: TeamMember
  /**
   * True only for a count of exactly 1; a missing count means not alone. It hides the hint to ask
   * another admin, as there is nobody to ask.
   */
  isAlone: boolean
  isAsking: boolean
  /**
   * True opens the question for this row, and false closes it.
   */
  onAsk: (isAsking: boolean) => void
}

/**
 * On the user's own row, the role can't be changed and there is no button to remove, so admins
 * can't demote or remove themselves here. Any role other than "admin" is shown as member. While
 * the question is open, it takes the place of the role and the button, and its consequence that of
 * the subtitle.
 */
function MemberRow({ member, isAlone, isAsking, onAsk }: MemberRowProps) {
  const language = useLanguage()
  const texts = TEXTS[language]
  const { roles } = TEAM_WORDS[language]
  const isBusy = useBusy()
  // Compares ids, not addresses, because a member may come without an email.
  const isOwn = useApp(({ identity }) => identity.userId === member.user_id)
  const { user_id: userId, role, joined_at } = member
  // An empty address falls back as well. The result also goes into the labels for the role and the
  // removal, so these never lack a name.
  const email = member.email || texts.unnamed
  // If this comes out empty, the subtitle leaves the date out and shows no separator for it.
  const joined = calendarDateIn(language, joined_at)

  // Passes the id as `gone`, so that the row can leave the list while the request is still on its
  // way. `MembersCard` lowers its total to match.
  async function remove(): Promise<boolean> {
    await changeOrShowError(ombrel.team.remove(userId), { gone: userId })
    // The question closes in any case: when the removal was refused, a toast has said why.
    return true
  }

  return (
    <li tabIndex={-1} className="rounded-sm">
      <SettingRow
        title={
          <>
            {email} {isOwn && <Chip>{texts.you}</Chip>}
          </>
        }
        subtitle={
          isAsking ? (
            <span role="status">{texts.consequence}</span>
          ) : (
            [joined && texts.joined(joined), isOwn && !isAlone && texts.stepDown].filter(Boolean).join(' · ')
          )
        }
      >
        {isAsking ? (
          <ConfirmQuestion
            ask={texts.removeWhom(email)}
            shortAsk={texts.ask}
            confirm={texts.remove}
            keep={texts.keep}
            disabled={isBusy}
            onConfirm={remove}
            onClose={() => onAsk(false)}
          />
        ) : (
          <>
            <Select
              label={texts.roleOf(email)}
              value={role === 'admin' ? 'admin' : 'member'}
              options={[
                { value: 'admin', label: roles.admin },
                { value: 'member', label: roles.member },
              ]}
              disabled={isBusy || isOwn}
              onChange={(chosen) =>
                void changeOrShowError(ombrel.team.setRole(userId, chosen), {
                  role: { userId, role: chosen },
                })
              }
            />
            {!isOwn && (
              <Button
                variant="danger"
                aria-label={texts.removeWhom(email)}
                disabled={isBusy}
                onClick={() => onAsk(true)}
              >
                {texts.ask}
              </Button>
            )}
          </>
        )}
      </SettingRow>
    </li>
  )
}
