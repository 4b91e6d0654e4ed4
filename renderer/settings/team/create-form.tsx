/*
 * Asks for a team name and creates the team through the `run` of the parent, which also shows the
 * refusal. The name is kept by `useDraft`, while the tick for automatic joining is local and
 * starts off. That tick is offered only if `workDomainOf` finds a domain for the user's email.
 * After a success the name is emptied, a toast appears, and the settings give way to the admin
 * view.
 */
import { type ReactNode, useState } from 'react'
import { workDomainOf } from '../../../src/shared/work-domain.ts'
import { useApp } from '../../app/store.ts'
import { showActionToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { useBusy } from '../../team/change-team.ts'
import { useDraft } from '../../team/use-draft.ts'
import type { Run } from '../../team/use-refusal.ts'
import { Button } from '../../ui/button.tsx'
import { CheckBox } from '../../ui/fields/check-box.tsx'
import { FieldForm } from '../../ui/fields/field-form.tsx'
import { useLanguage } from '../../ui/language.ts'

const TEXTS = {
  en: {
    name: 'Team name',
    example: 'Team name, e.g. Acme',
    create: 'Create',
    creating: 'Creating…',
    // The default stands in when the result has no team name: `created(undefined)` starts with
    // "Your team is ready".
    created: (name = 'Your team') => `${name} is ready — invite people from the Admin tab.`,
    letIn: (domain: string) => `Let anyone who signs in with an @${domain} email join automatically`,
  },
  zh: {
    name: '团队名称',
    example: '团队名称，例如 Acme',
    create: '创建',
    creating: '正在创建…',
    created: (name = '团队') => `${name} 已建好——在「团队管理」页邀请大家加入。`,
    letIn: (domain: string) => `使用 @${domain} 邮箱登录的人自动加入`,
  },
}

/** Creates a team. `children` is the button that cancels. */
export function CreateForm({ run, children }: { run: Run; children: ReactNode }) {
  const texts = TEXTS[useLanguage()]
  const domain = workDomainOf(useApp((app) => app.identity.email))
  const isBusy = useBusy()
  const [name, typeName] = useDraft('name')
  const [letsIn, setLetsIn] = useState(false)

  async function create() {
    // The domain is sent only if the box is ticked and there is one; false or an empty value
    // becomes undefined. Ticked with the domain `acme.com` this sends `acme.com`, unticked it
    // sends undefined. The name is trimmed in the same way as in the button's test, so a name of
    // spaces can't be sent with the button.
    const created = await run(ombrel.team.create(name.trim(), (letsIn && domain) || undefined))
    // Without a result the typed name stays, so the user can correct it and send it again.
    if (!created) return
    typeName('')
    showActionToast(texts.created(created.team?.name))
    // If the user has opened another screen meanwhile, it stays open.
    const { view, setView } = useApp.getState()
    if (view === 'settings') setView('admin')
  }

  return (
    <FieldForm
      takesFocus
      label={texts.name}
      placeholder={texts.example}
      value={name}
      onType={typeName}
      onSend={() => void create()}
    >
      <Button type="submit" variant="primary" busy={isBusy} disabled={!name.trim()}>
        {isBusy ? texts.creating : texts.create}
      </Button>
      {children}
      {domain && (
        <div className="w-full">
          <CheckBox checked={letsIn} onChange={setLetsIn} disabled={isBusy}>
            {texts.letIn(domain)}
          </CheckBox>
        </div>
      )}
    </FieldForm>
  )
}
