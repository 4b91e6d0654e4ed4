// For a user who is in no team: create one, use an invite link, or join the team of their company.

import { type ReactNode, useState } from 'react'
import type { TeamView } from '../../../src/shared/contract/team.ts'
import { useApp } from '../../app/store.ts'
import { showActionToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { useBusy } from '../../team/change-team.ts'
import { showTeamCard } from '../../team/show-team-card.ts'
import { TEAM_WORDS } from '../../team/team-words.ts'
import { type Run, useRefusal } from '../../team/use-refusal.ts'
import { Button } from '../../ui/button.tsx'
import { FieldForm } from '../../ui/fields/field-form.tsx'
import { useLanguage } from '../../ui/language.ts'
import { CreateForm } from './create-form.tsx'

const TEXTS = {
  en: {
    // An empty `admins` is falsy and drops the brackets: `own('Acme', '')` gives "Your email
    // belongs to Acme — you can join right away.", while `own('Acme', 'a, b')` adds "(run by a,
    // b)" after the name.
    own: (name: string, admins: string) =>
      `Your email belongs to ${name}${admins && ` (run by ${admins})`} — you can join right away.`,
    create: 'Create a team',
    haveLink: 'I have an invite link',
    link: 'Invite link',
    paste: 'Paste the invite link',
    continue: 'Continue',
    cancel: 'Cancel',
  },
  zh: {
    own: (name: string, admins: string) =>
      `你的邮箱属于 ${name}${admins && `（由 ${admins} 管理）`}——你可以直接加入。`,
    create: '创建团队',
    haveLink: '我有邀请链接',
    link: '邀请链接',
    paste: '粘贴邀请链接',
    continue: '继续',
    cancel: '取消',
  },
}

/**
 * Switches between the two buttons, the create form and the link form with `mode`. The company's
 * team stays above them in each mode. `CompanyTeam` and `CreateForm` share one `run`, so a refusal
 * of either appears in the single line at the bottom. `LinkForm` gets no `run`, because it sends
 * no request and only puts the link into the store.
 */
export function NoTeam({ view }: { view: TeamView }) {
  const texts = TEXTS[useLanguage()]
  const isBusy = useBusy()
  const [mode, setMode] = useState<'idle' | 'create' | 'join'>('idle')
  const [refusal, run] = useRefusal()
  // Both forms get this same button as their child, so they needn't know about `mode`. Going back
  // to `idle` unmounts the form, and a pasted link is lost with it. The button is disabled while a
  // change is running, so that the form isn't closed in the middle of it.
  const cancel = (
    <Button disabled={isBusy} onClick={() => setMode('idle')}>
      {texts.cancel}
    </Button>
  )
  return (
    <div className="flex flex-col gap-3 py-3">
      {view.auto_join && <CompanyTeam team={view.auto_join} run={run} />}
      {mode === 'idle' && (
        <div className="flex flex-wrap gap-2">
          <Button disabled={isBusy} onClick={() => setMode('create')}>
            {texts.create}
          </Button>
          <Button disabled={isBusy} onClick={() => setMode('join')}>
            {texts.haveLink}
          </Button>
        </div>
      )}
      {mode === 'create' && <CreateForm run={run}>{cancel}</CreateForm>}
      {mode === 'join' && <LinkForm>{cancel}</LinkForm>}
      {refusal && (
        <p role="alert" className="text-danger">
          {refusal}
        </p>
      )}
    </div>
  )
}

/** Offers the team that everybody with the user's email domain can join. */
function CompanyTeam({ team, run }: { team: NonNullable<TeamView['auto_join']>; run: Run }) {
  const language = useLanguage()
  const words = TEAM_WORDS[language]
  // `admins` may be absent. The empty list is joined to an empty string, for which `own` has a
  // text without brackets.
  const { name, admins = [] } = team

  async function join() {
    // No token is needed: the email address of the account is enough.
    const joined = await run(ombrel.team.join(''))
    // After a refusal the offer stays where it is, and `NoTeam` shows the reason that its `run`
    // has kept.
    if (!joined) return
    showActionToast(words.joined(joined.team?.name))
    showTeamCard()
  }

  return (
    <div className="flex flex-wrap items-center justify-between gap-3 rounded-md bg-ink/5 px-3 py-2.5">
      <p className="min-w-48 flex-1 wrap-anywhere text-ink">{TEXTS[language].own(name, admins.join(', '))}</p>
      <Button variant="primary" disabled={useBusy()} onClick={() => void join()}>
        {words.join(name)}
      </Button>
    </div>
  )
}

/** Takes a pasted invite link. `children` is the button that cancels. */
function LinkForm({ children }: { children: ReactNode }) {
  // Sending the form leads out of `NoTeam`: as soon as the store has a pending token, the team
  // card shows `JoinConfirm` in its place, and that looks up the invite. The link is handed over
  // whole, only without the spaces around it. A link of nothing but spaces keeps the button
  // disabled.
  const texts = TEXTS[useLanguage()]
  const isBusy = useBusy()
  const [link, setLink] = useState('')
  return (
    <FieldForm
      takesFocus
      label={texts.link}
      placeholder={texts.paste}
      value={link}
      onType={setLink}
      // This only shows the team of the link. The user is asked before they join.
      onSend={() => useApp.getState().setPendingJoinToken(link.trim())}
    >
      <Button type="submit" variant="primary" disabled={isBusy || !link.trim()}>
        {texts.continue}
      </Button>
      {children}
    </FieldForm>
  )
}
