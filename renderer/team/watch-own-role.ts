import { useApp } from '../app/store.ts'
import { showActionToast } from '../app/toast.tsx'
import { languageNow } from '../ui/language.ts'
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

/**
 * Tells the user when somebody has removed them from the team or they are no longer an admin, and closes the view "Admin" then.
 * Returns a function that stops watching.
 */
export function watchOwnRole(): () => void {
  return useApp.subscribe(({ identity, team }, before) => {
    const hasLostRole = before.team && (!team || (before.team.role === 'admin' && team.role !== 'admin'))
    if (!hasLostRole || !identity.signedIn) return
    if (before.view === 'admin') showTeamCard()
    // While the user is changing the team, for example by leaving it, the answer to that says enough.
    if (useChange.getState().isBusy) return
    showActionToast(TEXTS[languageNow()][team ? 'demoted' : 'removed'](before.team!.name), 'warning')
  })
}
