import { languageNow } from '../app/interface-language.ts'
import { useApp } from '../app/store.ts'
import { showActionToast } from '../app/toast.tsx'
import { useChange } from './change-team.ts'
import { showTeamCard } from './show-team-card.ts'

const TEXTS = {
  en: {
    removed: (team: string) => `You're no longer in ${team}.`,
    demoted: (team: string) => `You're no longer an admin of ${team}.`,
  },
  zh: {
    removed: (team: string) => `你已不在 ${team} 中。`,
    demoted: (team: string) => `你已不再是 ${team} 的管理员。`,
  },
}

/** While the team is shown: says why it has gone, or the screen that administers it. */
export function tellLostPlace(): () => void {
  return useApp.subscribe(({ identity, team }, before) => {
    const isLost = before.team && (!team || (before.team.role === 'admin' && team.role !== 'admin'))
    if (!isLost || !identity.signedIn) return
    if (before.view === 'admin') showTeamCard()
    // Whoever leaves by themselves, or is refused something, is told by that.
    if (useChange.getState().isBusy) return
    showActionToast(TEXTS[languageNow()][team ? 'demoted' : 'removed'](before.team!.name), 'warning')
  })
}
