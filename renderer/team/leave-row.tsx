import type { TeamView } from '../../src/shared/contract/settings.ts'
import { useLanguage } from '../app/interface-language.ts'
import { showSettings } from '../app/show-settings.ts'
import { useApp } from '../app/store.ts'
import { showActionToast } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { ConfirmRow } from '../ui/confirm-row.tsx'
import { useBusy } from './change-team.ts'
import type { Run } from './use-refusal.ts'

const TEXTS = {
  en: {
    leave: {
      ask: 'Leave the team…',
      consequence: (name: string) => `You lose your place in ${name}. Your files stay.`,
      confirm: 'Yes, leave',
      done: (name: string) => `You left ${name}.`,
    },
    close: {
      ask: 'Close the team…',
      consequence: (name: string) => `This closes ${name}. Your files stay.`,
      confirm: 'Yes, close it',
      done: (name: string) => `${name} is closed.`,
    },
    keep: 'Stay',
  },
  zh: {
    leave: {
      ask: '退出团队…',
      consequence: (name: string) => `你将不再是 ${name} 的成员。你的文件会保留。`,
      confirm: '确定退出',
      done: (name: string) => `你已退出 ${name}。`,
    },
    close: {
      ask: '解散团队…',
      consequence: (name: string) => `${name} 将被解散。你的文件会保留。`,
      confirm: '确定解散',
      done: (name: string) => `${name} 已解散。`,
    },
    keep: '留下',
  },
}

/** A team that its last member leaves is closed. */
export function LeaveRow({ team, run }: { team: NonNullable<TeamView['team']>; run: Run }) {
  const texts = TEXTS[useLanguage()]
  const { ask, consequence, confirm, done } = team.members_count === 1 ? texts.close : texts.leave
  const isBusy = useBusy()

  async function leave(): Promise<boolean> {
    if (!(await run(ombrel.team.leave()))) return false
    showActionToast(done(team.name))
    // Whoever went on to another screen meanwhile stays there.
    if (['admin', 'settings'].includes(useApp.getState().view)) showSettings('settings-team')
    return true
  }

  return (
    <ConfirmRow
      ask={ask}
      consequence={consequence(team.name)}
      confirm={confirm}
      keep={texts.keep}
      disabled={isBusy}
      onConfirm={leave}
    />
  )
}
