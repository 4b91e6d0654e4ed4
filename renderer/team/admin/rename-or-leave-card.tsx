// A card in the view "Admin" with which an admin renames the team, leaves it or, as its last member, closes it.

import type { TeamView } from '../../../src/shared/contract/team.ts'
import { SettingsCard } from '../../app/settings-card.tsx'
import { ombrel } from '../../ombrel.ts'
import { Button } from '../../ui/button.tsx'
import { FieldForm } from '../../ui/fields/field-form.tsx'
import { useLanguage } from '../../ui/language.ts'
import { changeOrShowError, useBusy } from '../change-team.ts'
import { LeaveRow } from '../leave-row.tsx'
import { useDraft } from '../use-draft.ts'

/**
 * The view may have no team, but this card is rendered only when there is one.
 */
type Team = NonNullable<TeamView['team']>

const TEXTS = {
  en: {
    title: 'Team',
    name: 'Team name',
    rename: 'Rename',
    lastAdmin: "Make someone else an admin first if you're the only one.",
  },
  zh: {
    title: '团队',
    name: '团队名称',
    rename: '重命名',
    lastAdmin: '如果你是唯一的管理员，请先把另一位成员设为管理员。',
  },
}

/**
 * The hint about the last admin is left out only when the count is exactly 1, as there is nobody
 * else to promote then. A missing count shows it.
 */
export function RenameOrLeaveCard({ team }: { team: Team }) {
  const texts = TEXTS[useLanguage()]
  return (
    <SettingsCard title={texts.title}>
      <NameForm name={team.name} />
      <div className="py-3">
        <LeaveRow team={team} run={changeOrShowError} />
        {team.members_count !== 1 && <p className="mt-2 text-right text-sm text-muted">{texts.lastAdmin}</p>}
      </div>
    </SettingsCard>
  )
}

function NameForm({ name }: { name: string }) {
  const texts = TEXTS[useLanguage()]
  const isBusy = useBusy()
  // The key contains the current name, so a draft belongs to the name it was meant to replace.
  // After a rename, the field uses another key and starts from the new name.
  const [typed, type] = useDraft(`instead of ${name}`, name)
  // With the name "Oak", typing " Oak " gives "Oak" again, so the button stays disabled, as it
  // does for nothing but spaces.
  const wanted = typed.trim()

  // `name` and `type` are still those from the click, so success resets the draft of the old name,
  // not the new one. After a failure, the typed name stays for another try.
  async function rename() {
    if (await changeOrShowError(ombrel.team.update({ name: wanted }), { team: { name: wanted } })) type(name)
  }
  return (
    <FieldForm label={texts.name} value={typed} onType={type} onSend={() => void rename()} className="py-3">
      <Button type="submit" disabled={isBusy || !wanted || wanted === name}>
        {texts.rename}
      </Button>
    </FieldForm>
  )
}
