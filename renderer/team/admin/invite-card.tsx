// A card in the view "Admin" with the three ways to invite people: by email, with a link, and by the domain of their email address.

import { useState } from 'react'
import type { TeamView } from '../../../src/shared/contract/team.ts'
import { domainOf, workDomainOf } from '../../../src/shared/work-domain.ts'
import { CopyButton } from '../../app/copy-button.tsx'
import { copyText } from '../../app/copy-text.ts'
import { SettingsCard } from '../../app/settings-card.tsx'
import { useApp } from '../../app/store.ts'
import { ombrel } from '../../ombrel.ts'
import { Button } from '../../ui/button.tsx'
import { ConfirmQuestion } from '../../ui/confirm-row.tsx'
import { FieldForm } from '../../ui/fields/field-form.tsx'
import { useLanguage } from '../../ui/language.ts'
import { SettingRow } from '../../ui/setting-row.tsx'
import { changeOrShowError, useBusy } from '../change-team.ts'
import { useDraft } from '../use-draft.ts'
import { addressesIn, invitePeople } from './invite-people.ts'

const TEXTS = {
  en: {
    title: 'Invite people',
    intro: 'Three ways in: an emailed invite, the team link, or an email domain that joins on sign-in.',
    byEmail: 'By email',
    addresses: 'Email addresses',
    example: 'ann@company.com, ben@company.com',
    // A count of 0 reads "Send invite" too, on a button that is disabled then. A count of 3 gives
    // "Send 3 invites".
    send: (count: number) => (count > 1 ? `Send ${count} invites` : 'Send invite'),
    link: 'Team link',
    linkHint: 'Anyone with the link can join. A new link cuts off the old one.',
    makeLink: 'Make a link',
    copy: 'Copy link',
    newLink: 'New link',
    consequence: 'The old link stops working for everyone who has it.',
    keep: 'Keep the old one',
    byDomain: 'By email domain',
    isOn: (domain: string) => `Anyone who signs in with an @${domain} address joins without an invite.`,
    on: (domain: string) => `On for @${domain}`,
    turnOff: 'Turn off',
    isOff: (domain: string) => `Let anyone who signs in with an @${domain} address join without an invite.`,
    turnOn: (domain: string) => `Turn on for @${domain}`,
    // An empty domain makes the inserted part empty, so the sentence still reads well without it.
    // With "fir.example" it says "… a work email — you sign in with fir.example. Invite …".
    needsWorkEmail: (domain: string) =>
      `Needs an admin who signs in with a work email${domain && ` — you sign in with ${domain}`}. Invite a colleague at their company address, make them an admin, and they can turn on joining for everyone at that company.`,
  },
  zh: {
    title: '邀请成员',
    intro: '三种加入方式：邮件邀请、团队链接，或登录即加入的邮箱域名。',
    byEmail: '通过邮件',
    addresses: '邮箱地址',
    example: 'ann@company.com, ben@company.com',
    send: (count: number) => (count > 1 ? `发出 ${count} 份邀请` : '发出邀请'),
    link: '团队链接',
    linkHint: '任何有链接的人都可以加入。新链接会让旧链接失效。',
    makeLink: '生成链接',
    copy: '复制链接',
    newLink: '新链接',
    consequence: '所有人手中的旧链接都将失效。',
    keep: '保留旧链接',
    byDomain: '通过邮箱域名',
    isOn: (domain: string) => `使用 @${domain} 邮箱登录的人无需邀请即可加入。`,
    on: (domain: string) => `已为 @${domain} 开启`,
    turnOff: '关闭',
    isOff: (domain: string) => `允许使用 @${domain} 邮箱登录的人无需邀请即可加入。`,
    turnOn: (domain: string) => `为 @${domain} 开启`,
    needsWorkEmail: (domain: string) =>
      `需要一位使用工作邮箱登录的管理员${domain && `——你使用的是 ${domain}`}。用公司邮箱邀请一位同事并设为管理员，对方就可以为全公司开启自动加入。`,
  },
}

/**
 * Hands each row just the part of the view it needs, and turns a missing value into null, which
 * the rows take as "there is no link" and "no domain may join".
 */
export function InviteCard({ view }: { view: TeamView }) {
  const { title, intro } = TEXTS[useLanguage()]
  return (
    <SettingsCard title={title} intro={intro}>
      <ByEmail />
      <ByLink link={view.invite_url ?? null} />
      <ByDomain domain={view.team?.auto_join_domain ?? null} />
    </SettingsCard>
  )
}

/**
 * The typed text is the only state here. Addresses, the number on the button and what gets sent
 * all derive from it on each render, so they can't disagree.
 */
function ByEmail() {
  const texts = TEXTS[useLanguage()]
  const isBusy = useBusy()
  const [typed, type] = useDraft('invited')
  const { addresses, mistyped } = addressesIn(typed)

  async function send() {
    // Mistyped addresses stay in the field, so that the user can correct them. So does what was typed after the click.
    if (await invitePeople(addresses)) type((now) => now.replace(typed, () => mistyped.join(', ')))
  }

  return (
    <SettingRow
      title={texts.byEmail}
      below={
        <FieldForm
          label={texts.addresses}
          placeholder={texts.example}
          value={typed}
          onType={type}
          onSend={() => void send()}
          className="mt-2"
        >
          <Button type="submit" variant="primary" disabled={isBusy || addresses.length === 0}>
            {texts.send(addresses.length)}
          </Button>
        </FieldForm>
      }
    />
  )
}

/**
 * A first link is made at once, as there is nothing to lose. When a link exists, the button opens
 * a question first, because making another one cuts off everybody who has the old one.
 */
function ByLink({ link }: { link: string | null }) {
  const texts = TEXTS[useLanguage()]
  const isBusy = useBusy()
  const [isAsking, setAsking] = useState(false)

  // Serves both buttons, as the same request makes the first link and replaces an old one. The
  // question uses the returned boolean, and the plain button ignores it. Unlike `letIn` below, it
  // passes no expected result, since the new link is known only from the answer.
  async function makeLink(): Promise<boolean> {
    const answer = await changeOrShowError(ombrel.team.update({ rotate_link: true }))
    // Puts the new link on the clipboard without waiting for it, so the returned value doesn't
    // depend on whether copying worked.
    if (answer?.invite_url) void copyText(answer.invite_url)
    // Null means that the request failed. An answer without a link still counts as success.
    return answer !== null
  }

  return (
    <SettingRow
      title={texts.link}
      subtitle={texts.linkHint}
      below={
        <div className="mt-2">
          {isAsking ? (
            <ConfirmQuestion
              ask={texts.newLink}
              consequence={texts.consequence}
              confirm={texts.newLink}
              keep={texts.keep}
              disabled={isBusy}
              onConfirm={makeLink}
              onClose={() => setAsking(false)}
            />
          ) : (
            <div className="flex flex-wrap gap-2">
              {link ? (
                <>
                  <CopyButton label={texts.copy} getText={() => link} />
                  <Button disabled={isBusy} onClick={() => setAsking(true)}>
                    {texts.newLink}
                  </Button>
                </>
              ) : (
                <Button disabled={isBusy} onClick={() => void makeLink()}>
                  {texts.makeLink}
                </Button>
              )}
            </div>
          )}
          {link && (
            <p title={link} className="mt-2 truncate font-mono text-sm text-muted select-text">
              {link}
            </p>
          )}
        </div>
      }
    />
  )
}

/**
 * Has three forms, checked in this order: the team already has a domain, the admin has no work
 * domain to offer, or the admin can turn on their own.
 */
function ByDomain({ domain }: { domain: string | null }) {
  const texts = TEXTS[useLanguage()]
  const isBusy = useBusy()
  const email = useApp((app) => app.identity.email)
  // The domain that can be turned on is taken from the address the admin signed in with, so there
  // is no field to type another one.
  const own = workDomainOf(email)
  // A domain turns joining on and null turns it off. The same value goes along as the expected
  // state of the team, in the second argument.
  const letIn = (auto_join_domain: string | null) =>
    void changeOrShowError(ombrel.team.update({ auto_join_domain }), { team: { auto_join_domain } })

  // Comes before the check of the admin's own address, so that an admin without a work email can
  // still turn off a domain that is on. The row names the team's domain, which may differ from the
  // admin's own.
  if (domain) {
    return (
      <SettingRow title={texts.byDomain} subtitle={texts.isOn(domain)}>
        <span className="min-w-0 truncate text-muted">{texts.on(domain)}</span>
        <Button disabled={isBusy} onClick={() => letIn(null)}>
          {texts.turnOff}
        </Button>
      </SettingRow>
    )
  }
  // `own` is empty here, so the hint takes the domain from `domainOf`, which can name one that
  // isn't a work domain.
  if (!own) return <SettingRow title={texts.byDomain} subtitle={texts.needsWorkEmail(domainOf(email))} />
  return (
    <SettingRow title={texts.byDomain} subtitle={texts.isOff(own)}>
      <Button disabled={isBusy} onClick={() => letIn(own)}>
        {texts.turnOn(own)}
      </Button>
    </SettingRow>
  )
}
